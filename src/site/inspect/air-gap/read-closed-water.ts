/*
 * Paints the water, land and barriers around a bridge on one off-screen canvas and reads the
 * colours back as the grid that isClosedOff judges. Nine tiles are fetched together and each is
 * drawn in its own square of the canvas. What is painted later covers what lies below, so the
 * order of drawing decides what a square counts as. Bridge and station are turned into the same
 * squares, counted from the top left tile.
 */
import { VectorTile, type VectorTileFeature } from '@mapbox/vector-tile';
import { PbfReader } from 'pbf';
import type { Position } from '../../../lib/geodesy.ts';
import type { TilePlace } from '../../../lib/map/tile-place.ts';
import { pointInTile } from '../../../lib/map/tile-share.ts';
import { hasGivenWay } from '../../../portrayal/layers/giving-way.ts';
import {
  NAVIGATIONAL_PURPOSES,
  purposeOfCell,
} from '../../../portrayal/style/navigational-purposes.ts';
import { GROUND, isClosedOff, type WaterGrid } from './closed-water.ts';

/** In the order in which they lie on one another; inland charts write their classes in small letters. */
const WATERS = [
  { isWater: true, classes: ['DEPARE', 'DRGARE', 'UNSARE'] },
  { isWater: false, classes: ['LNDARE'] },
  { isWater: true, classes: ['RIVERS', 'CANALS', 'LAKARE', 'DOCARE', 'LOKBSN', 'lokbsn'] },
] as const;
/**
 * Lock basins stand among the waters too, but barriers are painted last, so they end up as
 * barriers.
 */
const BARRIERS = ['LOKBSN', 'lokbsn', 'GATCON', 'DAMCON'] as const;

/** Always these tiles, however near the user looks: the bridge's own and those around it. */
const ZOOM = 13;
const TILES_EACH_WAY = 1;
const TILES_A_SIDE = 2 * TILES_EACH_WAY + 1;
/** Squares in a tile's side, each some 15 m wide. */
const TILE_SIDE = 256;
/**
 * Three tiles of 256 squares make 768 a side, one canvas pixel for each square.
 */
const SIDE = TILES_A_SIDE * TILE_SIDE;
/**
 * Wide enough that a barrier charted as a mere line still gets squares of its own.
 */
const BARRIER_PX = 4;

/** Whether a lock, a gate or a dam closes the water between a bridge and a tide station. */
export async function isWaterClosed(
  readTile: (place: TilePlace) => Promise<ArrayBuffer>,
  bridge: Position,
  station: Position,
): Promise<boolean> {
  const [column, row] = pointInTile([bridge.longitude, bridge.latitude], { z: ZOOM, x: 0, y: 0 });
  // The bridge falls in the middle tile, so at least 256 squares lie between it and each edge of
  // the grid.
  const [left, top] = [Math.floor(column) - TILES_EACH_WAY, Math.floor(row) - TILES_EACH_WAY];
  // The tiles come back row by row: index 5 is column 2, row 1. One tile that fails rejects the
  // whole answer, since a gap would read as land.
  const contents = await Promise.all(
    Array.from({ length: TILES_A_SIDE ** 2 }, (_, index) =>
      readTile({
        z: ZOOM,
        x: left + (index % TILES_A_SIDE),
        y: top + Math.floor(index / TILES_A_SIDE),
      }),
    ),
  );
  const tiles = contents.map((data) => new VectorTile(new PbfReader(data)));
  // Without a barrier the water reached is the same with and without passing barriers, so the
  // answer is false and the drawing can be spared.
  if (!tiles.some(({ layers }) => BARRIERS.some((name) => layers[name]))) return false;
  const context = new OffscreenCanvas(SIDE, SIDE).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('The browser draws nothing.');
  for (const [index, tile] of tiles.entries()) {
    const [x, y] = [index % TILES_A_SIDE, Math.floor(index / TILES_A_SIDE)];
    // Tiles carry shapes a little past their edges, and the clip keeps these off the neighbours.
    // Without save and restore the clips would narrow one another and the shifts add up.
    context.save();
    context.beginPath();
    context.rect(x * TILE_SIDE, y * TILE_SIDE, TILE_SIDE, TILE_SIDE);
    context.clip();
    context.translate(x * TILE_SIDE, y * TILE_SIDE);
    drawWater(context, tile);
    context.restore();
  }
  const grid = readGrid(context.getImageData(0, 0, SIDE, SIDE).data);
  // A station beyond the nine tiles gets squares below 0 or above 767, which isClosedOff allows
  // for.
  const [from, towards] = [bridge, station].map(({ longitude, latitude }) => {
    const [x, y] = pointInTile([longitude, latitude], { z: ZOOM, x: left, y: top });
    return { x: x * TILE_SIDE, y: y * TILE_SIDE };
  });
  return isClosedOff(grid, from!, towards!);
}

