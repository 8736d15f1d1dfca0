// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { hostPlatform } from '../../storage/host-platform.ts';
import { PackStore } from '../../tiles/packs/pack-store.ts';
import { queueRegionDownloads } from '../downloads/region-downloads.ts';
import { readRegionProgress } from '../downloads/region-progress.ts';
import type { OutlineDrawing } from '../outlines/outline-drawing.ts';
import { setOvernightSnapshot } from '../overnight/overnight-snapshots.ts';
import type { OfflineEndpoints } from '../service/endpoints.ts';
import type { RegionOutline } from '../service/outline-format.ts';
import { jobOf, nightWith, packOf, SENT_CATALOGUE } from '../trial-choices.fixture.ts';
import { OfflineRegions, type OfflineRegionsProps } from './OfflineRegions.tsx';

/**
 * Hoisted because vi.mock is moved above the imports, and its factory needs this function to exist
 * by then.
 */
const cancel = vi.hoisted(() => vi.fn(async () => ({ status: 'ok', value: null })));
// Replaces one export and keeps the rest of the module. It must be in place before the page is
// imported, as choice-actions reads the bridge once, while it loads.
vi.mock('../../../desktop-bridge/desktop-bridge.ts', async (original) => ({
  ...(await original<object>()),
  // The bridge knows cancel and nothing else, so a test that reached for enqueue or setWindow
  // would fail.
  readOvernightBridge: () => ({ cancel }),
}));

// Tells React that act is in use; without it, React warns about each update made in act.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * The catalogue is a function, so each request gets a Response of its own, whose body can be read
 * once, and a test can change the answer between two requests.
 */
const endpointsWith = (catalogue: () => Response): OfflineEndpoints => ({
  functionsUrl: 'https://b.example',
  anonKey: 'k',
  accessToken: async () => 'me',
  deviceId: async () => 'd',
  offlineBaseUrl: 'https://o.example',
  // Any address but the list of regions is answered with a token.
  fetch: async (url) =>
    String(url).endsWith('/v1/regions') ? catalogue() : Response.json({ token: 'a.b.c' }),
});
/**
 * The one outline that the default fetcher returns, which is why the tests expect exactly one
 * drawing. The ring ends on the point it began with.
 */
const outline: RegionOutline = {
  region: 'ENC-bay',
  buildId: 'b1',
  cellCount: 1,
  cellsWithoutCoverage: [],
  extent: null,
  polygons: [
    [
      [
        [0, 0],
        [1, 0],
        [1, 1],
        [0, 0],
      ],
    ],
  ],
  bbox: [0, 0, 1, 1],
  tier: 'detail',
};

let root: Root;
let drawings: readonly OutlineDrawing[];
let props: OfflineRegionsProps;
// Root, drawings and props are made anew for each test, since show() writes its changes back into
// props.
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')));
  drawings = [];
  props = {
    userId: 'u',
    view: 'list',
    lastPick: null,
    onViewChange: () => {},
    endpoints: endpointsWith(() => Response.json(SENT_CATALOGUE)),
    // Keeps the latest set of outlines alone, so an empty list means that the page has taken its
    // drawings back.
    onOutlines: (next) => {
      drawings = next;
    },
    onShowOnChart: () => {},
    outlineFetcher: async () => new Map([['ENC-bay', { kind: 'drawn', outline }]]),
  };
});
// Unmounts first, so that the page is gone before its packs are. The records live in the shared
// store and would otherwise turn up in the next test.
afterEach(async () => {
  act(() => root.unmount());
  document.body.replaceChildren();
  await hostPlatform.records.clear('offline_pack');
});

/**
 * Changes add up: a later call keeps what earlier ones set. The same root is rendered again, so
 * the state of the page survives from one call to the next.
 */
const show = (change: Partial<OfflineRegionsProps> = {}) => {
  props = { ...props, ...change };
  return act(async () => root.render(<OfflineRegions {...props} />));
};
const text = () => document.body.textContent ?? '';
/** Everything that comes meanwhile is drawn before each look. */
const until = (look: () => void) =>
  vi.waitFor(async () => {
    // Gives timers and promises 20 ms inside act, so React has drawn their results before the
    // look. A look that throws makes waitFor try again.
    await act(() => new Promise<void>((resolve) => setTimeout(resolve, 20)));
    look();
  });
