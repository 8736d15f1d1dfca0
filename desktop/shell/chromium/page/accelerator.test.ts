/*
 * Checks the matching and naming of accelerators against hand-made key presses. The platform is
 * passed in as a flag, so both variants run on one machine.
 */
import { expect, it } from 'vitest';
import { acceleratorWords, pressed } from './accelerator.ts';

/**
 * Modifiers that aren't named count as released, so a row lists just what is held.
 */
const press = (key: string, ...held: string[]) => ({
  key,
  ctrlKey: held.includes('ctrl'),
  altKey: held.includes('alt'),
  shiftKey: held.includes('shift'),
  metaKey: held.includes('meta'),
});

// The shifted F misses because a held modifier that the accelerator doesn't name counts against
// it.
it.each([
  { accelerator: 'CmdOrCtrl+F', keys: press('f', 'ctrl'), mac: false, hit: true },
  { accelerator: 'CmdOrCtrl+F', keys: press('F', 'ctrl', 'shift'), mac: false, hit: false },
  { accelerator: 'CmdOrCtrl+F', keys: press('f', 'meta'), mac: true, hit: true },
  { accelerator: 'CmdOrCtrl+F', keys: press('f', 'ctrl'), mac: true, hit: false },
  { accelerator: 'CmdOrCtrl+,', keys: press(',', 'ctrl'), mac: false, hit: true },
  { accelerator: 'CmdOrCtrl++', keys: press('+', 'ctrl'), mac: false, hit: true },
  { accelerator: 'F11', keys: press('F11'), mac: false, hit: true },
  { accelerator: 'CmdOrCtrl+1', keys: press('1'), mac: false, hit: false },
])('$accelerator with $keys.key (mac: $mac): $hit', ({ accelerator, keys, mac, hit }) => {
  expect(pressed(accelerator, keys, mac)).toBe(hit);
});

it('names the keys as the system’s users know them', () => {
  expect(acceleratorWords('CmdOrCtrl+Shift+F', false)).toBe('Ctrl+Shift+F');
  expect(acceleratorWords('CmdOrCtrl+Shift+F', true)).toBe('⌘⇧F');
});
