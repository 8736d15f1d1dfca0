import type { GeoJSONSource, LayerSpecification, Map as RendererMap } from 'maplibre-gl';
import { hasStyle, inViewTiles, type TilePlace } from '../../../lib/map/renderer-internals.ts';
import { boxOfTile, coversTile, type Ring } from '../../../lib/map/tile-box.ts';

/**
 * The hatch says that there is no chart. That is known only where the charts' tiles have come; until
 * then the ground stays plain.
 */

export const UNCHARTED_SOURCE = 'zavo-uncharted';
const HATCH_LAYER = 'zavobase-nocoverage';

/** The style's hatch, which lies under the whole world, as a fill of what is known to be uncharted. */
export function hatchUncharted(layer: LayerSpecification): LayerSpecification {
  if (layer.id !== HATCH_LAYER || layer.type !== 'background') return layer;
  const { paint } = layer;
  return {
    id: layer.id,
    type: 'fill',
    source: UNCHARTED_SOURCE,
    paint: {
      'fill-pattern': paint?.['background-pattern'],
      'fill-opacity': paint?.['background-opacity'],
      'fill-antialias': false,
    },
  };
}

/** Keeps the hatch to where it belongs, until the returned function is called. */
export function followUncharted(map: RendererMap, region: string): () => void {
  /** What is known of tiles in view: whether charts cover them whole. */
  let charted = new Map<string, boolean>();
  let given = '';
  let frame = 0;

  const look = () => {
    const source = hasStyle(map) && map.getSource<GeoJSONSource>(UNCHARTED_SOURCE);
    if (!source) return;
    const places = answeredPlaces(map, region);
    const isKnown = (place: TilePlace) => charted.has(nameOf(place));
    const rings = places.every(isKnown) ? [] : chartedRings(map, region);
    charted = new Map(
      places.map((place) => {
        const name = nameOf(place);
        return [name, charted.get(name) ?? rings.some((ring) => coversTile(ring, place))];
      }),
    );
    const uncharted = places.filter((place) => !charted.get(nameOf(place)));
    const names = uncharted.map(nameOf).sort().join();
    if (names === given) return;
    given = names;
    source.setData({ type: 'FeatureCollection', features: uncharted.map(squareOf) });
  };
  const schedule = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(look);
  };
  const onSourceData = ({ sourceId }: { sourceId?: string }) => {
    if (sourceId === region) schedule();
  };
  map.on('sourcedata', onSourceData);
  map.on('moveend', schedule);
  return () => {
    cancelAnimationFrame(frame);
    map.off('sourcedata', onSourceData);
    map.off('moveend', schedule);
  };
}

const nameOf = ({ z, x, y }: TilePlace): string => `${z}/${x}/${y}`;

/** The largest tiles in view that have come. */
function answeredPlaces(map: RendererMap, region: string): TilePlace[] {
  const sources = inViewTiles(map);
  if (sources === 'unrecognised') return [];
  const tiles = sources.flatMap((source) =>
    source !== 'unrecognised' && source.sourceId === region ? source.tiles : [],
  );
  const places = new Map<string, TilePlace>();
  for (const { state, place } of tiles) {
    if (place && (state === 'loaded' || state === 'reloading')) places.set(nameOf(place), place);
  }
  const isInside = ({ z, x, y }: TilePlace) => {
    for (let up = 1; up <= z; up += 1) {
      if (places.has(nameOf({ z: z - up, x: x >> up, y: y >> up }))) return true;
    }
    return false;
  };
  return [...places.values()].filter((place) => !isInside(place));
}

function chartedRings(map: RendererMap, region: string): Ring[] {
  const covered = map.querySourceFeatures(region, {
    sourceLayer: 'M_COVR',
    filter: ['==', ['to-number', ['get', 'CATCOV'], 0], 1],
  });
  return covered.flatMap(({ geometry }) => {
    const polygons =
      geometry.type === 'Polygon'
        ? [geometry.coordinates]
        : geometry.type === 'MultiPolygon'
          ? geometry.coordinates
          : [];
    // An area with holes is taken for incomplete.
    return polygons.flatMap(([outer, ...holes]) => (outer && holes.length === 0 ? [outer] : []));
  });
}

function squareOf(place: TilePlace): GeoJSON.Feature {
  const { west, north, east, south } = boxOfTile(place);
  const ring = [
    [west, north],
    [east, north],
    [east, south],
    [west, south],
    [west, north],
  ];
  return {
    type: 'Feature',
    properties: {},
    geometry: { type: 'Polygon', coordinates: [ring] },
  };
}
