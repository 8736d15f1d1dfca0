// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { act } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { catchDroppedFiles } from '../chart-frame/dropped-files.ts';
import { waypointStore } from '../marks/waypoint-store.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { waypointSync } from '../sync/record-syncs.ts';
import { EXPORT_PRIVACY, IMPORTED_ROUTE_CAVEAT } from './gpx/gpx-words.ts';
import { createLocalRoute, renameLocalRoute } from './route-actions.ts';
import {
  chart,
  control,
  items,
  key,
  marks,
  navigator,
  open,
  panels,
  planned,
  press,
  root,
  saveMarks,
  seen,
  show,
  text,
  type,
} from './saved-items.fixture.tsx';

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
    const offered = [...document.querySelectorAll('option')].map((option) => option.textContent);
    expect(offered).toEqual(['Add mark', 'A', 'B', 'C']);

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

  it('tells whoever has no mouse how a finger drops a mark', async () => {
    const matchMedia = vi.spyOn(window, 'matchMedia');
    matchMedia.mockImplementation(
      () => Object.assign(new EventTarget(), { matches: false }) as never,
    );
    await createLocalRoute(hostPlatform, 'ann', { name: 'Run' });
    await show('routes');
    await seen(() => planned().length === 1);
    act(() => items.building.openRoute(planned()[0]!.route.id));
    expect(text()).toContain('Press and hold open water to drop a new mark there.');
    expect(text()).toContain('Tap a mark on the chart to add it.');
    expect(text()).toContain('Drag a leg by its handle to reorder it.');
    matchMedia.mockRestore();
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

it('keeps a deleted mark in the record of its route until the account has heard, and shows none of it', async () => {
  const noLine = async () => ({ ok: false, reason: 'unreachable' }) as const;
  vi.spyOn(waypointSync, 'session').mockImplementation(noLine);
  const ids = await saveMarks('A', 'B', 'C');
  const hear = () =>
    waypointStore(hostPlatform).editMany('ann', ids, (mark) => ({
      ok: true,
      record: { ...mark, syncedRev: mark.rev },
    }));
  await hear();
  await createLocalRoute(hostPlatform, 'ann', { name: 'Run', waypointIds: ids });
  await show('routes');
  await seen(() => planned().length === 1);
  const { id } = planned()[0]!.route;
  act(() => items.building.openRoute(id));
  await act(() => items.markChanges.remove([ids[1]!]));
  expect(text()).toContain('2 marks · ');
  expect(text()).not.toContain('not on this device');
  expect(items.building.get().ordinals?.get(ids[2]!)).toBe('2');
  expect(planned()[0]?.route.waypointIds).toEqual(ids);
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:route');
  await act(() => items.gpx.save(id));
  expect(items.gpx.get()).toEqual([EXPORT_PRIVACY]);
  await act(hear);
  await seen(() => planned()[0]?.route.waypointIds.length === 2);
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

  it('makes nothing twice, though it comes three times at once', async () => {
    await show('routes');
    await letGo('one.gpx', 'two.gpx', 'three.gpx');
    await seen(() => items.gpx.get().some((line) => line.startsWith('three.gpx: Imported')));
    expect([marks().length, planned().length]).toEqual([2, 1]);
  });

  it('says so when the device has no room for it', async () => {
    await show('routes');
    const full = vi.spyOn(hostPlatform.records, 'putMany').mockRejectedValue(new Error('full'));
    await letGo('run.gpx');
    await seen(() => text().includes('may be out of room'));
    full.mockRestore();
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
