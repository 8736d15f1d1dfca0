import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { attributeNumber } from '../language/attributes.ts';
import { textOf } from './text-pieces.ts';

/*
 * Names of areas are ranked, 1 first. Charts have no ranks: category, words and length of the name
 * stand in for them.
 */

/** At a zoom, the text size of rank 1, 2 and so on; 0 hides the name. */
export type RankedSizes = readonly [zoom: number, sizes: readonly number[]];

/** How the names of a class rank, and the text size that follows from it. */
export interface RankedNames {
  rank: ExpressionSpecification;
  size: ExpressionSpecification;
}

/** Set by `byName`: ranks stand in a style many times, and a variable is short. */
const NAME: ExpressionSpecification = ['var', 'name'];

/** Zooms within which a name appears or goes. */
const POP_ZOOMS = 0.2;

const UNDERSEA_WORDS = [
  'Canyon',
  'Seamount',
  'Ridge',
  'Basin',
  'Swell',
  'Knoll',
  'Shoal',
  'Ledge',
  'Bank',
  'Valley',
  'Spur',
  'Escarpment',
];

/** The CATSEA codes that are small or lie on the sea floor. */
const MINOR_SEA_CATEGORIES = Array.from({ length: 52 }, (_, index) => index + 1).filter(
  (code) => ![1, 5, 12, 38, 46].includes(code),
);
/** Bays and narrows. */
const BAY_CATEGORIES = [5, 12];

/** 1 oceans, 2 seas and gulfs, 3 bays and straits, 4 anchorages, 5 everything else. */
export function seaAreaRankExpression(): ExpressionSpecification {
  const category: ExpressionSpecification = ['var', 'category'];
  const rank: ExpressionSpecification = [
    'case',
    nameHas('Anchorage Area'),
    4,
    ['any', ['match', category, MINOR_SEA_CATEGORIES, true, false], underseaFeatureNameTest()],
    5,
    ['match', category, BAY_CATEGORIES, true, false],
    3,
    nameHas('Atlantic Ocean', 'Pacific Ocean', 'Arctic Ocean'),
    1,
    nameHas('Gulf of'),
    2,
    nameHas(' Bay', ' Sound', ' Strait'),
    3,
    nameHas(' Sea'),
    2,
    5,
  ];
  return byName(['let', 'category', attributeNumber('CATSEA', 0), rank]);
}

export const SEA_AREA_NAMES = rankedNames(seaAreaRankExpression(), [
  [3, [14, 8, 0, 0, 0]],
  [5, [16, 13, 9, 0, 0]],
  [7, [14, 14, 12, 0, 0]],
  [9, [11, 13, 14, 0, 9]],
  [11, [0, 11, 14, 0, 11]],
  [13, [0, 0, 13, 10, 11]],
  [16, [0, 0, 12, 11, 10]],
]);

export const LAND_REGION_NAMES = rankedNames(
  byName(['case', underseaFeatureNameTest(), 2, ['all', nameIsWithin(12), noComma()], 1, 2]),
  [
    [5, [0, 0]],
    [7, [11, 0]],
    [9, [12, 0]],
    [11, [12, 10]],
    [13, [11.5, 11.5]],
    [16, [10.5, 11.5]],
  ],
);

export const LAKE_NAMES = rankedNames(
  ['match', attributeNumber('CATLAK', 0), 1, 1, [2, 3], 2, oneOrTwo(nameIsWithin(12))],
  [
    [7, [9, 0]],
    [9, [11, 0]],
    [11, [11, 9]],
    [13, [10, 11]],
    [16, [9, 10]],
  ],
);

export const RIVER_NAMES = rankedNames(oneOrTwo(['all', nameIsWithin(15), noComma()]), [
  [7, [9, 0]],
  [9, [11, 0]],
  [11, [11, 9]],
  [13, [10, 10]],
  [16, [9, 10]],
]);

export const LAND_AREA_NAMES = rankedNames(oneOrTwo(nameIsWithin(12)), [
  [5, [8, 0]],
  [7, [10, 0]],
  [9, [11, 0]],
  [11, [11.5, 10]],
  [13, [11.5, 11.5]],
  [16, [10.5, 11.5]],
]);

