import { PbfWriter } from 'pbf';

export const TILE_EXTENT = 4096;

/** The parts of a vector tile feature in tile units: x, y, x, y, … for each ring, line or point set. */
export interface TileFeature {
  layer: string;
  shape: 1 | 2 | 3;
  parts: readonly ArrayLike<number>[];
  properties: Readonly<Record<string, unknown>>;
}

type TileValue = string | number | boolean;

interface Layer {
  name: string;
  features: { shape: 1 | 2 | 3; tags: number[]; geometry: number[] }[];
  keys: Map<string, number>;
  values: Map<TileValue, number>;
}

/** The writer would begin with 16 bytes and double them again and again. */
const USUAL_BYTES = 16_384;

/**
 * A vector tile of version 2. Whole numbers are written as integers and all others as doubles, never
 * as 32-bit floats: a depth of 2.1 m must read 2.1. Null when nothing is left to draw.
 */
export function encodeTile(features: Iterable<TileFeature>): Uint8Array | null {
  const layers = new Map<string, Layer>();
  for (const { layer: name, shape, parts, properties } of features) {
    const geometry = encodeGeometry(shape, parts);
    if (geometry.length === 0) continue;
    let layer = layers.get(name);
    if (!layer) {
      layer = { name, features: [], keys: new Map(), values: new Map() };
      layers.set(name, layer);
    }
    layer.features.push({ shape, tags: tagsOf(properties, layer), geometry });
  }
  if (layers.size === 0) return null;
  const pbf = new PbfWriter(new Uint8Array(USUAL_BYTES));
  for (const layer of layers.values()) pbf.writeMessage(3, writeLayer, layer);
  return pbf.finish();
}

/** Lists and records travel as JSON text; an absent value isn't written at all. */
function asTileValue(value: unknown): TileValue | null {
  if (value === null || value === undefined) return null;
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (typeof value === 'string' || typeof value === 'boolean') return value;
  return JSON.stringify(value);
}

function tagsOf(properties: TileFeature['properties'], layer: Layer): number[] {
  const tags: number[] = [];
  for (const key in properties) {
    const value = asTileValue(properties[key]);
    if (value !== null) tags.push(indexIn(layer.keys, key), indexIn(layer.values, value));
  }
  return tags;
}

function indexIn<T>(seen: Map<T, number>, value: T): number {
  const known = seen.get(value);
  if (known !== undefined) return known;
  seen.set(value, seen.size);
  return seen.size - 1;
}

const MOVE_TO = 1;
const LINE_TO = 2;
const CLOSE_PATH = 7;

function encodeGeometry(shape: 1 | 2 | 3, parts: TileFeature['parts']): number[] {
  const out: number[] = [];
  const at: [number, number] = [0, 0];
  if (shape === 1) {
    const count = parts.reduce((sum, part) => sum + part.length / 2, 0);
    if (count > 0) out.push(command(MOVE_TO, count));
    for (const part of parts) {
      for (let i = 0; i < part.length; i += 2) step(out, at, part[i]!, part[i + 1]!);
    }
    return out;
  }
  const fewest = shape === 3 ? 3 : 2;
  for (const part of parts) {
    const path = withoutRepeats(part, shape === 3);
    if (path.length / 2 < fewest) continue;
    out.push(command(MOVE_TO, 1));
    step(out, at, path[0]!, path[1]!);
    out.push(command(LINE_TO, path.length / 2 - 1));
    for (let i = 2; i < path.length; i += 2) step(out, at, path[i]!, path[i + 1]!);
    if (shape === 3) out.push(command(CLOSE_PATH, 1));
  }
  return out;
}

function step(out: number[], at: [number, number], x: number, y: number): void {
  out.push(zigzag(x - at[0]), zigzag(y - at[1]));
  at[0] = x;
  at[1] = y;
}

/** Rounding to tile units lets neighbours fall together; a ring is closed by its command. */
function withoutRepeats(part: ArrayLike<number>, ring: boolean): number[] {
  const path: number[] = [];
  for (let i = 0; i < part.length; i += 2) {
    const end = path.length;
    if (end > 0 && path[end - 2] === part[i] && path[end - 1] === part[i + 1]) continue;
    path.push(part[i]!, part[i + 1]!);
  }
  const end = path.length;
  if (ring && end > 2 && path[0] === path[end - 2] && path[1] === path[end - 1]) path.length -= 2;
  return path;
}

const command = (id: number, count: number) => (count << 3) | id;
const zigzag = (value: number) => (value << 1) ^ (value >> 31);

function writeLayer(layer: Layer, pbf: PbfWriter): void {
  pbf.writeVarintField(15, 2);
  pbf.writeStringField(1, layer.name);
  for (const feature of layer.features) pbf.writeMessage(2, writeFeature, feature);
  for (const key of layer.keys.keys()) pbf.writeStringField(3, key);
  for (const value of layer.values.keys()) pbf.writeMessage(4, writeValue, value);
  pbf.writeVarintField(5, TILE_EXTENT);
}

function writeFeature(feature: Layer['features'][number], pbf: PbfWriter): void {
  pbf.writePackedVarint(2, feature.tags);
  pbf.writeVarintField(3, feature.shape);
  pbf.writePackedVarint(4, feature.geometry);
}

function writeValue(value: TileValue, pbf: PbfWriter): void {
  if (typeof value === 'string') pbf.writeStringField(1, value);
  else if (typeof value === 'boolean') pbf.writeBooleanField(7, value);
  else if (!Number.isSafeInteger(value)) pbf.writeDoubleField(3, value);
  else if (value < 0) pbf.writeSVarintField(6, value);
  else pbf.writeVarintField(5, value);
}
