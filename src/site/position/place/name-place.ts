import type { Position } from '../../../lib/geodesy.ts';
import { isFilledText } from '../../../lib/unknown-values.ts';
import type { PlaceAtBoat } from '../words/place-words.ts';
import {
  insideRings,
  largestRingArea,
  nearestRingEdge,
  polygonRings,
  type Ring,
} from './area-geometry.ts';

/** Charted areas whose names name the water; the first wins where nothing else decides. */
export const PLACE_LAYERS = ['SEAARE', 'FAIRWY', 'LNDARE'] as const;
type PlaceLayer = (typeof PLACE_LAYERS)[number];

/** A charted area, or the piece of one that lies in a tile. */
export interface ChartedArea {
  layer: PlaceLayer;
  properties: Readonly<Record<string, unknown>>;
  geometry: GeoJSON.Geometry;
}

const NEAR_M = 2000;

/** What the chart calls the water at the boat. */
export function namePlaceFromAreas(
  areas: readonly ChartedArea[],
  boat: Position,
  isCharted: boolean,
): PlaceAtBoat {
  const named = joinPieces(areas, boat);
  const [around] = named
    .filter(({ isAround, areaM2 }) => isAround && areaM2 > 0)
    .sort(
      (one, other) =>
        one.areaM2 - other.areaM2 ||
        PLACE_LAYERS.indexOf(one.layer) - PLACE_LAYERS.indexOf(other.layer) ||
        (one.name < other.name ? -1 : 1),
    );
  if (around) {
    const { name, layer } = around;
    return { kind: 'inside', place: { name, layer, distanceM: 0, bearingDeg: null } };
  }
  if (!isCharted) return { kind: 'noTile' };
  const near = named
    .flatMap(({ name, layer, rings }) => {
      const edge = nearestRingEdge(rings);
      return edge && edge.distanceM <= NEAR_M ? [{ name, layer, ...edge }] : [];
    })
    .sort((one, other) => one.distanceM - other.distanceM);
  return near[0] ? { kind: 'nearest', place: near[0] } : { kind: 'noName' };
}

interface NamedArea {
  name: string;
  layer: PlaceLayer;
  rings: Ring[];
  isAround: boolean;
  areaM2: number;
}

function joinPieces(areas: readonly ChartedArea[], boat: Position): NamedArea[] {
  const joined = new Map<string, NamedArea>();
  for (const { layer, properties, geometry } of areas) {
    const { OBJNAM: name, LNAM: id } = properties;
    const rings = polygonRings(boat, geometry);
    if (!isFilledText(name) || rings.length === 0) continue;
    const key = isFilledText(id) ? id : `${layer}:${name}`;
    const known = joined.get(key);
    joined.set(key, {
      name: known?.name ?? name,
      layer: known?.layer ?? layer,
      rings: [...(known?.rings ?? []), ...rings],
      isAround: known?.isAround === true || insideRings(rings),
      areaM2: Math.max(known?.areaM2 ?? 0, largestRingArea(rings)),
    });
  }
  return [...joined.values()];
}
