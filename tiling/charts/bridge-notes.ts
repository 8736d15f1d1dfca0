import type { Position } from 'geojson';
import type { ChartFeature } from '../feature-files.ts';
import { squareAround } from './coverage.ts';
import { groupNear } from './near-groups.ts';
import { partGeometry } from './part-geometry.ts';
import { middleOf } from './place-of-name.ts';

const CLEARANCES = [
  ['HORCLR', 'horclr_m'],
  ['VERCLR', 'verclr_m'],
  ['VERCCL', 'verccl_m'],
  ['VERCOP', 'vercop_m'],
] as const;

/** Pixels at zoom 15. */
const NOTE_SIZES = { size_m: 9, size_ft: 9 };
/** Two decks of one bridge lie nearer to each other; degrees. */
const DECKS_APART = 0.002;
/** A cable this near to the middle of a bridge belongs to the same passage; degrees. */
const CABLE_APART = 0.001;

const AIDS = /^(BOY|BCN|LIGHTS|FOGSIG)/;
/** Among so many aids, at most this far away, there is only room for the height itself. */
const CROWD = 2;
const CROWD_APART = 0.0025;
const EVERYTHING = 0;
const HEIGHTS_ALONE = 4;

/**
 * What fits under each bridge. Of notes that leave no room for each other the first stays: that of
 * the lowest bridge.
 */
export function bridgeNotes(
  features: readonly ChartFeature[],
  isDrawn: (feature: ChartFeature) => boolean,
): ChartFeature[] {
  const cables = features.filter(
    (feature) => isUncovered(feature, 'CBLOHD') && authorisedClearance(feature) !== null,
  );
  const aids = features.filter(({ class: name }) => AIDS.test(name));
  const keyOf = (feature: ChartFeature) =>
    isUncovered(feature, 'BRIDGE') && lowestOf(feature) !== null
      ? JSON.stringify(CLEARANCES.map(([acronym]) => feature.properties[acronym]))
      : null;
  const spans = groupNear(features, keyOf, DECKS_APART).map(([deck]) => deck!);
  return spans
    .filter(isDrawn)
    .filter((span) => !spans.some((opening) => speaksFor(opening, span)))
    .sort((a, b) => lowestOf(a)! - lowestOf(b)!)
    .map((bridge) => {
      const { _cell_id, OBJNAM, CATBRG } = bridge.properties;
      const coordinates = middleOf(bridge);
      const above = near(cables, coordinates, CABLE_APART).map(authorisedClearance);
      const isCrowded = near(aids, coordinates, CROWD_APART).length >= CROWD;
      return {
        class: 'BRGNOTE',
        geometry: { type: 'Point', coordinates },
        properties: {
          _cell_id,
          name: OBJNAM,
          cat: Number(/\d+/.exec(String(CATBRG))?.[0] ?? 0),
          conflict: false,
          ...Object.fromEntries(
            CLEARANCES.map(([acronym, field]) => [field, bridge.properties[acronym]]),
          ),
          cable_m: above.sort((a, b) => a! - b!)[0],
          rung: isCrowded ? HEIGHTS_ALONE : EVERYTHING,
          ...NOTE_SIZES,
        },
      };
    });
}

/** Where a bridge opens, its fixed spans that are no lower need no note of their own. */
function speaksFor(opening: ChartFeature, span: ChartFeature): boolean {
  const { OBJNAM, VERCCL } = opening.properties;
  const isOfOneBridge = Boolean(OBJNAM) && OBJNAM === span.properties.OBJNAM;
  return (
    isOfOneBridge &&
    typeof VERCCL === 'number' &&
    typeof span.properties.VERCCL !== 'number' &&
    lowestOf(span)! >= VERCCL &&
    near([opening], middleOf(span), DECKS_APART).length > 0
  );
}

/** Finer charts have notes of their own. */
function isUncovered({ class: name, properties }: ChartFeature, wanted: string): boolean {
  return name.toUpperCase() === wanted && properties._dominated_by_min === undefined;
}

function lowestOf({ properties }: ChartFeature): number | null {
  const metres = [properties.VERCLR, properties.VERCCL].filter(
    (value) => typeof value === 'number',
  );
  return metres.length > 0 ? Math.min(...metres) : null;
}

/** The clearance that power cables need against sparks; null for all else. */
function authorisedClearance({ properties }: ChartFeature): number | null {
  const metres = properties.VERCSA ?? properties.VERCLR;
  return Number(properties.CATCBL) === 1 && typeof metres === 'number' ? metres : null;
}

/** The features that pass through a square around a place. */
function near(features: readonly ChartFeature[], place: Position, apart: number): ChartFeature[] {
  const square = squareAround(place, apart);
  return features.filter(({ geometry }) => partGeometry(geometry, square).within !== null);
}
