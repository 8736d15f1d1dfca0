import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { daymarkImageExpression } from '../artwork/daymark-portrayal.ts';
import {
  LOOKUP_SYMBOL_CLASSES,
  lookupTableExpression,
} from '../expressions/s52-aton-expressions.ts';
import { attributeNumber, listMatchExpression } from '../language/attributes.ts';
import { lightSymbolExpression } from '../layers/light-symbols.ts';

type Image = string | ExpressionSpecification;

/** The picture of a point feature: a symbol's name, or how its attributes choose one. */
export function symbolImageFor(objectClass: string): Image {
  if (LOOKUP_SYMBOL_CLASSES.has(objectClass)) return lookupTableExpression(objectClass);
  return SYMBOL_RULES[objectClass]?.() ?? DEFAULT_SYMBOLS[objectClass] ?? '';
}

const SYMBOL_RULES: Readonly<Record<string, () => Image>> = {
  LIGHTS: lightSymbolExpression,
  DAYMAR: daymarkImageExpression,
  WRECKS: () => [
    'case',
    DANGEROUS_WRECK_WITHOUT_NUMBER,
    'WRECKS05',
    byCode('WATLEV', { 1: 'WRECKS01', 2: 'WRECKS01' }, 'WRECKS04'),
  ],
  OBSTRN: () => byCode('WATLEV', { 1: 'OBSTRN01', 2: 'OBSTRN01' }, 'OBSTRN03'),
  UWTROC: () => byCode('WATLEV', { 4: 'UWTROC01', 5: 'UWTROC03' }, 'UWTROC04'),
  SILTNK: () => [
    'case',
    ['==', attributeNumber('CONVIS', 0), 1],
    byCode('CATSIL', { 1: 'SILBUI11', 2: 'TNKCON12', 3: 'TOWERS03', 4: 'TOWERS12' }, 'TNKCON12'),
    byCode('CATSIL', { 1: 'SILBUI01', 2: 'TNKCON02', 3: 'TOWERS01', 4: 'TOWERS02' }, 'TNKCON02'),
  ],
  LNDMRK: () =>
    listMatchExpression(
      'CATLMK',
      [
        ['18', 'LNDMRK18'],
        ['19', 'LNDMRK19'],
        ['1', 'CAIRNS11'],
        ['17', 'BCNTOW01'],
        ['20', 'BCNTOW01'],
      ],
      'BCNTOW01',
    ),
  // A deviation dolphin, a bollard, a post, a buoy; a dolphin for all else.
  MORFAC: () =>
    byCode('CATMOR', { 2: 'MORFAC04', 3: 'PILPNT02', 5: 'PILPNT02', 7: 'BOYMOR11' }, 'MORFAC03'),
  TOPMAR: () => [
    'case',
    ['==', ['get', '_topmark_on'], 'rigid'],
    byCode('TOPSHP', RIGID_TOPMARKS, 'TMARDEF1'),
    byCode('TOPSHP', FLOATING_TOPMARKS, 'TMARDEF2'),
  ],
};

/**
 * Else the number beside the wreck says how dangerous it is; one that dries has none. Only one that the
 * chart calls harmless is taken for it.
 */
const DANGEROUS_WRECK_WITHOUT_NUMBER: ExpressionSpecification = [
  'all',
  ['!=', attributeNumber('CATWRK', 0), 1],
  ['match', attributeNumber('WATLEV', 0), [1, 2], false, true],
  ['<=', attributeNumber('VALSOU', 0), 0],
];

const DEFAULT_SYMBOLS: Readonly<Record<string, string>> = {
  RDOSTA: 'RTPBCN02',
  RADRFL: 'RADRFL03',
  RETRFL: 'RETRFL02',
  PILPNT: 'PILPNT02',
  WATTUR: 'WATTUR01',
  OFSPLF: 'OFSPLF01',
  CRANES: 'CRANES01',
  PILBOP: 'PILBOP02',
  SISTAT: 'SISTAT02',
  sistat: 'SISTAT02',
  CGUSTA: 'BCNTOW01',
  ACHBRT: 'ACHARE02',
};

/** Topmarks of buoys and light vessels by TOPSHP. */
const FLOATING_TOPMARKS: Readonly<Record<number, string>> = {
  1: 'TOPMAR02',
  2: 'TOPMAR04',
  3: 'TOPMAR10',
  4: 'TOPMAR12',
  5: 'TOPMAR13',
  6: 'TOPMAR14',
  7: 'TOPMAR65',
  8: 'TOPMAR17',
  9: 'TOPMAR16',
  10: 'TOPMAR08',
  11: 'TOPMAR07',
  12: 'TOPMAR14',
  13: 'TOPMAR05',
  14: 'TOPMAR06',
  18: 'TOPMAR10',
  19: 'TOPMAR13',
  20: 'TOPMAR14',
  21: 'TOPMAR13',
  22: 'TOPMAR14',
  23: 'TOPMAR14',
  24: 'TOPMAR02',
  25: 'TOPMAR04',
  26: 'TOPMAR10',
  27: 'TOPMAR17',
  28: 'TOPMAR18',
  29: 'TOPMAR02',
  30: 'TOPMAR17',
  31: 'TOPMAR14',
  32: 'TOPMAR10',
};

/** Topmarks of beacons and other fixed structures by TOPSHP. */
const RIGID_TOPMARKS: Readonly<Record<number, string>> = {
  1: 'TOPMAR22',
  2: 'TOPMAR24',
  3: 'TOPMAR30',
  4: 'TOPMAR32',
  5: 'TOPMAR33',
  6: 'TOPMAR34',
  7: 'TOPMAR85',
  8: 'TOPMAR86',
  9: 'TOPMAR36',
  10: 'TOPMAR28',
  11: 'TOPMAR27',
  12: 'TOPMAR34',
  13: 'TOPMAR25',
  14: 'TOPMAR26',
  15: 'TOPMAR88',
  16: 'TOPMAR87',
  18: 'TOPMAR30',
  19: 'TOPMAR33',
  20: 'TOPMAR34',
  21: 'TOPMAR33',
  22: 'TOPMAR34',
  23: 'TOPMAR34',
  24: 'TOPMAR22',
  25: 'TOPMAR24',
  26: 'TOPMAR30',
  27: 'TOPMAR86',
  28: 'TOPMAR89',
  29: 'TOPMAR22',
  30: 'TOPMAR86',
  31: 'TOPMAR34',
  32: 'TOPMAR30',
};

function byCode(
  acronym: string,
  images: Readonly<Record<number, string>>,
  fallback: string,
): ExpressionSpecification {
  const [first, ...others] = Object.entries(images).map(
    ([code, image]) => [Number(code), image] as const,
  );
  return ['match', attributeNumber(acronym, 0), ...first!, ...others.flat(), fallback];
}
