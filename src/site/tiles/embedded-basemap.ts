import type { Source } from 'pmtiles';
import type { BasemapBridge } from '../../desktop-bridge/desktop-bridge.ts';
import {
  BASEMAP_BUNDLE_CREDIT,
  BASEMAP_BUNDLE_LAYERS,
  BASEMAP_BUNDLE_MAX_ZOOM,
  BASEMAP_BUNDLE_SCHEMA,
} from '../../portrayal/catalogue/basemap-bundle.ts';
import { type TileData, tileProtocol } from './tile-protocol.ts';

/** Tiles of the world basemap that ships with the desktop application, for the map renderer. */
export const BASEMAP_PROTOCOL = 'zavobase';
export const BASEMAP_TILE_URL = `${BASEMAP_PROTOCOL}://ZAVO_BASE/{z}/{x}/{y}.mvt`;
const BASEMAP_TILE = /^zavobase:\/\/ZAVO_BASE\/(\d+)\/(\d+)\/(\d+)\.mvt$/;

export interface OpenedBasemap {
  buildTag: string;
  /** The address of its tiles, the renderer's placeholders left in. */
  tiles: string;
  attribution: string;
  /** Size of the archive. */
  bytes: number;
  readTile(z: number, x: number, y: number): Promise<Uint8Array | null>;
}

export type BasemapOpening =
  | { kind: 'absent' }
  | { kind: 'refused'; reason: string }
  | { kind: 'open'; basemap: OpenedBasemap };

export class EmbeddedBasemapError extends Error {
  override name = 'EmbeddedBasemapError';
}

/** Opens the archive and holds it to its contract. Without a bridge there is none. */
export async function openEmbeddedBasemap(bridge: BasemapBridge | null): Promise<BasemapOpening> {
  if (!bridge) return { kind: 'absent' };
  const size = await bridge.size();
  if (size.status === 'error') {
    if (size.code === 'NotFoundError') return { kind: 'absent' };
    return { kind: 'refused', reason: `${size.code}: ${size.message}` };
  }
  try {
    const { PMTiles } = await import('pmtiles');
    const archive = new PMTiles(new EmbeddedBasemapSource(bridge));
    const { minZoom, maxZoom } = await archive.getHeader();
    const metadata = asRecord(await archive.getMetadata());
    const reason = judgeBasemapArchive({ minZoom, maxZoom, metadata });
    if (reason !== null) return { kind: 'refused', reason };
    const buildTag = metadata['zavo:build_tag'];
    const basemap: OpenedBasemap = {
      buildTag: typeof buildTag === 'string' ? buildTag : '',
      tiles: BASEMAP_TILE_URL,
      attribution: BASEMAP_BUNDLE_CREDIT,
      bytes: size.value,
      async readTile(z, x, y) {
        const tile = await archive.getZxy(z, x, y);
        return tile ? new Uint8Array(tile.data) : null;
      },
    };
    return { kind: 'open', basemap };
  } catch (failure) {
    const words = failure instanceof Error ? failure.message : String(failure);
    return { kind: 'refused', reason: `the embedded archive could not be read: ${words}` };
  }
}

interface ArchiveClaims {
  minZoom: number;
  maxZoom: number;
  metadata: Record<string, unknown>;
}

/** Why an archive must not be drawn, or null when it keeps the contract. */
export function judgeBasemapArchive({ minZoom, maxZoom, metadata }: ArchiveClaims): string | null {
  if (minZoom !== 0 || maxZoom !== BASEMAP_BUNDLE_MAX_ZOOM) {
    return `the embedded archive is z${minZoom}–${maxZoom}, not z0–${BASEMAP_BUNDLE_MAX_ZOOM}. The ceiling is the licence, not a size: above z${BASEMAP_BUNDLE_MAX_ZOOM} this cut would carry OpenStreetMap data under a Natural-Earth-only credit.`;
  }
  const schema = metadata['zavo:schema'];
  if (schema !== BASEMAP_BUNDLE_SCHEMA) {
    return `the embedded archive declares schema ${JSON.stringify(schema)}, not ${BASEMAP_BUNDLE_SCHEMA} — this client's style was cut for that contract`;
  }
  const held = JSON.stringify(layerIds(metadata.vector_layers).sort());
  if (held !== JSON.stringify([...BASEMAP_BUNDLE_LAYERS].sort())) {
    return `the embedded archive holds layers ${held}, not ${JSON.stringify(BASEMAP_BUNDLE_LAYERS)}. Anything jurisdiction-shaped must not ship inside a binary — a copy that cannot heartbeat would go on claiming coverage for a withdrawn source.`;
  }
  if (metadata.attribution !== BASEMAP_BUNDLE_CREDIT) {
    return `the embedded archive credits ${JSON.stringify(metadata.attribution)}, and this client renders ${JSON.stringify(BASEMAP_BUNDLE_CREDIT)}. A credit that does not describe the data under it is worse than no basemap.`;
  }
  return null;
}

/** Reads the archive that the core process holds, piece by piece. */
export class EmbeddedBasemapSource implements Source {
  readonly #bridge: BasemapBridge;

  constructor(bridge: BasemapBridge) {
    this.#bridge = bridge;
  }

  getKey = (): string => BASEMAP_TILE_URL;

  async getBytes(offset: number, length: number): Promise<{ data: ArrayBuffer }> {
    const answer = await this.#bridge.readRange(offset, length);
    if (answer.status === 'ok') return { data: new Uint8Array(answer.value).buffer };
    const failure = new Error(answer.message);
    failure.name = answer.code;
    throw failure;
  }
}

let mounted: OpenedBasemap | null = null;

export function mountEmbeddedBasemap(basemap: OpenedBasemap | null): void {
  mounted = basemap;
}

export const registerBasemapProtocol = tileProtocol(BASEMAP_PROTOCOL, serveBasemapTile);

export async function serveBasemapTile(url: string): Promise<TileData> {
  const place = BASEMAP_TILE.exec(url)?.slice(1).map(Number);
  if (!place) throw new EmbeddedBasemapError(`not an embedded basemap URL: ${url}`);
  if (!mounted) throw new EmbeddedBasemapError('no embedded basemap is mounted');
  const tile = await mounted.readTile(...(place as [number, number, number]));
  return { data: tile ? new Uint8Array(tile).buffer : new ArrayBuffer(0) };
}

function layerIds(layers: unknown): string[] {
  if (!Array.isArray(layers)) return [];
  return layers.map((layer) => asRecord(layer).id).filter((id) => typeof id === 'string');
}

const asRecord = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};
