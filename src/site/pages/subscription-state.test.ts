/*
 * Checks, as one table, which state each of the three readers derives from a server function's
 * answer.
 */
import { expect, it } from 'vitest';
import { afterAction, afterCheck, afterConfirming } from './subscription-state.ts';

/**
 * An answer that arrived; ok can be false while data still has a body.
 */
const answer = (data: Record<string, unknown> | null, ok = true) => ({
  ok,
  data,
  transportFailed: false,
});
const NO_LINE = { ok: false, data: null, transportFailed: true };

// The readers weigh ok differently: a failed status makes a confirmation invalid, but does not
// hide that someone has already unsubscribed, nor undo a reported success of the action itself.
it.each([
  [afterConfirming, NO_LINE, 'error'],
  [afterConfirming, answer({ success: true }), 'success'],
  [afterConfirming, answer({ success: true, already_confirmed: true }), 'already_done'],
  [afterConfirming, answer({ already_confirmed: true }), 'invalid'],
  [afterConfirming, answer({ success: true }, false), 'invalid'],
  [afterCheck, NO_LINE, 'error'],
  [afterCheck, answer({ already_unsubscribed: true, valid: false }, false), 'already_done'],
  [afterCheck, answer({ valid: true }), 'valid'],
  [afterCheck, answer({ valid: true }, false), 'invalid'],
  [afterCheck, answer(null), 'invalid'],
  [afterAction, NO_LINE, 'error'],
  [afterAction, answer(null), 'error'],
  [afterAction, answer({ success: true }, false), 'success'],
  [afterAction, answer({ success: true, already_unsubscribed: true }), 'already_done'],
])('%o of %o leaves the link %s', (after, result, state) => {
  expect(after(result)).toBe(state);
});
