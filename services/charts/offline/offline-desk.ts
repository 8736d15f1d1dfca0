/*
 * Guards and serves the packs for offline use in two steps. A signed token opens the list, the
 * outlines and the tickets; a ticket then holds a sealed address, and the pack is sent to whoever
 * brings that address, without a token. Shelf and catalogue are prepared at the first need and
 * shared from then on. The orders change the common budget, the validity of addresses and the
 * delivery of single packs, and requests that come later see the change.
 */
import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import type { TileArchive } from '../../../tiling/tile-archive.ts';
import { bearerOf } from '../../backend/call.ts';
import { Signer } from '../../backend/signing.ts';
import type { OwnOrder } from '../../faults.ts';
import { TileTokens } from '../../tile-tokens.ts';
import type { ChartBuild } from '../chart-build.ts';
import { readChartedFeatures } from '../charted-features.ts';
import { BUNDLES, type Bundle } from './bundles.ts';
import { Catalogue } from './catalogue.ts';
import { readCells } from './outline.ts';
import type { Delivery } from './pack-file.ts';
import { PackShelf } from './pack-shelf.ts';

/** Who may take which regions along. */
export interface OfflineGrant {
  userId: string;
  /**
   * Ids of bundles, not of areas: the charts and the land of one area are granted separately.
   */
  regions: readonly string[];
}

type Refuse = (res: ServerResponse, status: number, error: string, message: string) => void;

interface Surroundings {
  build: ChartBuild;
  archives: ReadonlyMap<string, TileArchive>;
  tagOf(set: string): string;
  refuse: Refuse;
}

const TOKEN_SECONDS = 900;
/**
 * Also used to work out when an address was handed out, so every address must be sealed with this
 * same lifetime.
 */
const ADDRESS_SECONDS = 900;

/** Lists the regions that can be kept on a device, and hands out their packs. */
export class OfflineDesk {
  readonly #around: Surroundings;
  /**
   * The keys are made anew with each desk, so tokens and addresses from before a restart are no
   * longer accepted.
   */
  readonly #signer = new Signer(randomBytes(32));
  readonly #addresses = new TileTokens(randomBytes(32));
  #opened: Promise<{ shelf: PackShelf; catalogue: Catalogue }> | null = null;
  /** What all accounts together may still download; null when nobody counts. */
  #budget: number | null = null;
  /** Addresses that were handed out earlier have run out. */
  #addressesFrom = 0;

  readonly orders: Record<string, OwnOrder> = {
    'offline-budget': ({ bytes = null }) => {
      // Zero is a real budget that leaves nothing to download; only null or a missing value stops
      // the counting.
      if (bytes !== null) this.#budget = countOf('bytes', bytes);
      else this.#budget = null;
    },
    'expire-addresses': () => {
      // In seconds, like the expiry times it is compared with.
      this.#addressesFrom = Date.now() / 1000;
    },
    pack: async ({ region, build, bytes, spoiledByte, ignoresRange, holdsAt }) => {
      // Starts from an empty delivery, so settings of an earlier order that aren't repeated don't
      // carry over.
      const delivery: Delivery = { ignoresRange: ignoresRange === true };
      if (build !== undefined) delivery.build = String(build);
      if (bytes !== undefined) delivery.bytes = countOf('bytes', bytes);
      if (spoiledByte !== undefined) delivery.spoiledByte = countOf('spoiledByte', spoiledByte);
      if (holdsAt !== undefined) delivery.holdsAt = countOf('holdsAt', holdsAt);
      // Waits for the shelf, so an order may come before the first request.
      await (await this.#open()).shelf.deliver(String(region), delivery);
    },
  };

  constructor(around: Surroundings) {
    this.#around = around;
  }

  /**
   * The remaining bytes in the token are a snapshot for the client's information. The desk itself
   * checks its own current budget and doesn't read this claim back.
   */
  token({ userId, regions }: OfflineGrant): string {
    return this.#signer.sign({
      role: 'authenticated',
      sub: userId,
      regions,
      exp: Math.floor(Date.now() / 1000) + TOKEN_SECONDS,
      ...(this.#budget !== null && { byte_budget_remaining: this.#budget }),
    });
  }

