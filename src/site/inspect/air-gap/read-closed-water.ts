import type { Position as Coordinates, Geometry } from 'geojson';
import type { Map as RendererMap } from 'maplibre-gl';
import type { Position } from '../../../lib/geodesy.ts';
import { hasGivenWay } from '../chart-reading.ts';
import { GROUND, isClosedOff, type WaterGrid } from './closed-water.ts';

/** In the order in which they lie on one another. */
const WATERS = [
  { isWater: true, classes: ['DEPARE', 'DRGARE', 'UNSARE'] },
  { isWater: false, classes: ['LNDARE'] },
  { isWater: true, classes: ['RIVERS', 'CANALS', 'LAKARE', 'DOCARE', 'LOKBSN'] },
] as const;
const BARRIERS = ['LOKBSN', 'GATCON', 'DAMCON'] as const;

const SIDE = 640;
/** The share of the view that is read beyond each side, where tiles are loaded as well. */
const BEYOND = 0.5;
const BARRIER_PX = 4;

/**
 * Whether a lock, a gate or a dam closes the water between a bridge and a tide station, as far as the
 * chart around the view tells.
 */
export function isWaterClosed(
  map: RendererMap,
  region: string,
  bridge: Position,
  station: Position,
): boolean {
  const barriers = BARRIERS.flatMap((name) => geometriesOf(map, region, name));
  if (barriers.length === 0) return false;
  const toSquare = squaresOfView(map);
  const context = new OffscreenCanvas(SIDE, SIDE).getContext('2d', { willReadFrequently: true });
  if (!context) return false;
  const draw = (geometry: Geometry, colour: string, width: number) => {
    context.fillStyle = colour;
    context.strokeStyle = colour;
    context.lineWidth = width;
    drawShape(context, geometry, toSquare);
  };
  for (const { isWater, classes } of WATERS) {
    const shapes = classes.flatMap((name) => geometriesOf(map, region, name));
    for (const shape of shapes) draw(shape, isWater ? '#f00' : '#000', isWater ? 1 : 0.1);
  }
  for (const barrier of barriers) draw(barrier, '#ff0', BARRIER_PX);
  const grid = readGrid(context.getImageData(0, 0, SIDE, SIDE).data);
  const [from, towards] = [bridge, station].map(({ latitude, longitude }) => {
    const [x, y] = toSquare([longitude, latitude]);
    return { x, y };
  });
  return isClosedOff(grid, from!, towards!);
}

const geometriesOf = (map: RendererMap, region: string, sourceLayer: string): Geometry[] =>
  map
    .querySourceFeatures(region, { sourceLayer })
    .filter(({ properties }) => !hasGivenWay(properties, map.getZoom()))
    .map(({ geometry }) => geometry);

type ToSquare = (place: Coordinates) => [x: number, y: number];

function squaresOfView(map: RendererMap): ToSquare {
  const bounds = map.getBounds();
  const [west, east] = [bounds.getWest(), bounds.getEast()];
  const [south, north] = [bounds.getSouth(), bounds.getNorth()];
  const [width, height] = [(east - west) * (1 + 2 * BEYOND), (north - south) * (1 + 2 * BEYOND)];
  const [left, top] = [west - (east - west) * BEYOND, north + (north - south) * BEYOND];
  return ([longitude = 0, latitude = 0]) => [
    ((longitude - left) / width) * SIDE,
    ((top - latitude) / height) * SIDE,
  ];
}

function drawShape(
  context: OffscreenCanvasRenderingContext2D,
  geometry: Geometry,
  toSquare: ToSquare,
): void {
  context.beginPath();
  const trace = (line: readonly Coordinates[]) => {
    for (const [index, place] of line.entries()) {
      const [x, y] = toSquare(place);
      if (index === 0) context.moveTo(x, y);
      else context.lineTo(x, y);
    }
  };
  switch (geometry.type) {
    case 'Point': {
      const [x, y] = toSquare(geometry.coordinates);
      context.arc(x, y, BARRIER_PX / 2, 0, 2 * Math.PI);
      context.fill();
      return;
    }
    case 'LineString':
      trace(geometry.coordinates);
      break;
    case 'MultiLineString':
      for (const line of geometry.coordinates) trace(line);
      break;
    case 'Polygon':
      for (const ring of geometry.coordinates) trace(ring);
      context.fill('evenodd');
      break;
    case 'MultiPolygon':
      for (const ring of geometry.coordinates.flat()) trace(ring);
      context.fill('evenodd');
      break;
  }
  context.stroke();
}

/** Red is water, and yellow what closes it. */
function readGrid(pixels: Uint8ClampedArray): WaterGrid {
  const ground = new Uint8Array(SIDE * SIDE);
  for (let index = 0; index < ground.length; index += 1) {
    const [red = 0, green = 0] = [pixels[4 * index], pixels[4 * index + 1]];
    if (red > 127) ground[index] = green > 100 ? GROUND.barrier : GROUND.water;
  }
  return { side: SIDE, ground };
}
