// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { webPlatform as platform } from '../storage/platform.ts';
import { loadActiveBoat, watchActiveBoat } from './active-boat.ts';
import type { BoatRecord } from './boat.ts';
import {
  createLocalBoat,
  deleteLocalBoat,
  listLocalBoats,
  setActiveBoat,
  updateLocalBoat,
} from './boat-actions.ts';
import { GARAGE_CHANGE_EVENT } from './garage-events.ts';
import { boatSafetyBasis } from './safety-depth.ts';

const announced = vi.fn();
beforeEach(async () => {
  await platform.records.clear('boat');
  await platform.records.clear('kv');
  announced.mockReset();
  window.addEventListener(GARAGE_CHANGE_EVENT, announced);
});
afterEach(() => window.removeEventListener(GARAGE_CHANGE_EVENT, announced));

async function addBoat(fields: Parameters<typeof createLocalBoat>[2], now = 1000) {
  const answer = await createLocalBoat(platform, 'ann', fields, now);
  if (!answer.ok) throw new Error(answer.rejection.kind);
  return answer.record;
}

describe('boat actions', () => {
  it('keep boats in order, and removed ones out of sight', async () => {
    const tern = await addBoat({ name: 'Tern', draftMeters: 25 });
    const gull = await addBoat({ name: 'Gull' }, 3000);
    expect(await listLocalBoats(platform, 'ann')).toEqual([gull, { ...tern, draftMeters: 20 }]);
    await updateLocalBoat(platform, 'ann', tern.id, { name: 'Arctic Tern' }, 4000);
    await deleteLocalBoat(platform, 'ann', gull.id);
    expect(await listLocalBoats(platform, 'ann')).toMatchObject([{ name: 'Arctic Tern' }]);
    expect(await listLocalBoats(platform, 'ben')).toEqual([]);
    expect(announced).toHaveBeenCalledTimes(4);
  });

  it('refuse what cannot be done, and announce only what changed', async () => {
    const { id } = await addBoat({ name: 'Tern' });
    announced.mockReset();
    const empty = { ok: false, rejection: { kind: 'empty-name' } };
    const missing = { ok: false, rejection: { kind: 'not-found' } };
    expect(await createLocalBoat(platform, 'ann', { name: ' \t' })).toEqual(empty);
    expect(await updateLocalBoat(platform, 'ann', 'none', { name: ' ' })).toEqual(empty);
    expect(await updateLocalBoat(platform, 'ann', 'none', { beamMeters: 3 })).toEqual(missing);
    expect(await updateLocalBoat(platform, 'ann', id, { name: 'Tern ' })).toMatchObject({
      ok: true,
    });
    expect(announced).not.toHaveBeenCalled();
  });
});

describe('the boat in force', () => {
  it('follows choices, edits and removals at once', async () => {
    const tern = await addBoat({ name: 'Tern', draftMeters: 1.8, underKeelMarginMeters: 0.5 });
    const depths: (number | undefined)[] = [];
    const end = watchActiveBoat(platform, 'ann', (boat: BoatRecord | null) =>
      depths.push(boat ? boatSafetyBasis(boat)?.meters : undefined),
    );
    await setActiveBoat(platform, 'ann', tern.id);
    await updateLocalBoat(platform, 'ann', tern.id, { draftMeters: 2 });
    await deleteLocalBoat(platform, 'ann', tern.id);
    end();
    expect(depths.filter((depth, index) => depth !== depths[index - 1])).toEqual([
      2.3,
      2.5,
      undefined,
    ]);
    // She cannot come back into force, nor pass as another account's.
    await setActiveBoat(platform, 'ann', tern.id);
    expect(await loadActiveBoat(platform, 'ann')).toBeNull();
  });

  it('belongs to the account that chose her', async () => {
    const tern = await addBoat({ name: 'Tern' });
    await setActiveBoat(platform, 'ann', tern.id);
    expect(await loadActiveBoat(platform, 'ann')).toEqual(tern);
    expect(await loadActiveBoat(platform, 'ben')).toBeNull();
    await platform.kv.set('dudariva.boat.active', 'not JSON');
    expect(await loadActiveBoat(platform, 'ann')).toBeNull();
  });
});
