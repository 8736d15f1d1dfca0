/*
 * Offers an in-memory disk and a small pack service for testing downloads from request to stored
 * file. The service's transport uses the real downloadWithStall, which calls the global fetch, so
 * a test has to put the service's own fetch there. Each request for a pack takes the next entry
 * from deliveries, which says how that answer goes wrong. With none left, the content is delivered
 * properly from the wanted byte on.
 */
import { createHash } from 'node:crypto';
import { ROOM_MARGIN_BYTES } from '../../lib/room-margin.ts';
import type { Bytes, FileStore } from '../storage/file-store.ts';
import { createOpfsFileStore } from '../storage/opfs-files.ts';
import { type HostPlatform, webPlatform } from '../storage/platform.ts';
import type { OfflineTransport } from './service/offline-transport.ts';
import { downloadWithStall } from './service/ranged-download.ts';

/** A browser's own file system in memory: what is left of a download is the target file itself. */
export function memoryFiles({ roomBytes = 1e12, marginBytes = ROOM_MARGIN_BYTES } = {}) {
  const disk = new Map<string, Bytes>();
  const file = (path: string): Bytes => {
    const bytes = disk.get(path);
    // Carries the name that the browser's file system gives to a missing file, so callers can tell
    // it from other failures.
    if (!bytes) throw Object.assign(new Error(`no ${path}`), { name: 'NotFoundError' });
    return bytes;
  };
  const used = () => [...disk.values()].reduce((sum, { length }) => sum + length, 0);
  const files: FileStore = {
    // Only the digest is taken from there; it reads through the members below.
    ...createOpfsFileStore(),
    read: async (path) => file(path),
    readRange: async (path, offset, length) => file(path).slice(offset, offset + length),
    size: async (path) => file(path).length,
    write: async (path, bytes) => void disk.set(path, bytes),
    async openWrite(path, options) {
      // Appending goes on from the bytes that are there; otherwise, or when there are none, the
      // file starts empty. An earlier file is thus cut to nothing as soon as it's opened.
      const before = (options?.append && disk.get(path)) || new Uint8Array(0);
      disk.set(path, before);
      return {
        startedAt: before.length,
        async write(bytes) {
          // Room is counted over all files. When a piece doesn't fit, none of it is written and
          // the file loses marginBytes from its end: 100 bytes with a margin of 30 become 70.
          if (used() + bytes.length > roomBytes) {
            disk.set(path, file(path).slice(0, Math.max(0, file(path).length - marginBytes)));
            throw new Error('The device is full');
          }
          disk.set(path, new Uint8Array([...file(path), ...bytes]));
        },
        close: async () => {},
        keep: async () => {},
        abort: async () => void disk.delete(path),
      };
    },
    remove: async (path) => void disk.delete(path),
    exists: async (path) => disk.has(path),
    // Stands for a device that doesn't tell its free space.
    freeSpace: async () => null,
    digest: async (path) => sha256(file(path)),
    partialSize: async (path) => disk.get(path)?.length ?? 0,
  };
  return { disk, files };
}

export const trialPlatform = (files: FileStore): HostPlatform => ({ ...webPlatform, files });

export const sha256 = (bytes: Uint8Array): string =>
  createHash('sha256').update(bytes).digest('hex');

/**
 * Repeatable content: seed 1 begins 7, 38, 69. Another small seed shifts the values, which gives a
 * pack of the same size with a different digest.
 */
export const somePack = (bytes: number, seed = 1): Bytes =>
  Uint8Array.from({ length: bytes }, (_, i) => (i * 31 + seed * 7) % 251);

/** What the service does with the next request for a pack. */
export interface Delivery {
  /** Ends the answer there, as a lost connection does. */
  cutAt?: number;
  status?: number;
  /**
   * Sends the whole file with status 200, whatever byte was asked for.
   */
  ignoresRange?: boolean;
  /**
   * Flips one bit in the first byte sent, so the size stays right and only the digest can tell.
   */
  spoils?: boolean;
  /** The login page of a harbour's network. */
  isPortal?: boolean;
  /** No answer at all. */
  isDown?: boolean;
  /** Called when so many bytes have been sent. */
  at?: { bytes: number; act(): void };
}

/** The offline service with one region; it stands in the place of `fetch`. */
export class TrialService {
  content: Bytes;
  buildId = 'b1';
  bundleFailure: Error | null = null;
  publishesDigest = true;
  readonly deliveries: Delivery[] = [];
  /** From where each request for a pack wanted it. */
  readonly asked: number[] = [];

  constructor(content: Bytes) {
    this.content = content;
  }

  readonly transport: OfflineTransport = {
    // Reads the fields at each call, so a test can change content or build between two downloads.
    // The digest goes out in upper case, which the receiver has to cope with.
    bundle: async (region) => {
      if (this.bundleFailure) throw this.bundleFailure;
      return {
        signed_url: `https://packs.example/${region}/${this.buildId}`,
        bytes: this.content.length,
        sha256: this.publishesDigest ? sha256(this.content).toUpperCase() : null,
        build_id: this.buildId,
        source: 'NOAA_ENC',
      };
    },
    download: downloadWithStall,
    notice: async () => new TextEncoder().encode('{"attribution":"me"}'),
  };

  readonly fetch = async (_url: unknown, init?: RequestInit): Promise<Response> => {
    const range = new Headers(init?.headers).get('range');
    // 'bytes=40-' gives 40, and a request without a range gives 0.
    const wanted = Number(/\d+/.exec(range ?? '')?.[0] ?? 0);
    this.asked.push(wanted);
    // One entry is used up per request, so a download that starts over after a refusal takes the
    // next one too.
    const delivery = this.deliveries.shift() ?? {};
    if (delivery.isDown) throw new TypeError('Failed to fetch');
    if (delivery.status) return new Response(null, { status: delivery.status });
    if (delivery.isPortal) {
      const page = '<!doctype html>Welcome to Marina WiFi';
      return new Response(page, { headers: { 'content-length': String(page.length) } });
    }
    const from = delivery.ignoresRange ? 0 : wanted;
    const headers = {
      'content-length': String(this.content.length - from),
      'content-range': `bytes ${from}-/${this.content.length}`,
    };
    return new Response(this.#body(from, delivery, init?.signal), {
      status: from > 0 ? 206 : 200,
      headers,
    });
  };

  #body(from: number, { cutAt, spoils, at }: Delivery, signal?: AbortSignal | null) {
    let sent = from;
    return new ReadableStream<Uint8Array>({
      // Runs once for each piece. The act comes before the look at the signal, so an act that
      // aborts ends the stream right there. It's called again on later pulls, as long as the
      // stream goes on.
      pull: (stream) => {
        if (at && sent >= at.bytes) at.act();
        if (signal?.aborted) return stream.error(signal.reason);
        // Counted from the start of the file, not of this answer, and checked between pieces of
        // 10: a cut at 25 comes after byte 30 when sending began at 0.
        if (cutAt !== undefined && sent >= cutAt)
          return stream.error(new TypeError('network error'));
        if (sent >= this.content.length) return stream.close();
        // slice copies, so spoiling the piece leaves the content itself whole for the next
        // request.
        const piece = this.content.slice(sent, sent + 10);
        if (spoils && sent === from) piece[0]! ^= 1;
        sent += piece.length;
        stream.enqueue(piece);
      },
    });
  }
}
