import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { circle, drawSymbol, fill, line, magenta, moved, path, stroke } from './drawing.ts';
import { POINT_SYMBOL_SVGS } from './point-symbols.ts';
import { S101_COLOUR_TABLES } from './s101-colour-tables.ts';
import { atMapSize, TOKEN_ATTRIBUTE } from './symbol-theming.ts';

export { S101_COLOUR_TABLES };

export const S101_IMAGE_PREFIX = 's101:';

/** Symbols that look alike in S-52 and S-101 and bear the same name in both. */
const SHARED = `
  BCNCAR01 BCNCAR02 BCNCAR03 BCNCAR04 BCNDEF13 BCNGEN01 BCNGEN03 BCNISD21 BCNLAT15 BCNLAT16
  BCNLAT21 BCNLAT22 BCNLTC01 BCNSAW13 BCNSAW21 BCNSPP13 BCNSPP21 BCNSTK02 BCNTOW01 BOYBAR01
  BOYCAN01 BOYCAR01 BOYCAR02 BOYCAR03 BOYCAR04 BOYCON01 BOYDEF03 BOYGEN03 BOYINB01 BOYISD12
  BOYLAT13 BOYLAT14 BOYLAT23 BOYLAT24 BOYMOR01 BOYMOR03 BOYMOR11 BOYPIL01 BOYSAW12 BOYSPH01
  BOYSPP11 BOYSPP15 BOYSPP25 BOYSPR01 BOYSUP01 BOYSUP02 BOYSUP03 CAIRNS01 CAIRNS11 FOGSIG01
  LIGHTS11 LIGHTS12 LIGHTS13 LIGHTS81 LIGHTS82 LITDEF11 LITFLT02 LITVES02 NOTBRD11 QUESMRK1
  RETRFL02 RTPBCN02
  TOPMAR02 TOPMAR04 TOPMAR05 TOPMAR06 TOPMAR07 TOPMAR08 TOPMAR10 TOPMAR12 TOPMAR13 TOPMAR14
  TOPMAR16 TOPMAR17 TOPMAR18 TOPMAR22 TOPMAR24 TOPMAR25 TOPMAR26 TOPMAR27 TOPMAR28 TOPMAR30
  TOPMAR32 TOPMAR33 TOPMAR34 TOPMAR36 TOPMAR65 TOPMAR85 TOPMAR86 TOPMAR87 TOPMAR88 TOPMAR89
  ACHARE02 ACHARE51 ACHBRT07 ACHRES51 ACHRES61 ACHRES71 AIRARE02 BLKADJ01 BRIDGE01 BRTHNO01
  BUAARE02 BUIREL01 BUIREL04 BUIREL05 BUIREL13 BUIREL14 BUIREL15 BUISGL01 BUISGL11 CBLARE51
  CGUSTA02 CHCRDEL1 CHCRID01 CRANES01 MORFAC03 MORFAC04 OBSTRN01 OBSTRN03 OFSPLF01 PILBOP02
  PILPNT02 SILBUI01 SILBUI11 TNKCON02 TNKCON12 TOWERS01 TOWERS02 TOWERS03 TOWERS12 UWTROC03
  UWTROC04 WRECKS01 WRECKS04 WRECKS05
`
  .trim()
  .split(/\s+/);

/** What stands in for colours that S-101 does not name, or names for another ground. */
const S101_TOKENS: Readonly<Record<string, string>> = {
  // The black of S-101 stays dark at night, for a chart whose sea is black: ours takes its lighter one.
  CHBLK: 'SNDG2',
  APTS1: 'TRFCD',
  ISHDG: 'DNGHL',
  LITBL: 'UINFB',
  LITOR: 'CHCOR',
  LITWT: 'CHWHT',
  PIPLN: 'ARPAT',
};

const fromS52 = (svg: string) =>
  atMapSize(svg).replace(TOKEN_ATTRIBUTE, (attribute: string, name: string, token: string) =>
    token in S101_TOKENS ? `${name}="${S101_TOKENS[token]}"` : attribute,
  );

/** S-101 draws the boards of daymarks open and in one colour, whatever colour they are painted. */
const openBoard = (outline: string) =>
  fromS52(
    drawSymbol(
      moved(
        magenta([
          ...stroke(path(outline), 'CHMGD'),
          ...stroke(line(0, -2.9, 0, 0), 'CHMGD'),
          ...fill(circle(0, -2.9, 0.5), 'CHMGD'),
        ]),
        0,
        3.2,
      ),
      { pivot: 'origin' },
    ),
  );

/** The S-101 symbols by name; the coloured attributes hold tokens of the S-101 tables. */
export const S101_SYMBOL_SVGS: Readonly<Record<string, string>> = {
  ...Object.fromEntries(
    SHARED.flatMap((name) => {
      const svg = POINT_SYMBOL_SVGS[name];
      return svg ? [[name, fromS52(svg)]] : [];
    }),
  ),
  DAYSQR01: openBoard('M-1.7 -6.3H1.7V-2.9H-1.7Z'),
  DAYTRI01: openBoard('M0 -6.5L2.1 -2.9H-2.1Z'),
  DAYTRI05: openBoard('M0 -2.9L2.1 -6.5H-2.1Z'),
};

/** The drawing in the S-101 colours of a table, or null when S-101 has no symbol of that name. */
export function themeS101Svg(name: string, table: ColourTableName = 'DAY'): string | null {
  const svg = S101_SYMBOL_SVGS[name];
  if (!svg) return null;
  const colours: Readonly<Record<string, string>> = S101_COLOUR_TABLES[table];
  return svg.replace(TOKEN_ATTRIBUTE, (attribute: string, property: string, token: string) => {
    const colour = colours[token];
    if (colour) return `${property}="${colour}"`;
    warnMissingS101Token(token, table);
    return attribute;
  });
}

/** At most one for each token that a drawing can name, in each table. */
const warned = new Set<string>();

export function warnMissingS101Token(token: string, table: ColourTableName): void {
  const key = `${table}:${token}`;
  if (warned.has(key)) return;
  warned.add(key);
  console.warn(
    `[zavo/s101] colour token "${token}" is not defined in the official S-101 ${table} profile. The symbol using it will draw with a substituted colour, which on a chart changes what the symbol MEANS. Check it against the S-101 ${table} style sheet of the catalogue revision in use.`,
  );
}
