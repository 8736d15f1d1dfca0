// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { act } from 'react';
import { expect, it, vi } from 'vitest';
import { createLocalRoute } from '../routes/route-actions.ts';
import {
  control,
  find,
  items,
  key,
  marks,
  onClose,
  open,
  planned,
  press,
  saveMarks,
  seen,
  show,
  text,
  type,
} from '../routes/saved-items.fixture.tsx';
import { hostPlatform } from '../storage/host-platform.ts';
import {
  createLocalWaypoint,
  deleteLocalWaypoint,
  moveLocalWaypoint,
  renoteLocalWaypoint,
} from './waypoint-actions.ts';

it('applies an edit step by step, and says at which it stopped', async () => {
  await saveMarks('Reef');
  await show('waypoints');
  await press('Edit Reef');
  await type('Name', 'Sunken reef');
  await type('Latitude', 'north');
  await press('Save');
  expect(text()).toContain("That latitude can't be read.");
  expect(marks()[0]?.name).toBe('Reef');
  await type('Latitude', '91');
  await press('Save');
  await seen(() => marks()[0]?.name === 'Sunken reef');
  expect(text()).toContain('Latitude must be between -90 and 90');
  expect([find('Latitude') !== undefined, marks()[0]?.lat]).toEqual([true, 0]);
});

it('takes a whole position into both fields, typed or pasted behind what is there', async () => {
  const shown = () =>
    ['Latitude', 'Longitude'].map((name) => (control(name) as HTMLInputElement).value);
  await show('waypoints');
  await press('Add waypoint');
  await type('Longitude', '42°21.4′ N 71°01.8′ W');
  expect(shown()).toEqual(['42°21.4′ N', '71°01.8′ W']);
  const paste = async (copied: string) => {
    const event = new Event('paste', { bubbles: true, cancelable: true });
    const clipboardData = { getData: () => copied };
    await act(async () =>
      control('Latitude').dispatchEvent(Object.assign(event, { clipboardData })),
    );
    return [event.defaultPrevented, ...shown()];
  };
  expect(await paste(' 41°07.5′ S, 1°30.0′ E\n')).toEqual([true, '41°07.5′ S', '1°30.0′ E']);
  expect(await paste('41.375, -70.755')).toEqual([true, '41.375', '-70.755']);
  expect(await paste("N 54° 19.3' E 010° 08.1'")).toEqual([true, "N 54° 19.3'", "E 010° 08.1'"]);
  await type('Latitude', '-33.8568 151.2153');
  expect(shown()).toEqual(['-33.8568 151.2153', "E 010° 08.1'"]);
  await act(async () =>
    control('Latitude').dispatchEvent(new Event('focusout', { bubbles: true })),
  );
  expect(shown()).toEqual(['-33.8568', '151.2153']);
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
  const standing = () => [items.selection.get().dropArmed, items.selection.get().selectedIds.size];
  expect(standing()).toEqual([true, 1]);
  await key(document.body, 'Escape');
  expect(standing()).toEqual([false, 1]);
  await key(document.body, 'Escape');
  expect([...standing(), onClose.mock.calls.length]).toEqual([false, 0, 0]);
  await key(document.body, 'Escape');
  expect(onClose).toHaveBeenCalledOnce();
});

it('drops one mark for each time that it is armed, and is armed again when that fails', async () => {
  await show('waypoints');
  await press('Drop a mark');
  const full = vi.spyOn(hostPlatform.records, 'putMany').mockRejectedValueOnce(new Error('full'));
  const { selection } = items;
  const armed: boolean[] = [];
  for (const _ of ['full', 'free']) {
    await act(async () => {
      const dropping = selection.drop(41, -71);
      armed.push(selection.get().dropArmed);
      await dropping;
      armed.push(selection.get().dropArmed);
    });
  }
  expect(armed).toEqual([false, true, false, false]);
  full.mockRestore();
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
  // What ended the card before this one was saved late.
  act(() => items.dismissDropped(marks().find(({ name }) => name === 'into the route')!.id));
  expect(text()).toContain('MARK SAVED50°00.0′ N');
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
