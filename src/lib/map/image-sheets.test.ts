/*
 * Checks which drawings may share a sheet and when a new sheet begins. Both tests pack small
 * drawings made by one helper and look at how the members are spread over the sheets.
 */
import { expect, it } from 'vitest';
import { packSymbolSheets, readSheetCandidate } from './image-sheets.ts';

const spec = (id: string, body = '<circle r="1"/>', height = 100) => ({
  id,
  svg: `<svg xmlns="http://www.w3.org/2000/svg" width="10" height="10" viewBox="0 0 10 10">${body}</svg>`,
  width: 10,
  height,
  pixelRatio: 2,
  sdf: false,
});

it.each([
  ['a style element', '<style>circle{fill:red}</style>'],
  ['a second drawing', '<svg/>'],
  ['a name used twice', '<g id="a"/><g id="a"/>'],
  ['a name that is not its own', '<path fill="url(#elsewhere)"/>'],
])('leaves a drawing with %s alone', (_, body) => {
  expect(readSheetCandidate(spec('x', body))).toBeNull();
  expect(readSheetCandidate(spec('x', '<path id="a"/><use href="#a"/>'))?.ids).toEqual(
    new Set(['a']),
  );
  // The drawing that can't share closes the sheet of 1 and stands alone, so 3 and 4 begin another
  // together.
  const sheets = packSymbolSheets([spec('1'), spec('2', body), spec('3'), spec('4')]);
  expect(sheets.map(({ members }) => members.map((member) => member.spec.id).join(''))).toEqual([
    '1',
    '2',
    '34',
  ]);
});

it('closes a sheet that is full, too tall, or has the name already', () => {
  // At 100 pixels each, 32 drawings are 3200 high, so their number ends the sheet, not its height.
  const many = Array.from({ length: 33 }, (_, index) => spec(String(index)));
  // 4000 and 96 make exactly 4096, which still fits; one pixel more needs a second sheet.
  const tall = [spec('a', '', 4000), spec('b', '', 96), spec('c', '', 1)];
  const named = [spec('a', '<g id="n"/>'), spec('b', '<g id="n"/>')];
  const sizes = [many, tall, named].map((specs) =>
    packSymbolSheets(specs).map(({ members }) => members.length),
  );
  expect(sizes).toEqual([
    [32, 1],
    [2, 1],
    [1, 1],
  ]);
  const [sheet] = packSymbolSheets(tall);
  expect(sheet).toMatchObject({ width: 10, height: 4096, members: [{ top: 0 }, { top: 4000 }] });
});
