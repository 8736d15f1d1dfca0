// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { expect, it } from 'vitest';
import { describeOutcome } from './SyncDiagnostic.tsx';

it.each([
  [{ ok: true }, 'Pulled 3, applied 2, pushed 1'],
  [
    { ok: true, skipped: 1, conflicts: ['a', 'b'] },
    'Pulled 3, applied 2, pushed 1, skipped 1, 2 held for review',
  ],
  [
    { ok: true, reason: 'consent-not-granted' },
    'Waypoint sync is not switched on for this account.',
  ],
  [
    { ok: false, reason: 'push-failed-500' },
    'Sync failed. Pulled 3, applied 2, pushed 1 (push-failed-500)',
  ],
])('tells of a run %j', (part, said) => {
  // Each case's part is spread last, so it overrides only the members it names. The third case
  // keeps the counts 3, 2 and 1, yet its reason takes their place in the sentence although ok is
  // true.
  const counts = { pulled: 3, applied: 2, pushed: 1, skipped: 0, conflicts: [] };
  expect(describeOutcome({ ...counts, ...part })).toBe(said);
});
