// For promises whose failure is dropped. The name says why it may be.

/** Whoever awaits the same promise, or asks next, hears of it there. */
export const heardElsewhere = (): void => {};

/** What was asked of a page, a window or a program that has ended meanwhile. */
export const goneMeanwhile = (): void => {};