const says = (words: string) => until(() => expect(text()).toContain(words));

// Each row holds the end of the test's name, the change to the props and the words to expect. The
// cases run from props that are null to answers of 404, 500 and an empty catalogue.
it.each<[string, Partial<OfflineRegionsProps>, string]>([
  ['has no service', { endpoints: null }, 'Offline downloads are not available from this site.'],
  ['has no user', { userId: null }, 'Sign in to see which regions'],
  [
    'asks a service that knows no regions',
    { endpoints: endpointsWith(() => new Response(null, { status: 404 })) },
    'Offline downloads are not available from this site.',
  ],
  [
    'asks a service that fails',
    { endpoints: endpointsWith(() => new Response(null, { status: 500 })) },
    'did not answer as expected',
  ],
  [
    'may take nothing',
    { endpoints: endpointsWith(() => Response.json({ bundles: [] })) },
    'does not cover any regions',
  ],
])('a page that %s says so', async (_, change, words) => {
  await show(change);
  await says(words);
  // The message stands alone: no choice may be drawn beside it.
  expect(document.querySelector('[data-choice]')).toBeNull();
});

it('lists the regions, and draws their outlines, once there is a connection', async () => {
  // Read at each request, so flipping it later mends the service without a new render.
  let isCutOff = true;
  const answer = () =>
    isCutOff ? new Response(null, { status: 502 }) : Response.json(SENT_CATALOGUE);
  const { outlineFetcher } = props;
  // The first call finds no outlines and later ones fall through to the real fetcher, so the
  // outlines need a second attempt of their own.
  const outlines = vi.fn(outlineFetcher!).mockResolvedValueOnce(new Map());
  await show({ view: 'map', endpoints: endpointsWith(answer), outlineFetcher: outlines });
  await says('did not answer as expected');
  isCutOff = false;
  // The first event brings the catalogue, the second the outlines that came back empty the first
  // time.
  const lineMaybeBack = () => act(async () => window.dispatchEvent(new Event('online')));
  await lineMaybeBack();
  await says('Nothing selected.');
  expect(drawings).toEqual([]);
  await lineMaybeBack();
  await until(() => expect(drawings).toHaveLength(1));
});

it('lists what is on the device though nobody can be asked, and makes room on a full disk', async () => {
  const store = new PackStore(hostPlatform);
  // Two regions end in the same us-old-bay and share one entry of 8 + 8 = 16 MB, while ENC stands
  // alone with 8 MB and is named as a whole producer.
  for (const region of ['ENC-us-old-bay', 'ZAVO_LAND-us-old-bay', 'ENC']) {
    await store.put('u', packOf(region));
  }
  await show({ endpoints: endpointsWith(() => new Response(null, { status: 500 })) });
  await says('On this deviceOld Bay16 MBus-old-bayRemoveAll of ENC8 MBENCRemove');

  // Plays a full disk: reading a record fails until a file has been removed, at which point the
  // spy gives the real method back. Removal succeeds only if it goes on to delete the file and
  // then tries the record again.
  const full = vi.spyOn(hostPlatform.records, 'get').mockRejectedValue(new Error('full'));
  const remove = vi.spyOn(hostPlatform.files, 'remove').mockImplementation(async () => {
    full.mockRestore();
  });
  const press = (button: string) =>
    act(async () => document.querySelector<HTMLButtonElement>(button)!.click());
  // The first press opens the question, the second confirms it.
  await press('[data-aboard="us-old-bay"] button');
  await press('[data-testid="offline.removeConfirm"]');
  await until(() => expect(text()).not.toContain('Old Bay'));
  expect(remove.mock.calls[0]).toEqual(['packs/ENC-us-old-bay/b1.pmtiles']);
  // Both packs of the shared entry are gone, and the one beside it is untouched.
  expect((await store.list('u')).map(({ region }) => region)).toEqual(['ENC']);
  remove.mockRestore();
});

