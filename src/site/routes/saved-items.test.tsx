// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  ChartPictureProvider,
  type ChartScreen,
  ChartScreenProvider,
} from '../chart-frame/chart-screen.ts';
import { catchDroppedFiles } from '../chart-frame/dropped-files.ts';
import { SidePanel } from '../chart-frame/panels/SidePanel.tsx';
import { createOpenPanel, type OpenPanel } from '../chart-frame/panels/use-open-panel.ts';
import { DisplayProvider } from '../display/display-context.ts';
import type { ChartDisplay } from '../display/use-chart-display.ts';
import {
  createLocalWaypoint,
  deleteLocalWaypoint,
  moveLocalWaypoint,
  renoteLocalWaypoint,
} from '../marks/waypoint-actions.ts';
import { Navigator } from '../navigation/navigator.ts';
import { NavigatorProvider } from '../navigation/use-navigator.ts';
import { fixedReading, trialPosition } from '../position/position-reading.fixture.ts';
import { BoatPositionProvider } from '../position/use-boat-position.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { useStoreValue } from '../ui/use-store-value.ts';
import { DropCardPlace } from './DropCardPlace.tsx';
import { EXPORT_PRIVACY, IMPORTED_ROUTE_CAVEAT } from './gpx/gpx-words.ts';
import { RouteLines } from './RouteLines.tsx';
import { createLocalRoute, renameLocalRoute } from './route-actions.ts';
import { MarksPanel, RoutesPanel } from './SavedItemsPanels.tsx';
import { SavedItems } from './saved-items.ts';
import { SavedItemsProvider } from './saved-items-context.tsx';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const chart = vi.hoisted(() => ({ lines: [] as readonly unknown[] }));
vi.mock('../map/overlays/use-overlay.ts', () => ({
  useOverlay(_map: unknown, _overlay: unknown, features: readonly unknown[]) {
    chart.lines = features;
  },
}));
vi.mock('../ui/token-colour.ts', () => ({ tokenColour: () => 'red' }));

const onClose = vi.fn();
let root: Root;
let items: SavedItems;
let navigator: Navigator;
let panels: OpenPanel;

beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(async () => {
  act(() => root.unmount());
  document.body.replaceChildren();
  await hostPlatform.records.clear('waypoint');
  await hostPlatform.records.clear('route');
  await hostPlatform.records.clear('kv');
  vi.restoreAllMocks();
  onClose.mockClear();
});

function Panel({ children }: { children: ReactNode }) {
  const dropped = useStoreValue(items.dropped);
  return (
    <>
      {children}
      <RouteLines />
      {dropped && <DropCardPlace dropped={dropped} />}
    </>
  );
}

const marks = () => items.marks.get().records;
const planned = () => items.planned.get();
const open = () => items.building.get().open;

const PICTURE = { canvas: null, center: { lat: 42, lon: -71 } };

async function show(panel: 'waypoints' | 'routes'): Promise<void> {
  const { position } = trialPosition(fixedReading({ at: Date.now() }));
  panels = createOpenPanel(panel);
  items = new SavedItems({ userId: 'ann', panels });
  navigator = new Navigator({ position, places: items.places, isHidden: () => false });
  const screen: Partial<ChartScreen> = {
    goToPage: () => {},
    userId: 'ann',
    isIdle: true,
    map: { getContainer: () => document.body } as ChartScreen['map'],
    camera: { flyTo: () => {}, fitBounds: () => {} },
    panels,
  };
  act(() =>
    root.render(
      <ChartScreenProvider value={screen as ChartScreen}>
        <DisplayProvider value={{ look: 'day' } as unknown as ChartDisplay}>
          <ChartPictureProvider value={PICTURE}>
            <BoatPositionProvider value={position}>
              <NavigatorProvider value={navigator}>
                <SavedItemsProvider items={items}>
                  <Panel>
                    <SidePanel open title={panel} onRequestClose={onClose}>
                      {panel === 'routes' ? <RoutesPanel /> : <MarksPanel />}
                    </SidePanel>
                  </Panel>
                </SavedItemsProvider>
              </NavigatorProvider>
            </BoatPositionProvider>
          </ChartPictureProvider>
        </DisplayProvider>
      </ChartScreenProvider>,
    ),
  );
  await seen(() => items.marks.get().activity === 'loaded');
}

