import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { LayerFilter } from '../language/feature-layer.ts';
import {
  finerPurposes,
  NAVIGATIONAL_PURPOSES,
  type NavigationalPurpose,
  PURPOSE_ALIASES,
  purposeMinZoom,
} from './navigational-purposes.ts';

export function andFilter(a: LayerFilter | undefined, b: ExpressionSpecification): LayerFilter {
  if (a === undefined) return b;
  if (Array.isArray(a) && a[0] === 'all') return [...a, b];
  return ['all', a, b];
}

/** All of the parts; one part stands for itself. */
export function allOf(parts: readonly ExpressionSpecification[]): ExpressionSpecification {
  const [only, second] = parts;
  return only && !second ? only : ['all', ...parts];
}

/** Features of cells of the purposes. The third character of a cell's name is its purpose. */
export function cellPurposeFilter(
  purposes: NavigationalPurpose | readonly NavigationalPurpose[],
): ExpressionSpecification {
  return typeof purposes === 'string'
    ? ONE_PURPOSE[purposes]
    : purposeFilter(CELL_PURPOSE, purposes);
}

const CELL_PURPOSE: ExpressionSpecification = [
  'slice',
  ['coalesce', ['get', '_cell_id'], ''],
  2,
  3,
];

export function purposeFilter(
  purpose: ExpressionSpecification,
  purposes: NavigationalPurpose | readonly NavigationalPurpose[],
): ExpressionSpecification {
  const asked = typeof purposes === 'string' ? [purposes] : purposes;
  const digits = [...new Set(asked.flatMap((one) => [one, ...(PURPOSE_ALIASES[one] ?? [])]))];
  const [only, second] = digits;
  return only && !second ? ['==', purpose, only] : ['in', purpose, ['literal', digits]];
}

/** No finer cell covers the feature. */
export const UNDOMINATED_FILTER: ExpressionSpecification = ['all', ...isUndominated()];

function isUndominated(): ExpressionSpecification[] {
  return [
    ['!', ['has', '_dominated_by_min']],
    ['!=', ['get', '_dominated'], true],
  ];
}

/** Cells of this purpose are the coarsest of the finer ones that cover the feature. */
export function dominatedByFilter(purpose: NavigationalPurpose): ExpressionSpecification {
  const covered: ExpressionSpecification = ['==', ['get', '_dominated_by_min'], Number(purpose)];
  return purpose === '6' ? ['any', covered, ['==', ['get', '_dominated'], true]] : covered;
}

/**
 * What a layer of one purpose draws: what no finer cell covers (up to `capZoom`), and the rest until
 * the finer cells appear.
 */
export function dominanceFilter(
  purpose: NavigationalPurpose,
  minZoom: number,
  capZoom?: number,
): ExpressionSpecification {
  const isCapped = capZoom !== undefined && capZoom > minZoom;
  const undominated: ExpressionSpecification = isCapped
    ? ['all', ...isUndominated(), ['<', ['zoom'], capZoom]]
    : UNDOMINATED_FILTER;
  return ['any', undominated, ...untilTakenOver(finerPurposes(purpose), minZoom)];
}

export function anyPurposeDominanceFilter(minZoom: number): ExpressionSpecification {
  return ['any', UNDOMINATED_FILTER, ...untilTakenOver(NAVIGATIONAL_PURPOSES, minZoom)];
}

function untilTakenOver(
  purposes: readonly NavigationalPurpose[],
  minZoom: number,
): ExpressionSpecification[] {
  return purposes
    .filter((purpose) => purposeMinZoom(purpose) > minZoom)
    .map((purpose) => [
      'all',
      dominatedByFilter(purpose),
      ['<', ['zoom'], purposeMinZoom(purpose)],
    ]);
}

/** Every layer of the chart holds one of these. */
const ONE_PURPOSE = Object.fromEntries(
  NAVIGATIONAL_PURPOSES.map((purpose) => [purpose, purposeFilter(CELL_PURPOSE, purpose)]),
) as Readonly<Record<NavigationalPurpose, ExpressionSpecification>>;
