/*
 * Checks how a log of consent acts is weighed and how the server's rows are read. The helper
 * builds acts that count as known to the server unless a case says otherwise. The first block
 * passes them, partly out of order, to the deciding functions; the later cases give raw values to
 * the two parsers.
 */
import { describe, expect, it } from 'vitest';
import {
  type ConsentAct,
  clampedOccurredAt,
  decodeConsentAct,
  isGranted,
  mayUpload,
  mayUploadUnder,
  parseServerTimestamp,
} from './consent-acts.ts';

const act = (occurredAt: number, granted: boolean, more: Partial<ConsentAct> = {}): ConsentAct => ({
  id: `${occurredAt}`,
  kind: 'settings_sync',
  granted,
  occurredAt,
  deviceId: null,
  pushedAt: 9,
  textVersion: null,
  ...more,
});

describe('a consent', () => {
  it.each([
    ['nothing said', [], false, false],
    ['a grant', [act(1, true)], true, true],
    ['a grant on this device only', [act(1, true, { pushedAt: null })], true, false],
    ['taken back at the same moment', [act(1, false), act(1, true)], false, false],
    ['given again', [act(2, false), act(3, true), act(1, true)], true, true],
  ])('%s', (_case, acts, granted, uploads) => {
    expect([isGranted(acts), mayUpload(acts)]).toEqual([granted, uploads]);
  });

  it('covers new words only by a grant under them that was not taken back since', () => {
    const isNew = (version: string | null) => version === 'new';
    const [early, late] = [act(1, true, { textVersion: 'new' }), act(3, true)];
    expect(mayUploadUnder([early, late], isNew)).toBe(true);
    // The grant at 1 passes the test of words, and the one at 3 does not. The withdrawal at 2
    // outdates the first, so upload stays allowed in general but not under the new words.
    expect(mayUploadUnder([early, act(2, false), late], isNew)).toBe(false);
  });

  it('comes after all that are known, though the clock is slow', () => {
    expect(clampedOccurredAt(1_000, [act(5_000, true)])).toBe(5_001);
    expect(clampedOccurredAt(9_000, [act(5_000, true)])).toBe(9_000);
  });
});

// Fractions are cut or padded to three digits, not rounded: .123456 becomes .123 and .5 becomes
// .500. A point without clean digits after it is refused, as is a number.
it.each([
  ['2026-08-03T10:15:00.123456+00:00', '2026-08-03T10:15:00.123Z'],
  ['2026-08-03T10:15:00.5Z', '2026-08-03T10:15:00.500Z'],
  ['2026-08-03T10:15:00Z', '2026-08-03T10:15:00.000Z'],
  ['2026-08-03T10:15:00.Z', null],
  ['2026-08-03T10:15:00.12aZ', null],
  [1_785_752_100_000, null],
])('the server time %s is %s', (value, iso) => {
  expect(parseServerTimestamp(value)).toBe(iso && Date.parse(iso));
});

it('reads what the server keeps, and nothing else', () => {
  const row = {
    id: 'AB',
    kind: 'settings_sync',
    granted: true,
    occurred_at: '2026-08-03T10:15:00Z',
  };
  expect(decodeConsentAct(row, 5)).toMatchObject({ id: 'ab', pushedAt: 5, textVersion: null });
  expect(decodeConsentAct({ ...row, granted: 'true' }, 5)).toBeNull();
});
