/** Counted as the browser counts text. */
const MIN_PASSWORD_LENGTH = 6;

/** What keeps a new password from being used; null when nothing does. */
export const passwordProblem = (password: string): string | null =>
  password.length < MIN_PASSWORD_LENGTH
    ? `Password must be at least ${MIN_PASSWORD_LENGTH} characters.`
    : null;
