import type { Position } from 'geojson';
import {
  type NavigationalPurpose,
  PURPOSE_MINZOOM,
} from '../../src/portrayal/style/navigational-purposes.ts';
import { type Box, boxOf, overlap } from '../boxes.ts';
import type { ChartFeature } from '../feature-files.ts';
import { purposeOf } from '../purposes.ts';
import { DEPTHS_APART, hasDepth } from './danger-depths.ts';
import { isAid, SAME_NAME } from './held-aids.ts';
import { PIECES_APART } from './names.ts';

/** Coarse charts look at what finer ones cover, and a bridge between two charts has one note. */
const SHARED_CLASSES = new Set(['M_COVR', 'BRIDGE', 'CBLOHD']);

/** Every chart has its own, whatever the others show. */
const GROUND_CLASSES = new Set(['DEPARE', 'UNSARE']);

/** What a chart covers, and what it is compiled for. */
export interface ChartPlace {
  box: Box;
  purpose: NavigationalPurpose;
}

/** The ground on which charts of a purpose may have a say in how this one is drawn. */
export function surroundingsOf(chart: ChartPlace, other: NavigationalPurpose): Box {
  const [west, south, east, north] = chart.box;
  // Nothing looks farther than from piece to piece of a name, but for depths that are thinned together.
  const thinned = (360 * DEPTHS_APART) / 2 ** PURPOSE_MINZOOM[other];
  const reach = other === chart.purpose ? Math.max(PIECES_APART, thinned) : PIECES_APART;
  return [west - reach, south - reach, east + reach, north + reach];
}

/** What the charts beside a chart and under it look at; finer ones look at nearly all that it shows. */
export const isShared = (feature: ChartFeature): boolean =>
  SHARED_CLASSES.has(feature.class) || isAid(feature) || hasDepth(feature);

/** Whether a chart may be drawn otherwise for a feature of another one. */
export function bearsOn(chart: ChartPlace, feature: ChartFeature): boolean {
  const purpose = purposeOf(feature);
  if (!purpose || GROUND_CLASSES.has(feature.class)) return false;
  if (purpose > chart.purpose && hasDepth(feature)) return false;
  return (
    (purpose < chart.purpose || isShared(feature)) &&
    overlap(boxOf(feature.geometry.coordinates), surroundingsOf(chart, purpose))
  );
}

/**
 * Aids of other charts matter where this one has an aid, which may be the same, or a bridge, whose note needs
 * room. So a buoy that was moved has few charts drawn anew.
 */
export function heedsAids(chart: readonly ChartFeature[]): (feature: ChartFeature) => boolean {
  const heeded = new Set<string>();
  for (const feature of chart) {
    if (!isAid(feature) && feature.class !== 'BRIDGE') continue;
    const [west, south, east, north] = boxOf(feature.geometry.coordinates).map(squareOf);
    for (let x = west! - 1; x <= east! + 1; x++) {
      for (let y = south! - 1; y <= north! + 1; y++) heeded.add(`${x} ${y}`);
    }
  }
  return (feature) =>
    !isAid(feature) ||
    heeded.has((feature.geometry.coordinates as Position).map(squareOf).join(' '));
}

const squareOf = (degrees: number): number => Math.floor(degrees / SAME_NAME);