/** Red is water, and yellow what closes it. Coarse land lies under the water of finer charts. */
function drawWater(context: OffscreenCanvasRenderingContext2D, tile: VectorTile): void {
  const draw = (features: readonly VectorTileFeature[], colour: string, width: number) => {
    context.fillStyle = colour;
    context.strokeStyle = colour;
    context.lineWidth = width;
    for (const feature of features) drawShape(context, feature);
  };
  const of = (classes: readonly string[]) => classes.flatMap((name) => featuresOf(tile, name));
  const grounds = WATERS.map(({ isWater, classes }) => ({ isWater, features: of(classes) }));
  // For each purpose the order is open water, land, then inland water and docks, and the next
  // purpose goes over all of it. Land gets a stroke of only 0.1, so it hardly narrows the water
  // beside it.
  for (const purpose of NAVIGATIONAL_PURPOSES) {
    for (const { isWater, features } of grounds) {
      const own = features.filter(
        ({ properties }) => purposeOfCell(properties._cell_id) === purpose,
      );
      draw(own, isWater ? '#f00' : '#000', isWater ? 1 : 0.1);
    }
  }
  draw(of(BARRIERS), '#ff0', BARRIER_PX);
}

/**
 * A tile without the layer gives an empty list, and features that have given way at this zoom are
 * left out.
 */
function featuresOf({ layers }: VectorTile, name: string): VectorTileFeature[] {
  const layer = layers[name];
  return Array.from({ length: layer?.length ?? 0 }, (_, index) => layer!.feature(index)).filter(
    ({ properties }) => !hasGivenWay(properties, ZOOM),
  );
}

const POINTS = 1;
const AREAS = 3;

function drawShape(context: OffscreenCanvasRenderingContext2D, feature: VectorTileFeature): void {
  // With an extent of 4096 the scale is 1/16, so a point at 2048 lands on pixel 128.
  const scale = TILE_SIDE / feature.extent;
  context.beginPath();
  for (const part of feature.loadGeometry()) {
    for (const [index, { x, y }] of part.entries()) {
      // A point becomes a square of 2 pixels, which the barrier stroke of 4 widens to 6.
      if (feature.type === POINTS) context.rect(x * scale - 1, y * scale - 1, 2, 2);
      else if (index === 0) context.moveTo(x * scale, y * scale);
      else context.lineTo(x * scale, y * scale);
    }
  }
  // The even-odd rule leaves holes open, such as an island within a water area. Lines get the
  // stroke alone.
  if (feature.type === AREAS) context.fill('evenodd');
  context.stroke();
}

function readGrid(pixels: Uint8ClampedArray): WaterGrid {
  const ground = new Uint8Array(SIDE * SIDE);
  // Four bytes make a pixel. Edges are blended, hence thresholds: 255 red with 110 green is a
  // barrier, with 90 green still water. Pixels never painted are 0 and stay land.
  for (let index = 0; index < ground.length; index += 1) {
    const [red = 0, green = 0] = [pixels[4 * index], pixels[4 * index + 1]];
    if (red > 127) ground[index] = green > 100 ? GROUND.barrier : GROUND.water;
  }
  return { side: SIDE, ground };
}
