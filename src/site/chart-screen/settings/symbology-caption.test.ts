import { expect, it } from 'vitest';
import { type SymbologyState, symbologyCaption } from './symbology-caption.ts';

const CHANGING: SymbologyState = {
  requested: 's101',
  applied: 's52',
  pending: false,
  error: null,
  rethemeError: null,
  drawn: true,
};

it.each<{ given: Partial<SymbologyState>; selection: string; caption: string; busy: boolean }>([
  { given: { drawn: false }, selection: 's101', caption: 'ZAVO will use S-101', busy: false },
  { given: { pending: true }, selection: 's52', caption: 'Redrawing in S-101', busy: true },
  {
    given: { error: 'no symbols', pending: true },
    selection: 's52',
    caption: 'S-101 could not be loaded. Still drawing S-52.',
    busy: true,
  },
  {
    given: { applied: 's101', rethemeError: '3 symbols failed' },
    selection: 's101',
    caption: '3 symbols failed; those still show the previous palette.',
    busy: false,
  },
  { given: { applied: 's101' }, selection: 's101', caption: 'Official IHO S-101', busy: false },
])('$caption', ({ given, selection, caption, busy }) => {
  const shown = symbologyCaption({ ...CHANGING, ...given });
  expect(shown).toMatchObject({ selection, busy });
  expect(shown.caption).toContain(caption);
});
