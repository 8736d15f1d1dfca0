/*
 * Checks how entries get their words and keys from their roles, and which paths lead to an entry
 * that can be chosen.
 */
import { expect, it } from 'vitest';
import type { MenuEntry } from '../shell.ts';
import { chosenEntry, menuModel } from './menu.ts';

const MENU: MenuEntry[] = [
  {
    label: 'File',
    submenu: [
      { label: 'Open GPX…', enabled: false },
      { role: 'quit', label: 'End' },
    ],
  },
  { label: 'Edit', submenu: [{ role: 'copy' }, { type: 'separator' }] },
];

it('draws standard entries with their own words and keys unless others are given', () => {
  const [file, edit] = menuModel(MENU);
  // The given label wins, while the key still comes from the role.
  expect(file?.items[1]).toMatchObject({ label: 'End', accelerator: 'CmdOrCtrl+Q', native: false });
  expect(edit?.items[0]).toMatchObject({ label: 'Copy', native: true });
  expect(edit?.items[1]?.kind).toBe('separator');
});

// In order: an entry, a disabled one, an index past the end, a step below an entry without a
// submenu, and no step at all.
it.each([
  { path: [0, 1], found: MENU[0]?.submenu?.[1] },
  { path: [0, 0], found: null },
  { path: [7], found: null },
  { path: [0, 1, 0], found: null },
  { path: [], found: null },
])('finds what $path means, and nothing that can’t be chosen', ({ path, found }) => {
  expect(chosenEntry(MENU, path)).toBe(found);
});
