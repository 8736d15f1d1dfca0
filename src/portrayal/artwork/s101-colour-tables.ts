/*
 * Turns one list of colours, with three shades to a token, into a full table for each colour table
 * name. The token type and the list of tokens both come from the keys of COLOURS, so a token added
 * there reaches all tables by itself. Day, dusk and night pick a shade by its place in the row;
 * the e-paper tables start from their S-52 counterparts and fill the gaps.
 */
import { type ColourTableName, EINK_GREYS, S52_COLOUR_TABLES } from '../catalogue/colour-tables.ts';

/** The colours of the S-101 portrayal catalogue by day, dusk and night. */
const COLOURS = {
  NODTA: ['#93AEBB', '#404D53', '#171E21'],
  CURSR: ['#E38039', '#86491E', '#301705'],
  CHBLK: ['#000000', '#6B7F89', '#252D31'],
  CHGRD: ['#4C5B63', '#6B7F89', '#252D31'],
  CHGRF: ['#768C97', '#4C5B63', '#181E21'],
  CHRED: ['#EA5471', '#9B3549', '#390E16'],
  CHGRN: ['#52E83B', '#2F8E20', '#0C3406'],
  CHYLW: ['#E1E139', '#8B8B1F', '#323206'],
  CHMGD: ['#C045D1', '#826CA1', '#411247'],
  CHMGF: ['#CBA9F9', '#772782', '#411247'],
  CHBRN: ['#A19653', '#57502A', '#211E0C'],
  CHWHT: ['#C9EDFF', '#8CA6B3', '#364147'],
  SCLBR: ['#E38039', '#86491E', '#301705'],
  CHCOR: ['#E38039', '#86491E', '#301705'],
  LITRD: ['#EA5471', '#9B3549', '#390E16'],
  LITGN: ['#52E83B', '#2F8E20', '#0C3406'],
  LITYW: ['#E1E139', '#8B8B1F', '#323206'],
  ISDNG: ['#C045D1', '#826CA1', '#411247'],
  DNGHL: ['#EA5471', '#9B3549', '#390E16'],
  TRFCD: ['#C045D1', '#826CA1', '#411247'],
  TRFCF: ['#CBA9F9', '#772782', '#411247'],
  LANDA: ['#BFBE8F', '#40402E', '#17160E'],
  LANDF: ['#8D642E', '#7F5A29', '#2F1F0A'],
  CSTLN: ['#4C5B63', '#6B7F89', '#252D31'],
  SNDG1: ['#768C97', '#4C5B63', '#181E21'],
  SNDG2: ['#000000', '#8CA6B3', '#364147'],
  DEPSC: ['#4C5B63', '#6B7F89', '#252D31'],
  DEPCN: ['#768C97', '#4C5B63', '#181E21'],
  DEPDW: ['#C9EDFF', '#000000', '#000000'],
  DEPMD: ['#A7D9FB', '#0F1B21', '#03070A'],
  DEPMS: ['#82CAFF', '#1D3246', '#050E16'],
  DEPVS: ['#61B7FF', '#1E4165', '#071727'],
  DEPIT: ['#58AF9C', '#234C44', '#0B201C'],
  RADHI: ['#52E83B', '#2F8E20', '#0C3406'],
  RADLO: ['#2F8E20', '#195710', '#041B02'],
  ARPAT: ['#2DA879', '#21825C', '#052A1B'],
  NINFO: ['#E38039', '#86491E', '#301705'],
  RESBL: ['#2E7BFF', '#1D55B4', '#051B44'],
  ADINF: ['#A5A527', '#646514', '#222203'],
  RESGR: ['#768C97', '#6B7F89', '#181E21'],
  SHIPS: ['#000000', '#8CA6B3', '#364147'],
  PSTRK: ['#000000', '#8CA6B3', '#364147'],
  SYTRK: ['#768C97', '#4C5B63', '#181E21'],
  PLRTE: ['#D63F24', '#952916', '#330803'],
  APLRT: ['#E38039', '#86491E', '#301705'],
  UINFD: ['#000000', '#8CA6B3', '#364147'],
  UINFF: ['#4C5B63', '#6B7F89', '#252D31'],
  UIBCK: ['#C9EDFF', '#000000', '#000000'],
  UIAFD: ['#61B7FF', '#1E4165', '#071727'],
  UINFR: ['#EA5471', '#9B3549', '#390E16'],
  UINFG: ['#52E83B', '#2F8E20', '#0C3406'],
  UINFO: ['#E38039', '#86491E', '#301705'],
  UINFB: ['#2E7BFF', '#1D55B4', '#051B44'],
  UINFM: ['#C045D1', '#826CA1', '#411247'],
  UIBDR: ['#4C5B63', '#6B7F89', '#252D31'],
  UIAFF: ['#BFBE8F', '#7F5A29', '#442E12'],
  OUTLW: ['#000000', '#000000', '#000000'],
  OUTLL: ['#8D642E', '#40402E', '#17160E'],
  RES01: ['#768C97', '#4C5B63', '#181E21'],
  RES02: ['#768C97', '#4C5B63', '#181E21'],
  RES03: ['#768C97', '#4C5B63', '#181E21'],
  BKAJ1: ['#0E1315', '#000000', '#000000'],
  BKAJ2: ['#1C2327', '#101518', '#020304'],
  MARBL: ['#0080FF', '#0077F3', '#002655'],
  MARCY: ['#008F84', '#00857A', '#002B27'],
  MARMG: ['#C64DA6', '#B8479A', '#3F1333'],
  MARWH: ['#717F77', '#69766E', '#202522'],
} as const;

