import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { FeatureAttributes } from '../aids/feature-readers.ts';
import { NAVIGATIONAL_PURPOSES, purposeMinZoom } from '../style/navigational-purposes.ts';
import { numberOf } from './text-pieces.ts';

/**
 * Tiles may say until which zoom a chart tells of an aid by its name, its sectors and its lamp: from there
 * on a finer chart does, which holds it, too. Its mark stays.
 */
const TOLD_UNTIL = '_told_until';

export const SAYS_HOW_LONG_TOLD: ExpressionSpecification = ['has', TOLD_UNTIL];
export const IS_STILL_TOLD: ExpressionSpecification = ['<', ['zoom'], numberOf(TOLD_UNTIL, 99)];

export function isStillTold(properties: FeatureAttributes, zoom: number): boolean {
  return !(Number(properties[TOLD_UNTIL]) <= zoom);
}

/** Whether finer charts that cover a feature have taken its place on the screen. */
export function hasGivenWay(properties: FeatureAttributes, zoom: number): boolean {
  if (properties[TOLD_UNTIL] !== undefined) return !isStillTold(properties, zoom);
  const finer = properties._dominated === true ? '6' : String(properties._dominated_by_min);
  const purpose = NAVIGATIONAL_PURPOSES.find((known) => known === finer);
  return purpose !== undefined && zoom >= purposeMinZoom(purpose);
}