  async regions(_: string[], req: IncomingMessage, res: ServerResponse): Promise<void> {
    // The refusal has already been sent when there is no grant, so nothing more may be written.
    if (!this.#grantOf(req, res)) return;
    sendJson(res, JSON.stringify((await this.#open()).catalogue.list()));
  }

  async outline([id = '']: string[], req: IncomingMessage, res: ServerResponse): Promise<void> {
    const bundle = this.#bundleFor(id, req, res);
    if (!bundle) return;
    const { catalogue } = await this.#open();
    res.setHeader('x-zavo-build-id', catalogue.buildIdOf(bundle));
    sendJson(res, catalogue.outline(bundle));
  }

  async bundle([id = '']: string[], req: IncomingMessage, res: ServerResponse): Promise<void> {
    const bundle = this.#bundleFor(id, req, res);
    if (!bundle) return;
    const { refuse } = this.#around;
    if (queryOf(req).get('format') !== 'pmtiles' || bundle.area?.lacks === 'browser-format') {
      return refuse(res, 404, 'format_not_available', 'The region has no pack of this format.');
    }
    const { shelf, catalogue } = await this.#open();
    // A pack exactly as large as the budget still passes. Nothing is taken off here; that happens
    // while the bytes are sent.
    if (this.#budget !== null && shelf.pack(id).bytes > this.#budget) {
      return refuse(res, 403, 'byte_budget_exceeded', 'The pack is larger than what is left.');
    }
    const expiresAt = Date.now() / 1000 + ADDRESS_SECONDS;
    // The address is bound to the region and not to a user, since the download doesn't ask who is
    // calling.
    const access = this.#addresses.seal({ region: id, userId: '', expiresAt });
    const place = `/v1/packs/${id}/${catalogue.buildIdOf(bundle)}.pmtiles?access=${access}`;
    // Uses the host that the client itself called, so the address can be reached from where the
    // client is.
    const ticket = await catalogue.ticket(bundle, `http://${req.headers.host}${place}`);
    sendJson(res, JSON.stringify(ticket));
  }

  async pack([id = '']: string[], req: IncomingMessage, res: ServerResponse): Promise<void> {
    const { refuse } = this.#around;
    const access = this.#addresses.open(queryOf(req).get('access') ?? '');
    // An address sealed at second 1000 expires at 1900, which gives 1000 again here. An expiry
    // order at 1200 therefore refuses it, while one sealed at 1300 is still good. If the access
    // can't be read, its region is undefined and the first condition refuses it.
    const givenAt = (access?.expiresAt ?? 0) - ADDRESS_SECONDS;
    if (access?.region !== id || givenAt < this.#addressesFrom) {
      return refuse(res, 403, 'address_expired', 'The address of this pack has run out.');
    }
    const pack = (await this.#open()).shelf.pack(id);
    // Only an open-ended range is understood, the form needed to resume a download. Others, such
    // as "bytes=0-99", get the whole pack with status 200.
    const asked = /^bytes=(\d+)-$/.exec(req.headers.range ?? '')?.[1];
    const from = asked && !pack.delivery.ignoresRange ? Number(asked) : 0;
    // Position 0 is left out, so that an empty pack is sent as such and not refused.
    if (from > 0 && from >= pack.bytes) {
      res.setHeader('content-range', `bytes */${pack.bytes}`);
      return refuse(res, 416, 'range_not_satisfiable', 'The pack ends before that.');
    }
    // For 1000 bytes from 990 on, this reads "bytes 990-999/1000", and the content length is 10.
    const range = `bytes ${from}-${pack.bytes - 1}/${pack.bytes}`;
    res.writeHead(from > 0 ? 206 : 200, {
      'content-type': 'application/vnd.pmtiles',
      'content-length': pack.bytes - from,
      'accept-ranges': 'bytes',
      ...(from > 0 && { 'content-range': range }),
    });
    // Leaves before the body, so asking for the headers costs nothing of the budget.
    if (req.method === 'HEAD') return void res.end();
    // A client that pauses or is killed breaks off, which is no fault of the service.
    await pipeline(this.#counted(pack.read(from)), res, { end: !pack.holds(from) }).catch(() =>
      res.destroy(),
    );
  }

  /**
   * A piece is counted once the next is asked for, so the one in hand when a client breaks off
   * isn't. The budget stops at 0 and doesn't cut off a download under way.
   */
  async *#counted(pieces: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
    for await (const piece of pieces) {
      yield piece;
      if (this.#budget !== null) this.#budget = Math.max(0, this.#budget - piece.length);
    }
  }

  /**
   * Null means that the refusal has been sent and the caller must simply return. An unknown id
   * gives 404 before the token's regions are looked at.
   */
  #bundleFor(id: string, req: IncomingMessage, res: ServerResponse): Bundle | null {
    const grant = this.#grantOf(req, res);
    if (!grant) return null;
    const { refuse } = this.#around;
    const bundle = BUNDLES.find((each) => each.id === id);
    if (!bundle) refuse(res, 404, 'region_not_found', 'There is no such region.');
    else if (!grant.regions.includes(id)) {
      refuse(res, 403, 'wrong_region', 'The token is for other regions.');
    } else return bundle;
    return null;
  }

  #grantOf(req: IncomingMessage, res: ServerResponse): OfflineGrant | null {
    const read = this.#signer.read(bearerOf(req.headers) ?? '');
    if (read.kind === 'valid') {
      const { sub = '', regions } = read.claims;
      // The cast holds because token() alone signs with this key, and it puts the list of regions
      // in.
      return { userId: sub, regions: regions as string[] };
    }
    this.#around.refuse(res, 401, 'invalid_token', 'A valid offline token is needed.');
    return null;
  }

  #open() {
    // Keeps the promise and not its result, so requests that arrive together share one
    // preparation. After a failure it is cleared: those waiting get the error, and the next
    // request tries again.
    this.#opened ??= this.#prepare().catch((error: unknown) => {
      this.#opened = null;
      throw error;
    });
    return this.#opened;
  }

  async #prepare() {
    const { build, archives, tagOf } = this.#around;
    const [shelf, cells] = await Promise.all([
      PackShelf.fill(build, archives),
      readCells(readChartedFeatures(build.featureFiles)),
    ]);
    return { shelf, catalogue: new Catalogue(shelf, cells, tagOf) };
  }
}

/**
 * A request's url is just path and query; the base is there for the parser and has no effect on
 * the result.
 */
const queryOf = (req: IncomingMessage): URLSearchParams =>
  new URL(req.url ?? '/', 'http://localhost').searchParams;

/**
 * Takes finished text, so that an outline goes out exactly as its digest was made.
 */
function sendJson(res: ServerResponse, text: string): void {
  res.setHeader('content-type', 'application/json');
  res.end(text);
}

function countOf(name: string, value: unknown): number {
  // Zero passes; -1, 1.5, "200" and null throw. Callers sort out a missing value beforehand.
  if (typeof value === 'number' && Number.isSafeInteger(value) && value >= 0) return value;
  throw new RangeError(`"${name}" must be a whole number of bytes`);
}