/**
 * Taken from the keys, so a misspelt token does not compile. The const assertion also fixes each
 * row's length, and a row without its third shade fails where NIGHT reads it.
 */
export type S101ColourToken = keyof typeof COLOURS;
type S101ColourTable = Readonly<Record<S101ColourToken, string>>;

/**
 * Object.keys is typed as plain strings, hence the cast. It has to stand before the tables, which
 * read it while the module loads.
 */
const TOKENS = Object.keys(COLOURS) as S101ColourToken[];

/**
 * Object.fromEntries loses the exact keys, so the cast restores them. It holds because the loop
 * visits every token and colourOf must return a string for each.
 */
const tableOf = (colourOf: (token: S101ColourToken) => string): S101ColourTable =>
  Object.fromEntries(TOKENS.map((token) => [token, colourOf(token)])) as S101ColourTable;

/** E-paper keeps its own colours; a token that only S-101 has takes what `otherwise` gives. */
const einkTable = (
  table: 'EINK_COLOR' | 'EINK_MONO' | 'EINK_NIGHT',
  otherwise: (token: S101ColourToken) => string,
) => {
  // Widened to any string key so that a token missing from the S-52 table can be looked up: it
  // gives undefined and falls through to otherwise. A token that only the S-52 table has is left
  // out, since tableOf walks the S-101 tokens.
  const own: Readonly<Record<string, string>> = S52_COLOUR_TABLES[table];
  return tableOf((token) => own[token] ?? otherwise(token));
};

/** The grey nearest to each of the four colours that only S-101 has. */
const nearestGrey = () => EINK_GREYS.DARK;

/**
 * The index is the place in a row: DEPVS gives #61B7FF by day, #1E4165 at dusk and #071727 at
 * night, so swapping two shades in a row swaps them on the chart. Colour e-paper falls back to the
 * day shade, the other two to one dark grey whatever the token. A new name in ColourTableName does
 * not compile until it has an entry here.
 */
export const S101_COLOUR_TABLES: Readonly<Record<ColourTableName, S101ColourTable>> = {
  DAY: tableOf((token) => COLOURS[token][0]),
  DUSK: tableOf((token) => COLOURS[token][1]),
  NIGHT: tableOf((token) => COLOURS[token][2]),
  EINK_COLOR: einkTable('EINK_COLOR', (token) => COLOURS[token][0]),
  EINK_MONO: einkTable('EINK_MONO', nearestGrey),
  EINK_NIGHT: einkTable('EINK_NIGHT', nearestGrey),
};