/** Cities, towns, villages. */
export const BUILT_UP_NAMES = rankedNames(
  [
    'match',
    attributeNumber('CATBUA', 0),
    1,
    1,
    5,
    2,
    byName(['case', nameIsWithin(8), 1, nameIsWithin(14), 2, 3]),
  ],
  [
    [3, [11, 0, 0]],
    [5, [13, 0, 0]],
    [7, [13, 9, 0]],
    [9, [12, 12, 0]],
    [11, [11, 12, 10]],
    [13, [10, 11, 12]],
    [16, [10, 10, 11]],
  ],
);

export const AIRPORT_NAMES = rankedNames(oneOrTwo(nameIsWithin(25)), [
  [7, [9, 0]],
  [9, [11, 0]],
  [11, [11, 9]],
  [13, [10, 10]],
  [16, [9, 9]],
]);

function rankedNames(rank: ExpressionSpecification, sizes: readonly RankedSizes[]): RankedNames {
  return { rank, size: rankedSizeRamp(rank, sizes) };
}

function byName(rank: ExpressionSpecification): ExpressionSpecification {
  return ['let', 'name', textOf('OBJNAM'), rank];
}

/** Features of the sea floor are charted as sea areas and land regions too. */
function underseaFeatureNameTest(): ExpressionSpecification {
  return nameHas(...UNDERSEA_WORDS);
}

function nameHas(...texts: readonly string[]): ExpressionSpecification {
  return ['any', ...texts.map((text): ExpressionSpecification => ['in', text, NAME])];
}

function nameIsWithin(characters: number): ExpressionSpecification {
  return ['<=', ['length', NAME], characters];
}

function noComma(): ExpressionSpecification {
  return ['!', ['in', ',', NAME]];
}

function oneOrTwo(isFirst: ExpressionSpecification): ExpressionSpecification {
  return byName(['case', isFirst, 1, 2]);
}

/**
 * A text size by zoom and rank. Names pop in and out within a fifth of a zoom: growing from nothing
 * they would be specks first.
 */
export function rankedSizeRamp(
  rank: ExpressionSpecification,
  stops: readonly RankedSizes[],
): ExpressionSpecification {
  const withPops = stops.flatMap((stop, index): RankedSizes[] => {
    const pop = popStop(stops[index - 1], stop);
    return pop ? [pop, stop] : [stop];
  });
  const outputs = withPops.flatMap(([zoom, sizes]) => [zoom, sizeOfRank(rank, sizes)]);
  return ['interpolate', ['linear'], ['zoom'], ...outputs] as ExpressionSpecification;
}

function popStop(from: RankedSizes | undefined, to: RankedSizes): RankedSizes | null {
  if (!from) return null;
  const [fromZoom, fromSizes] = from;
  const [toZoom, toSizes] = to;
  const zoom = roundToTenth(toZoom - POP_ZOOMS);
  const pairs = fromSizes.map((size, index) => [size, toSizes[index] ?? 0] as const);
  const pops = ([before, after]: readonly [number, number]) => (before === 0) !== (after === 0);
  if (zoom <= fromZoom || !pairs.some(pops)) return null;
  const passed = (zoom - fromZoom) / (toZoom - fromZoom);
  return [
    zoom,
    pairs.map((pair) => {
      const [before, after] = pair;
      return pops(pair) ? before : roundToTenth(before + (after - before) * passed);
    }),
  ];
}

function sizeOfRank(
  rank: ExpressionSpecification,
  sizes: readonly number[],
): number | ExpressionSpecification {
  const last = sizes.at(-1) ?? 0;
  const others = sizes
    .slice(0, -1)
    .flatMap((size, index) => (size === last ? [] : [index + 1, size]));
  return others.length > 0 ? (['match', rank, ...others, last] as ExpressionSpecification) : last;
}

/** Halves go up, despite what binary fractions make of them. */
function roundToTenth(value: number): number {
  return Math.round(value * 10 + 1e-9) / 10;
}
