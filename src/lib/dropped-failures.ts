// Handlers for a failure that needs no answer here. Each is named after the reason.

/** Other code awaits the same promise, or will ask again, and handles the failure there. */
export const heardElsewhere = (): void => {};

/** The page, window or program that was asked has ended, so its answer no longer matters. */
export const goneMeanwhile = (): void => {};
