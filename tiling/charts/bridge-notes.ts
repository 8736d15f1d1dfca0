import type { Position } from 'geojson';
import type { ChartFeature } from '../feature-files.ts';
import type { Extent } from './coverage.ts';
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

/**
 * What fits under each bridge. Of notes that leave no room for each other the first stays: that of
 * the lowest bridge.
 */
export function bridgeNotes(features: readonly ChartFeature[]): ChartFeature[] {
  const cables = features.filter(
    (feature) => isUncovered(feature, 'CBLOHD') && authorisedClearance(feature) !== null,
  );
  const keyOf = (feature: ChartFeature) =>
    isUncovered(feature, 'BRIDGE') && lowestOf(feature) !== null
      ? JSON.stringify(CLEARANCES.map(([acronym]) => feature.properties[acronym]))
      : null;
  return groupNear(features, keyOf, DECKS_APART)
    .map(([deck]) => deck!)
    .sort((a, b) => lowestOf(a)! - lowestOf(b)!)
    .map((bridge) => {
      const { _cell_id, OBJNAM, CATBRG } = bridge.properties;
      const coordinates = middleOf(bridge);
      const above = cables.filter((cable) => passes(cable, coordinates)).map(authorisedClearance);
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
          ...NOTE_SIZES,
        },
      };
    });
}

/** Finer charts have notes of their own. */
function isUncovered({ class: name, properties }: ChartFeature, wanted: string): boolean {
  return name === wanted && properties._dominated_by_min === undefined;
}

function lowestOf({ properties }: ChartFeature): number | null {
  const metres = [properties.VERCLR, properties.VERCCL].filter(
    (value) => typeof value === 'number',
  );
  return metres.length > 0 ? Math.min(...metres) : null;
}

/** Of power cables only, which need room against sparks. */
function authorisedClearance({ properties }: ChartFeature): number | null {
  const metres = properties.VERCSA ?? properties.VERCLR;
  return Number(properties.CATCBL) === 1 && typeof metres === 'number' ? metres : null;
}

function passes(cable: ChartFeature, [lon = 0, lat = 0]: Position): boolean {
  const [west, south, east, north] = [
    lon - CABLE_APART,
    lat - CABLE_APART,
    lon + CABLE_APART,
    lat + CABLE_APART,
  ];
  const ring = [
    [west, south],
    [east, south],
    [east, north],
    [west, north],
    [west, south],
  ];
  const around: Extent = { rings: [ring], box: [west, south, east, north] };
  return partGeometry(cable.geometry, around).within !== null;
}
