// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { beforeEach, expect, it, vi } from 'vitest';
import { startLocalPassage, stopLocalPassage } from '../../logbook/passage-actions.ts';
import { createLocalWaypoint, deleteLocalWaypoint } from '../../marks/waypoint-actions.ts';
import { waypointStore } from '../../marks/waypoint-store.ts';
import { createLocalRoute } from '../../routes/route-actions.ts';
import { pageLocalStorage, safeLocalTexts } from '../../storage/local-storage.ts';
import { webPlatform as platform } from '../../storage/platform.ts';
import { KeptRecords } from './kept-records.ts';
import { lossSentence } from './kept-words.ts';

const START = new Date(2027, 0, 1, 14, 5).getTime();
let now = START;

/** The chart's page is opened once more. */
const open = (bridge: Parameters<typeof trialBridge>[0] | null = null) =>
  new KeptRecords(
    {
      platform,
      texts: safeLocalTexts(pageLocalStorage()),
      now: () => now,
      bridge: bridge && trialBridge(bridge),
    },
    'ann',
  );
const opened = vi.fn();
function trialBridge({ hasCopy = false, from = null as number | null }) {
  const answer =
    <Value>(value: Value) =>
    async () => ({ status: 'ok' as const, value });
  return {
    opened: async () => {
      opened();
      return { status: 'ok' as const, value: null };
    },
    takeBack: answer(hasCopy),
    takenBackFrom: answer(from),
    forget: answer(null),
  };
}
const throwAway = async () => {
  for (const namespace of ['waypoint', 'route'] as const) await platform.records.clear(namespace);
};

beforeEach(async () => {
  now = START;
  localStorage.clear();
  opened.mockClear();
  await throwAway();
  for (const name of ['Reef', 'Buoy', 'Wreck'])
    await createLocalWaypoint(platform, 'ann', { name, lat: 42, lon: -71 });
  await createLocalRoute(platform, 'ann', { name: 'Run' });
  const [first] = await waypointStore(platform).list('ann');
  await deleteLocalWaypoint(platform, 'ann', first!.id);
  expect(await open().check()).toBeNull();
  now += 86_400_000;
});

it('says once what is missing and since when, until it was read', async () => {
  await throwAway();
  const loss = await open().check();
  expect(loss && lossSentence(loss)).toContain(
    'Missing since JAN 1, 14:05: 2 marks and 1 route. Files you exported',
  );
  const again = open();
  expect(await again.check()).toEqual(loss);
  again.dismiss();
  expect(await open().check()).toBeNull();
});

it('misses nothing that the user took away', async () => {
  const page = open();
  await page.check();
  for (const { id } of await waypointStore(platform).list('ann'))
    await deleteLocalWaypoint(platform, 'ann', id);
  expect(await open().check()).toBeNull();
  await waypointStore(platform).clearAccount('ann');
  await platform.records.clear('route');
  expect(await open().check()).toBeNull();
});

it('says how many are missing of a database that was cut short, and counts anew', async () => {
  await startLocalPassage(platform, 'ann', now);
  await open().check();
  // Too short to be kept.
  await stopLocalPassage(platform, 'ann', now);
  expect(await open().check()).toBeNull();
  for (const { id } of (await waypointStore(platform).list('ann')).slice(1))
    await platform.records.remove('waypoint', `ann:${id}`);
  const loss = await open({ hasCopy: true }).check();
  expect(loss && lossSentence(loss)).toContain('2 of 4 records are missing since JAN 2, 14:05.');
  const again = open({ hasCopy: true });
  expect(await again.check()).toEqual(loss);
  again.dismiss();
  expect(await open().check()).toBeNull();
});

it('misses none of a count from before all records were counted, and none of a copy', async () => {
  const [key = '', text = ''] =
    Object.entries(localStorage).find(([name]) => /kept/.test(name)) ?? [];
  const [mark] = await waypointStore(platform).list('ann');
  await platform.records.remove('waypoint', `ann:${mark!.id}`);
  const loss = await open({ from: START }).check();
  expect(loss?.kind).toBe('taken-back');
  open().dismiss();
  const { total, ...earlier } = JSON.parse(text);
  expect(total).toBe(4);
  localStorage.setItem(key, JSON.stringify(earlier));
  expect(await open().check()).toBeNull();
});

it('has the application start again with its copy, and says from when that is', async () => {
  await throwAway();
  expect(await open({ hasCopy: true }).check()).toBeNull();
  expect(opened).not.toHaveBeenCalled();
  await createLocalWaypoint(platform, 'ann', { name: 'Reef', lat: 42, lon: -71 });
  const loss = await open({ from: START }).check();
  expect(loss && lossSentence(loss)).toContain('went back to a copy from JAN 1, 14:05');
  expect(opened).toHaveBeenCalledTimes(1);
});

it('tells damage from a database that is only in use', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const keys = vi.spyOn(platform.records, 'keys');
  keys.mockRejectedValueOnce(new Error('is blocked'));
  expect(await open({ hasCopy: false }).check()).toBeNull();
  const damage = new DOMException('Internal error', 'UnknownError');
  keys.mockRejectedValueOnce(damage);
  expect(await open({ hasCopy: false }).check({ underway: true })).toBeNull();
  keys.mockRejectedValueOnce(damage);
  const loss = await open({ hasCopy: false }).check();
  expect(loss && lossSentence(loss)).toContain(
    "can't read its records since JAN 1, 14:05: 2 marks",
  );
  vi.restoreAllMocks();
});
