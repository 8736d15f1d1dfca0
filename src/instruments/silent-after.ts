/**
 * How long an instrument may say nothing. They send at least once a second: after this, its feed counts
 * as quiet and its last position as old.
 */
export const SILENT_AFTER_MS = 6000;
