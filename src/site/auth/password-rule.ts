/** Counted as the browser counts text. */
export const MIN_PASSWORD_LENGTH = 6;
