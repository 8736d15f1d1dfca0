import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { ColourToken } from '../catalogue/colour-tables.ts';
import {
  attributeNumber,
  type CodeRow,
  firstListedMatchExpression,
} from '../language/attributes.ts';
import type { Output } from '../language/branches.ts';
import { POINT_SYMBOL_SVGS } from './point-symbols.ts';
import { RHOMBUS_BOARD, SQUARE_BOARD } from './points-aids-daymarks.ts';

export type DaymarkShape = 'square' | 'triangle-up' | 'triangle-down' | 'rhombus';
export type DaymarkHue = 'red' | 'green' | 'yellow' | 'orange' | 'blue' | 'white' | 'black';

export const DAYMARK_SHAPES = ['square', 'triangle-up', 'triangle-down', 'rhombus'] as const;
export const DAYMARK_HUES = ['red', 'green', 'yellow', 'orange', 'blue', 'white', 'black'] as const;

/** TOPSHP codes whose board is not a square. */
export const DAYMARK_TOPSHP_SHAPES: readonly (readonly [code: number, shape: DaymarkShape])[] = [
  [1, 'triangle-up'],
  [24, 'triangle-up'],
  [29, 'triangle-up'],
  [2, 'triangle-down'],
  [25, 'triangle-down'],
  [12, 'rhombus'],
  [11, 'rhombus'],
  [31, 'rhombus'],
];

type HueRow = readonly [code: string, hue: DaymarkHue];

/** COLOUR codes that win over white and black wherever they stand in the list. */
export const DAYMARK_CHROMATIC_HUES: readonly HueRow[] = [
  ['3', 'red'],
  ['4', 'green'],
  ['6', 'yellow'],
  ['9', 'yellow'],
  ['11', 'orange'],
  ['5', 'blue'],
];

export const DAYMARK_NEUTRAL_HUES: readonly HueRow[] = [
  ['1', 'white'],
  ['2', 'black'],
];

interface Board {
  symbol: 'DAYSQR01' | 'DAYTRI01' | 'DAYTRI05';
  /** The token that only the board has in its drawing. */
  token: ColourToken;
  hue: DaymarkHue;
}

/** The drawing that each shape is made from. */
export const DAYMARK_BOARDS: Readonly<Record<DaymarkShape, Board>> = {
  square: { symbol: 'DAYSQR01', token: 'LITGN', hue: 'green' },
  rhombus: { symbol: 'DAYSQR01', token: 'LITGN', hue: 'green' },
  'triangle-up': { symbol: 'DAYTRI01', token: 'LITRD', hue: 'red' },
  'triangle-down': { symbol: 'DAYTRI05', token: 'LITRD', hue: 'red' },
};

export const DAYMARK_HUE_TOKENS: Readonly<Record<DaymarkHue, ColourToken>> = {
  red: 'LITRD',
  green: 'LITGN',
  yellow: 'LITYW',
  orange: 'CHCOR',
  blue: 'LITBL',
  white: 'CHWHT',
  black: 'CHBLK',
};

/** The image of a daymark: the board's own drawing where that has the right shape and colour. */
export function daymarkImageId(shape: DaymarkShape, hue: DaymarkHue): string {
  const board = DAYMARK_BOARDS[shape];
  if (shape !== 'rhombus' && hue === board.hue) return board.symbol;
  return `DAYMAR-${shape}-${hue}`.toUpperCase();
}

/** The drawing of a daymark, made from its shape's board. */
export function recolourDaymark(shape: DaymarkShape, hue: DaymarkHue): string {
  const { symbol, token } = DAYMARK_BOARDS[shape];
  let svg = POINT_SYMBOL_SVGS[symbol];
  if (!svg) throw new Error(`daymark-portrayal: ${symbol} missing`);
  if (shape === 'rhombus') {
    const reshaped = svg.replace(SQUARE_BOARD, RHOMBUS_BOARD);
    if (reshaped === svg) {
      throw new Error('daymark-portrayal: DAYSQR01 board path changed — update SQUARE_BOARD');
    }
    svg = reshaped;
  }
  const recoloured = svg.replaceAll(`"${token}"`, `"${DAYMARK_HUE_TOKENS[hue]}"`);
  return hue === 'white' ? withRims(recoloured) : recoloured;
}

const WHITE_STROKE = /<(?:path|circle)\b[^>]*\bstroke="CHWHT" stroke-width="([\d.]+)"[^>]*\/>/g;
const RIM_WIDTH = 2.2;

/** White lines get a dark rim, without which they vanish on pale water. */
function withRims(svg: string): string {
  return svg.replace(WHITE_STROKE, (element: string, width: string) => {
    const rim = element.replace(
      `stroke="CHWHT" stroke-width="${width}"`,
      `stroke="OUTLW" stroke-width="${(Number(width) * RIM_WIDTH).toFixed(3)}"`,
    );
    return rim + element;
  });
}

/** The drawings of all daymarks that no board symbol shows as it is. */
export const DAYMARK_SVGS: Readonly<Record<string, string>> = Object.fromEntries(
  DAYMARK_SHAPES.flatMap((shape) =>
    DAYMARK_HUES.flatMap((hue) => {
      const id = daymarkImageId(shape, hue);
      return Object.hasOwn(POINT_SYMBOL_SVGS, id) ? [] : [[id, recolourDaymark(shape, hue)]];
    }),
  ),
);

/** Chooses by the shape of a daymark's board. */
export function daymarkShapeMatch(
  outputOf: (shape: DaymarkShape) => Output,
): ExpressionSpecification {
  const arms = DAYMARK_TOPSHP_SHAPES.flatMap(([code, shape]) => [code, outputOf(shape)]);
  return [
    'match',
    attributeNumber('TOPSHP', 0),
    ...arms,
    outputOf('square'),
  ] as ExpressionSpecification;
}

/** The image of a daymark by the shape and colour of its board. */
export function daymarkImageExpression(): ExpressionSpecification {
  const rows = (hues: readonly HueRow[]) =>
    hues.map(
      ([code, hue]): CodeRow => [code, daymarkShapeMatch((shape) => daymarkImageId(shape, hue))],
    );
  const ownColour = daymarkShapeMatch((shape) => daymarkImageId(shape, DAYMARK_BOARDS[shape].hue));
  return firstListedMatchExpression(
    'COLOUR',
    rows(DAYMARK_CHROMATIC_HUES),
    firstListedMatchExpression('COLOUR', rows(DAYMARK_NEUTRAL_HUES), ownColour),
  );
}

/** The plain board symbol of a daymark, whatever its colour. */
export function daymarkBoardExpression(): ExpressionSpecification {
  return daymarkShapeMatch((shape) => DAYMARK_BOARDS[shape].symbol);
}
