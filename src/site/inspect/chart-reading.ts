import type { Position as Coordinates, Geometry } from 'geojson';
import type { Map as RendererMap } from 'maplibre-gl';
import { haversineMetres, type Position } from '../../lib/geodesy.ts';
import { tileOfFeature } from '../../lib/map/renderer-questions.ts';
import type { ScreenPoint } from '../../lib/map/screen-view.ts';
import type { FeatureAttributes } from '../../portrayal/aids/feature-readers.ts';
import { hasGivenWay } from '../../portrayal/layers/giving-way.ts';
import { placeUnder } from '../map/overlays/map-point.ts';
import { boatTileSettled } from '../position/place/read-place.ts';
import { groundShape } from './ground-shape.ts';
import { type InspectFeature, lnamOf } from './inspect-feature.ts';
import type { ChartReading } from './inspect-report.ts';

/** Charted things that no layer may draw and that still tell of a place. */
const UNDRAWN_LAYERS = ['M_QUAL', 'M_NPUB', 'SBDARE', 'SOUNDG', 'DEPARE', 'DRGARE'];

/** Reads what the renderer holds of a chart around a point of the screen; null for one that is no place. */
export function readChart(map: RendererMap, region: string, at: ScreenPoint): ChartReading | null {
  const here = placeUnder(map, at);
  const beside = placeUnder(map, { x: at.x + 1, y: at.y });
  if (!here || !beside) return null;
  const zoom = map.getZoom();
  const features = new Map<string, InspectFeature>();
  const layers = map.getSource(region) ? sourceLayersOf(map, region) : [];
  for (const sourceLayer of layers) {
    for (const found of map.querySourceFeatures(region, { sourceLayer })) {
      const { properties, geometry, id } = found;
      // Far off on a tilted chart, tiles are of a lower zoom than the map.
      if (hasGivenWay(properties, tileOfFeature(found)?.z ?? zoom)) continue;
      const feature = readFeature(sourceLayer, properties, geometry, here);
      const lnam = lnamOf(feature.attributes) ?? `${id} ${feature.at?.lat} ${feature.at?.lon}`;
      const key = `${feature.objectClass} ${lnam}`;
      const known = features.get(key);
      features.set(key, known ? joined(known, feature) : feature);
    }
  }
  return {
    lat: here.latitude,
    lon: here.longitude,
    metresPerPixel: haversineMetres(here, beside),
    features: [...features.values()],
    isComplete: boatTileSettled(map, region, here),
  };
}

function sourceLayersOf(map: RendererMap, region: string): Set<string> {
  const drawn = map.getLayersOrder().flatMap((id) => {
    const layer = map.getLayer(id);
    return layer?.source === region && layer.sourceLayer ? [layer.sourceLayer] : [];
  });
  return new Set([...drawn, ...UNDRAWN_LAYERS]);
}

function readFeature(
  sourceLayer: string,
  properties: FeatureAttributes,
  geometry: Geometry,
  here: Position,
): InspectFeature {
  const { _layer: layer } = properties;
  const isNamed = typeof layer === 'string' && layer.trim() !== '';
  return {
    // Inland charts write their classes in small letters.
    objectClass: classOfLayer(isNamed ? layer.trim() : sourceLayer).toUpperCase(),
    attributes: withPlainNames(properties),
    at: firstPoint(geometry),
    ...groundShape(geometry, here),
  };
}

/** "LIGHTS" for "enc-LIGHTS-point"; a bare class is unchanged. */
const classOfLayer = (layer: string): string =>
  layer.replace(/^(enc|s52)-/, '').replace(/-(point|line|polygon|midpoint)(-outline)?$/, '');

/** Some tiles name attributes in small letters. */
function withPlainNames(properties: FeatureAttributes): FeatureAttributes {
  const small = Object.keys(properties).filter((name) => /^[a-z]{5,6}$/.test(name));
  const renamed = small.map((name) => [name.toUpperCase(), properties[name]]);
  return { ...Object.fromEntries(renamed), ...properties };
}

function firstPoint(geometry: Geometry): InspectFeature['at'] {
  if (geometry.type === 'GeometryCollection') return null;
  let coordinates: Nested = geometry.coordinates;
  while (Array.isArray(coordinates[0])) coordinates = coordinates[0];
  const [lon, lat] = coordinates;
  return typeof lon === 'number' && typeof lat === 'number' ? { lat, lon } : null;
}

type Nested = Coordinates | Nested[];

/** Tiles cut what lies across them, and those of two zooms may be there at once. */
function joined(one: InspectFeature, other: InspectFeature): InspectFeature {
  const nearest = other.distanceMetres < one.distanceMetres ? other : one;
  const areas = [one.areaAround, other.areaAround].filter((area) => area !== null);
  return { ...nearest, areaAround: areas.length > 0 ? Math.max(...areas) : null };
}
