/** The answer to every request of a page. */
export type BridgeResult<T = unknown> =
  { status: 'ok'; value: T } | { status: 'error'; code: string; message: string };

export const ok = <T>(value: T): BridgeResult<T> => ({ status: 'ok', value });

/** `code` is a short name that pages test; `message` a sentence for the log or the user. */
export const err = (code: string, message: string): BridgeResult<never> => ({
  status: 'error',
  code,
  message,
});

/** The answer for an offset or length that is no whole number of bytes, or null. */
export const countProblem = (name: string, value: number): BridgeResult<never> | null =>
  Number.isInteger(value) && value >= 0
    ? null
    : err('RangeError', `${name} ${value} is not a non-negative integer`);
