// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { durablePrefs } from '../sync/durable-prefs.ts';
import { readAcknowledgement, recordAcknowledgement } from './consent.ts';
import type { SessionReach } from './session-reach.ts';

const backend = vi.hoisted(() => ({
  reach: { kind: 'live' } as { kind: string },
  row: null as { non_solas_acknowledged_at: string | null } | null,
  down: false,
}));

vi.mock('./session-reach.ts', () => ({
  readSessionReach: async () => backend.reach as SessionReach,
}));
vi.mock('./backend-access.ts', () => ({
  loadBackend: async () => ({
    from: () => ({
      select: () => ({
        eq: () => ({
          maybeSingle: async () =>
            backend.down ? { data: null, error: {} } : { data: backend.row, error: null },
        }),
      }),
      upsert: async (row: { non_solas_acknowledged_at: string }) => {
        if (backend.down) return { error: { message: '' } };
        backend.row = row;
        return { error: null };
      },
    }),
  }),
}));

beforeEach(() => {
  Object.assign(backend, { reach: { kind: 'live' }, row: null, down: false });
  durablePrefs.remove('dudariva.non-solas-ack');
});

const goToSea = () => {
  backend.reach = { kind: 'unreachable' };
};

it('opens the chart at sea right after the acknowledgement, for that person only', async () => {
  expect(await readAcknowledgement('ann')).toBe(false);
  expect(await recordAcknowledgement('ann', null)).toBeNull();
  goToSea();
  expect(await readAcknowledgement('ann')).toBe(true);
  expect(await readAcknowledgement('dan')).toBeNull();
});

it('believes the backend over the copy, and the copy over a failing backend', async () => {
  await recordAcknowledgement('ann', null);
  backend.down = true;
  expect(await readAcknowledgement('ann')).toBe(true);
  backend.down = false;
  backend.row = { non_solas_acknowledged_at: null };
  expect(await readAcknowledgement('ann')).toBe(false);
  goToSea();
  expect(await readAcknowledgement('ann')).toBeNull();
});

it('keeps no copy of an acknowledgement that could not be recorded', async () => {
  backend.down = true;
  expect(await recordAcknowledgement('ann', null)).toBe(
    'Could not record your acknowledgement. Please try again.',
  );
  goToSea();
  expect(await recordAcknowledgement('ann', null)).toMatch('this device cannot reach ZAVO');
  expect(await readAcknowledgement('ann')).toBeNull();
});
