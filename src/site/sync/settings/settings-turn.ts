/** Whatever changes what is kept of the account's settings goes one after another, in all tabs. */
export const SETTINGS_TURN = 'dudariva.sync.settings';
