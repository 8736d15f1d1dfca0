import { type TilePlace, tileName } from '../../../lib/map/tile-place.ts';
import { type TileData, tileProtocol } from '../tile-protocol.ts';
import type { PackRecord } from './pack-record.ts';

/** Chart tiles out of the packs that are kept on the device, for the map renderer. */
export const PACK_PROTOCOL = 'zavopack';

/** One opened pack. */
export interface PackReader {
  /** The pack's own region, unique within its tile set. */
  region: string;
  /** The tile set that the pack serves. */
  source: string;
  pack: PackRecord;
  minZoom: number;
  maxZoom: number;
  /**
   * Null where the pack has no tile. Fails with an `UnreadableTileError` when only this tile can't be
   * read, and with anything else when the pack is lost.
   */
  readTile(z: number, x: number, y: number): Promise<Uint8Array | null>;
}

type Lost = (reader: PackReader, failure: unknown) => void;

interface Mounted {
  reader: PackReader;
  onLost: Lost;
  lostReported: boolean;
}

export class PackProtocolError extends Error {
  override name = 'PackProtocolError';
}

export class UnreadableTileError extends Error {
  override name = 'UnreadableTileError';
}

/** Where the tiles come from that no mounted pack can give. */
export type OtherTiles = (place: TilePlace) => Promise<ArrayBuffer>;

interface Elsewhere {
  tiles: OtherTiles;
  /** A tile that no pack holds is missing; only those are asked for that can't be read. */
  onlyUnreadable: boolean;
}

const LIVE_TILE = /\/v1\/tiles\/(\w+)\/(\d+)\/(\d+)\/(\d+)\.mvt(?:\?.*)?$/;
const PACK_TILE = /^zavopack:\/\/(\w+)\/(\d+)\/(\d+)\/(\d+)\.mvt$/;

const mounted = new Map<string, readonly Mounted[]>();
const others = new Map<string, Elsewhere>();

/** The address of the same tile in the packs of its set; null for any other address. */
export function packTileUrl(url: string, source: string): string | null {
  const [, set, z, x, y] = LIVE_TILE.exec(url) ?? [];
  return set === source ? `${PACK_PROTOCOL}://${set}/${z}/${x}/${y}.mvt` : null;
}

/** Packs answer in the order of mounting. `onLost` is called once when the pack can't be read. */
export function mountPackReader(reader: PackReader, onLost: Lost = () => {}): void {
  const entry: Mounted = { reader, onLost, lostReported: false };
  const list = mounted.get(reader.source) ?? [];
  const isSame = (each: Mounted) => each.reader.region === reader.region;
  mounted.set(
    reader.source,
    list.some(isSame) ? list.map((each) => (isSame(each) ? entry : each)) : [...list, entry],
  );
}

/** Unmounts one region's pack or, without a region, every pack of the tile set. */
export function unmountPackReader(source: string, region?: string): void {
  const list = mounted.get(source) ?? [];
  const kept = region === undefined ? [] : list.filter(({ reader }) => reader.region !== region);
  if (kept.length > 0) mounted.set(source, kept);
  else mounted.delete(source);
}

export function clearPackReaders(): void {
  mounted.clear();
  others.clear();
}

export function setOtherTiles(
  source: string,
  tiles: OtherTiles,
  { onlyUnreadable = false } = {},
): void {
  others.set(source, { tiles, onlyUnreadable });
}

export const mountedPackReaders = (source: string): PackReader[] =>
  (mounted.get(source) ?? []).map(({ reader }) => reader);

export const mountedPackReader = (source: string): PackReader | null =>
  mountedPackReaders(source)[0] ?? null;

export const registerPackProtocol = tileProtocol(PACK_PROTOCOL, servePackTile);

export async function servePackTile(url: string): Promise<TileData> {
  const [, set = '', ...place] = PACK_TILE.exec(url) ?? [];
  if (!set) throw new PackProtocolError(`not a pack tile URL: ${url}`);
  const [z, x, y] = place.map(Number) as [number, number, number];
  const packs = mounted.get(set) ?? [];
  const elsewhere = others.get(set);
  if (packs.length === 0 && (!elsewhere || elsewhere.onlyUnreadable)) {
    throw new PackProtocolError(`no pack is mounted for ${set}`);
  }
  let lost: { failure: unknown } | null = null;
  for (const entry of packs) {
    try {
      const tile = await entry.reader.readTile(z, x, y);
      if (tile) return { data: new Uint8Array(tile).buffer };
      // The pack of a whole tile set says that there is no such tile; an area's only lacks it.
      if (entry.reader.region === set) return { data: new ArrayBuffer(0) };
    } catch (failure) {
      lost = { failure };
      if (!(failure instanceof UnreadableTileError) && !entry.lostReported) {
        entry.lostReported = true;
        entry.onLost(entry.reader, failure);
      }
    }
  }
  if (elsewhere && (lost || !elsewhere.onlyUnreadable)) {
    return { data: await elsewhere.tiles({ z, x, y }) };
  }
  throw (
    lost?.failure ??
    new PackProtocolError(`no pack on this device holds ${set} ${tileName({ z, x, y })}`)
  );
}