const text = () => document.body.textContent ?? '';
/** What React has queued is drawn only between the steps of a test. */
async function seen(isThere: () => boolean): Promise<void> {
  for (let tries = 0; tries < 200 && !isThere(); tries += 1) {
    await act(() => new Promise((resolve) => setTimeout(resolve, 10)));
  }
  if (!isThere()) throw new Error(`It never came: ${isThere}, in: ${text()}`);
}
const find = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('button, input, select, textarea')].find(
    (control) =>
      control.getAttribute('aria-label') === name ||
      control.textContent === name ||
      document.querySelector(`label[for="${control.id}"]`)?.textContent === name,
  );
function control(name: string): HTMLElement {
  const found = find(name);
  if (!found) throw new Error(`There is no "${name}" in: ${text()}`);
  return found;
}
const press = (name: string) => act(async () => control(name).click());
const type = (name: string, value: string) =>
  act(async () => {
    const field = control(name);
    const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value') ?? {};
    set?.call(field, value);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
const key = (target: HTMLElement, name: string, ctrlKey = false) =>
  act(async () => {
    const init = { key: name, ctrlKey, bubbles: true, cancelable: true };
    target.dispatchEvent(new KeyboardEvent('keydown', init));
  });

async function saveMarks(...names: string[]): Promise<string[]> {
  const ids: string[] = [];
  for (const [lat, name] of names.entries()) {
    const answer = await createLocalWaypoint(hostPlatform, 'ann', { name, lat, lon: 0 }, lat);
    if (answer.ok) ids.push(answer.record.id);
  }
  return ids;
}

describe('the panel of marks', () => {
  it('applies an edit step by step, and says at which it stopped', async () => {
    await saveMarks('Reef');
    await show('waypoints');
    await press('Edit Reef');
    await type('Name', 'Sunken reef');
    await type('Latitude', 'north');
    await press('Save');
    expect(text()).toContain('Latitude must be between -90 and 90');
    expect(marks()[0]?.name).toBe('Reef');
    await type('Latitude', '91');
    await press('Save');
    await seen(() => marks()[0]?.name === 'Sunken reef');
    expect([find('Latitude') !== undefined, marks()[0]?.lat]).toEqual([true, 0]);
  });

  it('leaves a mark that gets another name where it is, to the last digit', async () => {
    const place = { lat: 42.123456789, lon: -71.987654321 };
    await createLocalWaypoint(hostPlatform, 'ann', { name: 'Reef', ...place });
    await show('waypoints');
    await press('Edit Reef');
    await type('Name', 'Sunken reef');
    await press('Save');
    await seen(() => find('Edit Sunken reef') !== undefined);
    expect(marks()[0]).toMatchObject({ ...place, rev: 2 });
  });

  it('writes what was changed in the form over a newer mark, and keeps it when the mark is gone', async () => {
    const [reef = ''] = await saveMarks('Reef');
    await show('waypoints');
    await press('Edit Reef');
    await type('Name', 'Sunken reef');
    // Meanwhile, in another tab.
    await act(async () => {
      await moveLocalWaypoint(hostPlatform, 'ann', reef, 41.5, -70.5);
      await renoteLocalWaypoint(hostPlatform, 'ann', reef, 'Dries');
    });
    await press('Save');
    await seen(() => find('Edit Sunken reef') !== undefined);
    const newer = { name: 'Sunken reef', lat: 41.5, lon: -70.5, note: 'Dries' };
    expect(marks()[0]).toMatchObject(newer);

    await press('Edit Sunken reef');
    await type('Latitude', '41.6');
    await act(() => deleteLocalWaypoint(hostPlatform, 'ann', reef));
    await seen(() => marks().length === 0);
    await press('Save');
    await seen(() => text().includes('no longer in this browser. What you typed is still here'));
    await press('Save');
    await seen(() => find('Edit Sunken reef') !== undefined);
    expect(marks()).toMatchObject([{ ...newer, lat: 41.6 }]);
  });

  it('tells a device that fails from a mark that is gone, and saves once on the next try', async () => {
    await show('waypoints');
    await press('Add waypoint');
    await type('Name', 'Reef');
    const full = vi.spyOn(hostPlatform.records, 'putMany').mockRejectedValue(new Error('full'));
    await press('Save');
    await seen(() => text().includes('may be out of room'));
    full.mockRestore();
    await press('Save');
    await seen(() => find('Edit Reef') !== undefined);
    expect(marks()).toHaveLength(1);
  });

  it('shows the marks before it says anything of them', async () => {
    await saveMarks('Reef');
    await show('waypoints');
    expect(text()).toMatch(/Drop a mark.*Reef.*Most recently changed first.*SYNC.*Drag a mark/);
  });

  it('deletes only what the list shows', async () => {
    await saveMarks('Reef', 'North Harbour', 'Buoy');
    await show('waypoints');
    const list = document.querySelector('ul')!;
    await type('Search marks', 'wreck');
    expect(text()).toContain('No marks match “wreck”.');
    await key(list, 'a', true);
    await key(list, 'Delete');
    expect([items.selection.get().selectedIds.size, marks().length]).toEqual([0, 3]);
    await type('Search marks', 'harb');
    expect(text()).toContain('1 of 3 marks');
    await key(control('Search marks'), 'a', true);
    expect(items.selection.get().selectedIds.size).toBe(0);
    await key(list, 'a', true);
    await key(list, 'Delete');
    await seen(() => marks().length === 2);
    expect(marks().map(({ name }) => name)).toEqual(['Buoy', 'Reef']);
  });

  it('ends one thing after the other on Escape', async () => {
    await saveMarks('Reef');
    await show('waypoints');
    await press('Select Reef');
    await press('Drop a mark');
    const standing = () => [
      items.selection.get().dropArmed,
      items.selection.get().selectedIds.size,
    ];
    expect(standing()).toEqual([true, 1]);
    await key(document.body, 'Escape');
    expect(standing()).toEqual([false, 1]);
    await key(document.body, 'Escape');
    expect([...standing(), onClose.mock.calls.length]).toEqual([false, 0, 0]);
    await key(document.body, 'Escape');
    expect(onClose).toHaveBeenCalledOnce();
  });

  it('hides a mark on the chart and keeps it in the list', async () => {
    await saveMarks('Reef', 'Buoy');
    await show('waypoints');
    await press('Hide Reef on the chart');
    await type('Search marks', 'buoy');
    expect(text()).toContain('1 mark is hidden on the chart.');
    await press('SHOW ALL');
    expect(text()).toContain('HIDE ALL');
  });

  it('has a card for a dropped mark', async () => {
    await show('waypoints');
    await act(async () => void (await items.dropMark(41.125, -71.5)));
    expect(text()).toContain('MARK SAVED41°07.5′ N 71°30.0′ W');
    await type('Name this mark', 'Reef');
    await press('Save name');
    await seen(() => marks()[0]?.name === 'Reef');
    await press('Discard 41°07.5′ N 71°30.0′ W — deletes the saved mark');
    await seen(() => marks().length === 0 && !text().includes('MARK SAVED'));
  });

  it('names a dropped mark as was typed, however its card is left', async () => {
    const made = await createLocalRoute(hostPlatform, 'ann', { name: 'Run' });
    await show('waypoints');
    await seen(() => planned().length === 1);
    act(() => items.building.openRoute(made.ok ? made.record.id : ''));
    const leave = {
      'by Done': () => press('Keep this mark and close'),
      'by Escape': () => key(document.body, 'Escape'),
      'into the route': () => press('Add this mark to the end of Run'),
      'for the next mark': () => act(async () => void (await items.dropMark(50, 0))),
    };
    for (const [name, act_] of Object.entries(leave)) {
      await act(async () => void (await items.dropMark(41, -71)));
      await type('Name this mark', name);
      await act_();
      await seen(() => marks().some((mark) => mark.name === name));
    }
    expect(open()?.plan.marks).toMatchObject([{ name: 'into the route' }]);
  });

  it('says which routes lose a mark before it is deleted, and asks before several go', async () => {
    const [reef = '', buoy = '', pier = ''] = await saveMarks('Reef', 'Buoy', 'Pier', 'Rock');
    const waypointIds = [reef, buoy, 'elsewhere', pier, reef];
    await createLocalRoute(hostPlatform, 'ann', { name: 'Run', waypointIds });
    await show('waypoints');
    const left = () => planned()[0]?.route.waypointIds;
    await press('Delete Reef');
    await seen(() => text().includes('Delete Reef?The route Run will go on without it.'));
    await press('Keep');
    expect([marks().length, left()]).toEqual([4, waypointIds]);
    await press('Delete Reef');
    await seen(() => find('Keep') !== undefined);
    await press('Delete');
    await seen(() => left()?.join() === [buoy, 'elsewhere', pier].join());

    await press('Select Pier');
    await press('Select Rock');
    await press('Delete 2 marks');
    await seen(() => text().includes('Delete 2 marks?The route Run will go on without them.'));
    await press('Delete');
    await seen(() => left()?.join() === [buoy, 'elsewhere'].join());
    // In another tab, or on another device.
    await act(() => deleteLocalWaypoint(hostPlatform, 'ann', buoy));
    await seen(() => left()?.join() === 'elsewhere');
  });

  it('shows what was just made, though marks and routes are hidden', async () => {
    await saveMarks('Reef');
    await show('waypoints');
    await press('HIDE ALL');
    await act(async () => void (await items.dropMark(41, -71)));
    const made = await act(() => items.routeChanges.create('Run'));
    const shown = items.shown.get();
    const visible = marks().filter(({ id }) => shown.isVisible(id, 'mark'));
    expect(visible).toMatchObject([{ lat: 41 }]);
    expect(made.ok && shown.isVisible(made.id, 'route')).toBe(true);
  });
});

describe('the panel of routes', () => {
  const order = () =>
    open()?.route.waypointIds.map((id) => marks().find((mark) => mark.id === id)?.name ?? '?');

  it('builds a route from marks, and takes its legs into another order', async () => {
    await saveMarks('A', 'B', 'C');
    await show('routes');
    await press('New route');
    await act(async () =>
      control('New route').closest('section')?.querySelector('form')?.requestSubmit(),
    );
    await seen(() => text().includes('A route needs a name.'));
    const field = document.querySelector('form input')!;
    field.setAttribute('aria-label', 'The name');
    await type('The name', 'Harbour run B');
    await act(async () => field.closest('form')?.requestSubmit());
    await seen(() => open() !== null);
    for (const name of ['A', 'B', 'C']) {
      const { id } = marks().find((mark) => mark.name === name)!;
      const count = order()?.length ?? 0;
      act(() => items.building.pressMark(id));
      await seen(() => order()?.length === count + 1);
    }
    expect(text()).toContain('C added as mark 3.');

    const handle = control('Reorder A. Space to lift, arrow keys to move.');
    await key(handle, ' ');
    for (const place of [2, 3, 3]) {
      await key(handle, 'ArrowDown');
      expect(text()).toContain(`A lifted. Position ${place} of 3.`);
    }
    await key(handle, ' ');
    expect(text()).toContain('A dropped at position 3.');
    await seen(() => order()?.join() === 'B,C,A');

    await press('Duplicate Harbour run B as a new variant');
    await seen(() => open()?.route.name === 'Harbour run C');
  });

  it('keeps a name that came from elsewhere when the one in the form was left as it is', async () => {
    const made = await createLocalRoute(hostPlatform, 'ann', { name: 'Run' });
    await show('routes');
    await seen(() => planned().length === 1);
    await press('More for Run');
    await press('Rename');
    await act(async () => {
      if (made.ok) await renameLocalRoute(hostPlatform, 'ann', made.record.id, 'Harbour run');
    });
    await act(async () => document.querySelector('form')?.requestSubmit());
    await seen(() => document.querySelector('form') === null);
    expect(planned()[0]?.route).toMatchObject({ name: 'Harbour run', rev: 2 });
  });

  it('counts and moves past marks that are not on this device', async () => {
    const [a, b] = await saveMarks('A', 'B');
    const waypointIds = [a!, 'elsewhere', b!];
    await createLocalRoute(hostPlatform, 'ann', { name: 'Run', waypointIds });
    await show('routes');
    await seen(() => planned().length === 1);
    await type('Search routes and marks', 'b');
    expect(text()).toContain('3 marks · 60 nmHolds the mark “B”');
    const { id } = planned()[0]!.route;
    act(() => items.building.openRoute(id));
    expect(text()).toContain('1 mark in this route is not on this device');
    await press('Remove from route: B');
    await seen(() => order()?.join() === 'A,?');
  });
});

it('draws a route while its panel or the boat needs it, also after a restart', async () => {
  const made = await createLocalRoute(hostPlatform, 'ann', {
    name: 'Run',
    waypointIds: await saveMarks('A', 'B'),
  });
  const id = made.ok ? made.record.id : '';
  await show('routes');
  await seen(() => planned().length === 1);
  const drawn = () => chart.lines.length;
  expect(drawn()).toBe(0);
  act(() => items.building.openRoute(id));
  expect(drawn()).toBe(1);
  act(() => panels.close());
  expect(drawn()).toBe(0);
  act(() => navigator.route.start(id));
  expect(drawn()).toBe(1);

  const leg = navigator.leg.get()!;
  act(() => root.render(null));
  await show('waypoints');
  await seen(() => planned().length === 1);
  expect(drawn()).toBe(0);
  act(() => {
    navigator.resume(leg);
    navigator.route.adopt({ routeId: id, legIndex: 0 });
  });
  expect(drawn()).toBe(1);
  act(() => navigator.route.stop());
  expect(drawn()).toBe(0);
});

describe('a GPX file', () => {
  const GPX = `<gpx><rte><name>Run</name>${[1, 2]
    .map((lat) => `<rtept lat="${lat}" lon="0"><name>M${lat}</name></rtept>`)
    .join('')}</rte></gpx>`;
  const letGo = (...names: string[]) =>
    act(async () => {
      const drop = new Event('drop', { cancelable: true });
      const files = names.map((name) => new File([GPX], name));
      Object.assign(drop, { dataTransfer: { files } });
      window.dispatchEvent(drop);
    });
  let endDrops: () => void;
  beforeEach(() => {
    endDrops = catchDroppedFiles();
  });
  afterEach(() => endDrops());

  it('opens the panel with its answer, also when it came before anything could read it', async () => {
    await letGo('early.gpx', 'notes.txt');
    await show('waypoints');
    expect(panels.openPanel.get()).toBe('routes');
    await seen(() => planned().length === 1);
    expect([items.gpx.get()[0], items.gpx.get().at(-1)]).toEqual([
      'early.gpx: Imported 2 marks and 1 route.',
      'notes.txt is not a GPX file. This reads GPX.',
    ]);
  });

  it('becomes marks and a route when it is let go over the chart, and a file again', async () => {
    await show('routes');
    await letGo('notes.txt');
    expect(text()).toContain('notes.txt is not a GPX file. This reads GPX.');
    await letGo('Track.GPX');
    await seen(() => text().includes('Imported 2 marks and 1 route.'));
    expect(items.gpx.get()).toContain(IMPORTED_ROUTE_CAVEAT);
    expect(planned()[0]?.plan.marks.map(({ name }) => name)).toEqual(['M1', 'M2']);

    const written: Blob[] = [];
    vi.spyOn(URL, 'createObjectURL').mockImplementation((file) => {
      written.push(file as Blob);
      return 'blob:route';
    });
    const { id } = planned()[0]!.route;
    await act(() => items.gpx.save(id));
    expect(await written[0]?.text()).toContain('<name>M2</name>');
    expect(items.gpx.get()).toEqual([EXPORT_PRIVACY]);
    const partial = { name: 'Partial', waypointIds: [marks()[0]!.id, 'elsewhere'] };
    await act(async () => {
      const made = await createLocalRoute(hostPlatform, 'ann', partial);
      if (made.ok) await items.gpx.save(made.record.id);
    });
    expect(text()).toContain("1 of this route's marks is not on this device");
    expect(written).toHaveLength(1);
  });

  it('is taken in when the desktop application opens it', async () => {
    const subscribe = vi.fn((_: (file: { name: string; text: string }) => void) => () => {});
    vi.stubGlobal('zuruDevivor', { openedFiles: { subscribe } });
    await show('routes');
    vi.unstubAllGlobals();
    act(() => subscribe.mock.calls[0]?.[0]({ name: 'run.gpx', text: GPX }));
    await seen(() => planned().length === 1);
  });
});
