// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { beforeEach, expect, it, vi } from 'vitest';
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
  keys.mockRejectedValueOnce(new DOMException('Internal error', 'UnknownError'));
  const loss = await open({ hasCopy: false }).check();
  expect(loss && lossSentence(loss)).toContain(
    "can't read its records since JAN 1, 14:05: 2 marks",
  );
  vi.restoreAllMocks();
});
