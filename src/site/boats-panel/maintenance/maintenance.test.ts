import 'fake-indexeddb/auto';
import { expect, it } from 'vitest';
import { webPlatform as platform } from '../../storage/platform.ts';
import { toggleTag, withTyped } from './MaintenanceEntryForm.tsx';
import {
  createLocalEntry,
  deleteLocalEntry,
  maintenanceStore,
  updateLocalEntry,
  visibleEntries,
} from './maintenance-actions.ts';
import { createMaintenanceEntry, type MaintenanceSeverity } from './maintenance-entry.ts';

const BOAT = { boatId: 'b', boatName: 'Tern' };

it.each([
  [['Engine', ' engine ', 'ENGINE'], ['Engine']],
  [
    ['a', 'b', 'c', 'd', 'e', 'f', 'g'],
    ['a', 'b', 'c', 'd', 'e', 'f'],
  ],
  [['x'.repeat(40)], ['x'.repeat(28)]],
  [
    ['Ground\ttackle', 'Safety   gear', ' '],
    ['Groundtackle', 'Safety gear'],
  ],
])('keeps of the tags %j', (tags, kept) => {
  expect(createMaintenanceEntry({ ...BOAT, id: 'A', tags }, 1).tags).toEqual(kept);
});

it('cleans what was written, and never loses a line of it', () => {
  const severity = 'awful' as MaintenanceSeverity;
  const notes = '\n\tLeak\0 at the\n\tstern gland\f \n';
  expect(createMaintenanceEntry({ ...BOAT, id: 'A', notes, severity }, 1)).toMatchObject({
    id: 'a',
    notes: 'Leak at the\n\tstern gland',
    severity: 'noted',
    recordedAt: 1,
  });
});

it('records an entry against a boat, and keeps her name of that day', async () => {
  const create = (fields: object, now = 1) =>
    createLocalEntry(
      platform,
      'ann',
      { ...BOAT, severity: 'noted', tags: [], notes: '', ...fields },
      now,
    );
  expect(await create({ notes: ' \n' })).toEqual({ ok: false, rejection: { kind: 'empty' } });
  expect(await create({ boatId: '' })).toEqual({ ok: false, rejection: { kind: 'no-boat' } });
  const made = await create({ tags: ['Rig'] });
  const later = await create({ notes: 'Impeller worn' }, 2);
  if (!made.ok || !later.ok) throw new Error('refused');
  const { record } = made;
  const edit = (changes: object, now = 5) =>
    updateLocalEntry(platform, 'ann', record.id, changes, now);
  expect(await edit({ tags: [] })).toEqual({ ok: false, rejection: { kind: 'empty' } });
  expect(await edit({ tags: ['Rig'], boatName: 'Gull' })).toEqual(made);
  expect(await edit({ notes: 'Split pin' })).toMatchObject({
    record: { updatedAt: 5, recordedAt: 1 },
  });
  const listed = async () =>
    visibleEntries(await maintenanceStore(platform).list('ann')).map(({ notes }) => notes);
  expect(await listed()).toEqual(['Impeller worn', 'Split pin']);
  await deleteLocalEntry(platform, 'ann', later.record.id, 6);
  expect(await deleteLocalEntry(platform, 'ann', later.record.id, 7)).toMatchObject({
    record: { deletedAt: 6 },
  });
  expect(await listed()).toEqual(['Split pin']);
});

it('takes a tag back by any way of writing it, and no seventh', () => {
  expect(toggleTag(['Engine'], ' ENGINE ')).toEqual([]);
  expect(toggleTag([], ' Prop ')).toEqual(['Prop']);
  const full = ['1', '2', '3', '4', '5', '6'];
  expect(toggleTag(full, '7')).toEqual(full);
  // One that was typed and never added is saved, and never taken back by it.
  expect(withTyped(['Engine'], ' Prop')).toEqual(['Engine', 'Prop']);
  expect(withTyped(['Engine'], 'engine')).toEqual(['Engine']);
});
