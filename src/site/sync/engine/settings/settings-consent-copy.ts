/** New words take a new version: each consent says which ones the user was shown. */
export const SETTINGS_CONSENT_TEXT_VERSION =
  'settings-sync-web/5 terms-2026-08-30 addendum-0.1-draft';

/**
 * The same text as the `kind` of SETTINGS_SLICE in consent-records.ts, which is written out there
 * and not taken from here, so the two have to be changed together. The value is stored with each
 * act, and readConsentFor asks for and keeps only acts of exactly this kind. Under a new value the
 * acts recorded so far would no longer be found, and a consent that was granted would read as
 * 'off'. New wording therefore changes the version above, not this.
 */
export const SETTINGS_CONSENT_KIND = 'settings_sync';

/** What the user is told about settings that follow the account. */
export const SettingsConsentCopy = {
  explanation: 'Off unless you turn it on. Nothing is uploaded before you do.',
  whatLeaves:
    'When it is on, the settings that leave this browser are whether depths are read in metres or feet, which chart palette and which symbol set is used, how much chart detail is drawn, and whether depth shading is on. That is the whole list of settings; boats travel too (see below).',
  whatStays:
    'Red night mode, whether ZEREvore and its relief are drawn, and whether the WEATHER row is shown stay on this browser. A basemap is a bandwidth choice as much as a display one, and putting a screen away here says nothing about your phone.',
  boatsTravel:
    'Boats travel too. For each boat what leaves this browser is her name, make and model, length overall, beam and draught, your chosen under-keel margin, her air draught, what kind of boat she is and whether she is driven by sail or power, an identifier so that she is recognised as the same boat on each device, and the times she was created and last changed. A boat added in the DUDAriva app may also carry performance particulars, the catalogue entry she was created from and whether her safety figures were confirmed; this browser does not change those and sends them back as they arrived. A deleted boat leaves a record of the deletion so that she does not reappear. Which boat is in force on this browser is not uploaded.',
  safetyPromise:
    'Depth shading is held rather than applied: if another device has it set differently, you are shown both and you choose. Nothing changes what the chart shades without you. The same holds for the boat in force: if her draught, under-keel margin or air draught changed on another device, you are shown both and you choose.',
  whereItGoes:
    "It is stored with your DUDAriva account on ZAVO's servers. Your other signed-in devices, the DUDAriva phone app included, use these settings, and changes made there arrive here.",
  unavailable: 'Settings sync is not available on this deployment.',
  withdrawIncomplete:
    'We could not complete that. Nothing has been changed — try again in a moment.',
} as const;
