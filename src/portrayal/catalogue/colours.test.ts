/*
 * Checks how colour tokens resolve in each table and that the tables stay interchangeable. A style
 * names tokens only, so a token missing from one table would silently fall back to that table's
 * ink; the tests therefore compare the token lists as well as single colours.
 */
import { describe, expect, it } from 'vitest';
import {
  type ColourTableName,
  EINK_GREYS,
  EINK_NIGHT_ROLES,
  EINK_TABLES,
  S52_COLOUR_TABLES,
} from './colour-tables.ts';
import { isEinkTable, isMonoEinkTable, resolveColourToken } from './colours.ts';

/**
 * The key order decides which column of the expected colours belongs to which table; the third is
 * NIGHT, the one table whose ink is not black.
 */
const TABLES = Object.keys(S52_COLOUR_TABLES) as ColourTableName[];

describe('resolveColourToken', () => {
  it.each([
    ['NODTA', ['#a4a4a4', '#6b6b6b', '#3a3a32', '#b4b4b4', '#555555', '#000000']],
    ['LITWT', ['#ffffff', '#d0d0d0', '#a09878', '#ffffff', '#ffffff', '#ffffff']],
    ['LITRD', ['#ee0000', '#bb0000', '#880000', '#e00000', '#000000', '#ffffff']],
    ['CHYLW', ['#f4da48', '#b0a030', '#685828', '#f0c000', '#aaaaaa', '#aaaaaa']],
    ['RES03', ['#a3b4b7', '#606060', '#383028', '#808080', '#555555', '#555555']],
    // Names that are no tokens get the table's ink.
    ['litrd', ['#000000', '#000000', '#c8aa78', '#000000', '#000000', '#000000']],
    ['ACHGRD', ['#000000', '#000000', '#c8aa78', '#000000', '#000000', '#000000']],
    ['constructor', ['#000000', '#000000', '#c8aa78', '#000000', '#000000', '#000000']],
  ])('gives %s its colour in every table', (token, colours) => {
    // Tokens match by exact case and own keys only, hence the ink for 'litrd' and 'constructor'.
    expect(TABLES.map((table) => resolveColourToken(token, table))).toEqual(colours);
  });

  it('uses the daylight table unless told otherwise', () => {
    expect(resolveColourToken('DEPDW')).toBe('#ecf7fc');
  });
});

describe('the colour tables', () => {
  it('hold the same 69 tokens in the same order, each a colour', () => {
    const tokens = Object.keys(S52_COLOUR_TABLES.DAY);
    expect(tokens).toHaveLength(69);
    for (const table of TABLES) {
      // The second argument names the table in the failure message.
      expect(Object.keys(S52_COLOUR_TABLES[table]), table).toEqual(tokens);
      for (const colour of Object.values(S52_COLOUR_TABLES[table])) {
        expect(colour).toMatch(/^#[\da-f]{6}$/i);
      }
    }
  });

  it('spread the greys as the e-paper tables were drawn', () => {
    const count = (table: ColourTableName, grey: string) =>
      Object.values(S52_COLOUR_TABLES[table]).filter((colour) => colour === grey).length;
    const { INK, DARK, MID, PAPER } = EINK_GREYS;
    // The counts add up to 69, one grey for each token, so moving a token to another grey changes
    // two of them.
    expect([INK, DARK, MID, PAPER].map((grey) => count('EINK_MONO', grey))).toEqual([36, 18, 7, 8]);
    const { LINE, DIM, BRIGHT, GROUND } = EINK_NIGHT_ROLES;
    expect([LINE, DIM, BRIGHT, GROUND].map((grey) => count('EINK_NIGHT', grey))).toEqual([
      29, 16, 16, 8,
    ]);
  });

  it('tell e-paper tables from the others, and the grey ones among them', () => {
    // Order matters here: EINK_TABLES must list its tables as S52_COLOUR_TABLES does.
    expect(TABLES.filter(isEinkTable)).toEqual(Object.values(EINK_TABLES));
    expect(TABLES.filter(isMonoEinkTable)).toEqual([EINK_TABLES.mono, EINK_TABLES.night]);
  });
});
