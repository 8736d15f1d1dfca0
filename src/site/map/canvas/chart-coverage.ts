import type { GeoJSONFeature, Map as RendererMap } from 'maplibre-gl';
import { inViewTiles, tileOfFeature } from '../../../lib/map/renderer-questions.ts';
import { type TilePlace, tileName } from '../../../lib/map/tile-place.ts';
import { shareOfTile } from '../../../lib/map/tile-share.ts';
import {
  NAVIGATIONAL_PURPOSES,
  type NavigationalPurpose,
  purposeOfCell,
} from '../../../portrayal/style/navigational-purposes.ts';

/** Tiles round positions, so neighbouring cells may leave a thread between them. */
const WHOLE = 0.9995;

/** For each chart tile that has come, the purposes whose cells cover it whole. */
export type ChartCoverage = ReadonlyMap<string, readonly NavigationalPurpose[]>;

/** The largest chart tiles in view that have come. */
export function chartTilesInView(map: RendererMap, region: string): TilePlace[] {
  const sources = inViewTiles(map);
  if (sources === 'unrecognised') return [];
  const places = new Map<string, TilePlace>();
  for (const source of sources) {
    if (source === 'unrecognised' || source.sourceId !== region) continue;
    for (const { state, place } of source.tiles) {
      if (place && (state === 'loaded' || state === 'reloading')) {
        places.set(tileName(place), place);
      }
    }
  }
  const isInside = ({ z, x, y }: TilePlace) => {
    for (let up = 1; up <= z; up += 1) {
      if (places.has(tileName({ z: z - up, x: x >> up, y: y >> up }))) return true;
    }
    return false;
  };
  return [...places.values()].filter((place) => !isInside(place));
}

/** Looks at those tiles of which nothing is known yet. */
export function readCoverage(
  map: RendererMap,
  region: string,
  places: readonly TilePlace[],
  known: ChartCoverage,
): ChartCoverage {
  const knownOf = (place: TilePlace) => {
    const purposes = known.get(tileName(place));
    // None may also mean that the tile wasn't ready to be read.
    return purposes?.length ? purposes : null;
  };
  const areas = places.every(knownOf) ? [] : coveredAreas(map, region);
  return new Map(
    places.map((place) => [tileName(place), knownOf(place) ?? wholePurposes(place, areas)]),
  );
}

function coveredAreas(map: RendererMap, region: string): GeoJSONFeature[] {
  // For a filter the renderer would write out its whole style each time.
  return map
    .querySourceFeatures(region, { sourceLayer: 'M_COVR' })
    .filter(({ properties }) => Number(properties.CATCOV) === 1);
}

function wholePurposes(place: TilePlace, areas: readonly GeoJSONFeature[]): NavigationalPurpose[] {
  const shares = new Map<NavigationalPurpose, number>();
  for (const area of areas) {
    const purpose = purposeOfCell(area.properties._cell_id);
    const tile = tileOfFeature(area);
    if (!purpose || !tile || tileName(tile) !== tileName(place)) continue;
    const { geometry } = area;
    const polygons =
      geometry.type === 'Polygon'
        ? [geometry.coordinates]
        : geometry.type === 'MultiPolygon'
          ? geometry.coordinates
          : [];
    // Cells of one purpose don't overlap.
    const share = polygons.reduce((sum, polygon) => sum + shareOfTile(polygon, place), 0);
    shares.set(purpose, (shares.get(purpose) ?? 0) + share);
  }
  return NAVIGATIONAL_PURPOSES.filter((purpose) => (shares.get(purpose) ?? 0) >= WHOLE);
}