it('takes what is removed without a line out of every queue that would bring it back', async () => {
  const store = new PackStore(hostPlatform);
  await store.put('u', packOf('ENC-cape', { state: 'partial', writtenBytes: 5e6 }));
  // A second, unfinished build of the same region, the one the overnight job below is writing. The
  // page still reads 5 MB, so this record adds nothing to the figure.
  const begun = packOf('ENC-cape', { id: 'ENC-cape:b2', buildId: 'b2', state: 'partial' });
  await store.put('u', begun);
  // Rejects with a TypeError, as fetch does when there is no connection, so the download stays
  // queued and waits.
  const ask = vi.fn(async () => Promise.reject(new TypeError('no line')));
  const endpoints = { ...props.endpoints!, fetch: ask };
  const order = { platform: hostPlatform, userId: 'u', format: 'pmtiles', endpoints } as const;
  // Kept without awaiting, because it can't end while the line is down. Awaiting it at the end
  // shows that the removal let it finish.
  const over = queueRegionDownloads({ ...order, regions: ['ENC-cape'] });
  await vi.waitFor(() => expect(readRegionProgress().get('ENC-cape')?.isCutOff).toBe(true));
  // Puts the region into the second queue too, so that the removal has both to clear.
  setOvernightSnapshot(nightWith(jobOf('ENC-cape', 'waiting-network', { buildId: 'b2' })));
  await show({ endpoints });
  await says('Cape5 MB');
  const press = (button: string) =>
    act(async () => document.querySelector<HTMLButtonElement>(button)!.click());
  await press('[data-aboard="cape"] button');
  await press('[data-testid="offline.removeConfirm"]');
  await until(() => expect(text()).not.toContain('Cape'));
  expect(readRegionProgress().size).toBe(0);
  expect(cancel).toHaveBeenCalledExactlyOnceWith('u::ENC-cape');
  // The snapshot is shared by the whole module and would reach the tests that follow.
  setOvernightSnapshot(null);
  // A download still waiting would start again on this event. None may, and no partial record may
  // be left of either build.
  await act(async () => window.dispatchEvent(new Event('online')));
  await over;
  expect((await store.list('u')).filter(({ state }) => state === 'partial')).toEqual([]);
});

it('keeps a way to remove charts that are no longer offered', async () => {
  await new PackStore(hostPlatform).put('u', packOf('ENC-us-old-bay'));
  // Cape is still offered and gets an ordinary row, so Old Bay is the one entry listed apart.
  await new PackStore(hostPlatform).put('u', packOf('ENC-cape'));
  await show();
  await says('These charts stay until you remove them.Old Bay8 MB');
  expect(document.querySelectorAll('[data-aboard]')).toHaveLength(1);
});

it('picks on the chart what can be downloaded, and forgets it in the list', async () => {
  await new PackStore(hostPlatform).put('u', packOf('ENC-cape'));
  await show({ view: 'map' });
  await says('Nothing selected.');
  expect(text()).toContain('Select all of Merrow Coast');
  await vi.waitFor(() => expect(drawings).toHaveLength(1));
  // Cape already lies on the device, so picking it must leave the selection empty.
  await show({ lastPick: { region: 'cape', nonce: 1 } });
  expect(text()).toContain('Nothing selected.');
  // The pick names the region ENC-bay, while the drawing answers with the choice's id, bay.
  await show({ lastPick: { region: 'ENC-bay', nonce: 2 } });
  expect(text()).toContain('1 bundle selected · 24 MBBAY');
  expect(drawings).toMatchObject([{ pickId: 'bay', selected: true, focused: true }]);

  await show({ view: 'list' });
  expect(text()).not.toContain('selected');
  expect(drawings).toEqual([]);
  // The props still hold the pick with nonce 2, so this also checks that an old pick isn't applied
  // again when the map returns.
  await show({ view: 'map' });
  expect(text()).toContain('Nothing selected.');
});
