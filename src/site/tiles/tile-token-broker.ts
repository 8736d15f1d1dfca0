import { isWebPage } from '../../lib/web-page.ts';
import type { ReachQuestion, SessionReach } from '../auth/session-reach.ts';
import { type BuildTags, parseBuildTags } from './build-tags.ts';
import {
  brokerErrorFor,
  MintDeviceOfflineError,
  MintSessionUnreachableError,
  signInNeeded,
  TileAccessError,
} from './tile-access-error.ts';
import type { TileScope } from './tile-scope.ts';

/** The right to read one region's tiles, and the sets that travel with them, for a while. */
export interface MintedTileToken {
  token: string;
  /** Seconds since the epoch. */
  expiresAt: number;
  /** The build of the region that the token was minted for. */
  buildTag: string;
  buildTags: BuildTags;
  region: string;
}

export interface BrokerSurroundings {
  /** Null in a build that knows no backend. */
  functionsUrl: string | null;
  anonKey: string | null;
  isOffline(): boolean;
  readSessionReach(question: ReachQuestion): Promise<SessionReach>;
  /** The account hasn't signed out here, though its sign-in may have ended elsewhere. */
  isStillHere(userId: string): boolean;
  fetch: typeof fetch;
}

export const MINT_TIMEOUT_MS = 10_000;
const RETRY_WAITS_MS = [500, 1_500];
const BROKER = 'mint-mirl-tile-token';

/** The server function that mints tile tokens, as the page asks it. */
export class TileTokenBroker {
  readonly #around: BrokerSurroundings;

  constructor(around: BrokerSurroundings) {
    this.#around = around;
  }

  /** Asks for a token, and again when the network failed it. */
  async mintTileTokenWithRetry(scope: TileScope, fresh = false): Promise<MintedTileToken> {
    for (let attempt = 0; ; attempt += 1) {
      try {
        return await this.mintTileToken(scope, fresh);
      } catch (failure) {
        const wait = RETRY_WAITS_MS[attempt];
        if (wait === undefined || !isWorthRetrying(failure)) throw asError(failure);
        await new Promise((resolve) => setTimeout(resolve, wait));
      }
    }
  }

  async mintTileToken({ userId, region }: TileScope, fresh: boolean): Promise<MintedTileToken> {
    const { functionsUrl, isOffline } = this.#around;
    if (!functionsUrl) {
      throw new TileAccessError(
        'unexpected_response',
        'The DUDAriva project is not configured in this build.',
      );
    }
    if (isOffline()) throw new MintDeviceOfflineError();
    const session = await this.#sessionToken(userId, { fresh });
    let answer = await this.#ask(functionsUrl, region, session);
    if (answer.status === 401) {
      // With a slow clock, an expired session still looks alive.
      const renewed = await this.#sessionToken(userId, { refused: session });
      if (renewed !== session) answer = await this.#ask(functionsUrl, region, renewed);
    }
    const { status, ok, text } = answer;
    const body = parseRecord(text);
    if (!ok) throw brokerErrorFor(body?.error, status);
    const { token, expires_at: expiresAt, build_tag: buildTag } = body ?? {};
    if (
      typeof token !== 'string' ||
      typeof expiresAt !== 'number' ||
      typeof buildTag !== 'string'
    ) {
      throw new TileAccessError(
        'unexpected_response',
        'The broker returned a malformed body',
        status,
      );
    }
    const answered = typeof body?.region === 'string' ? body.region : region;
    const buildTags = parseBuildTags(body?.build_tags, answered, buildTag);
    return { token, expiresAt, buildTag, buildTags, region: answered };
  }

  async #sessionToken(userId: string, question: ReachQuestion): Promise<string> {
    const reach = await this.#around.readSessionReach(question);
    // A chart under way outlives its sign-in, and has what the device holds.
    const isLeft = reach.kind === 'none' && this.#around.isStillHere(userId);
    if (reach.kind === 'unreachable' || isLeft) throw new MintSessionUnreachableError();
    // Another tab may have signed somebody else in.
    if (reach.kind === 'none' || reach.session.user.id !== userId) throw signInNeeded(401);
    return reach.session.access_token;
  }

  #ask(functionsUrl: string, region: string, sessionToken: string) {
    const { anonKey } = this.#around;
    return this.#request(`${functionsUrl}${BROKER}`, {
      method: 'POST',
      headers: {
        'content-type': 'application/json',
        ...(anonKey && { apikey: anonKey }),
        Authorization: `Bearer ${sessionToken}`,
      },
      body: JSON.stringify({ region }),
    });
  }

  /** One request with its whole answer, within the deadline. */
  async #request(url: string, init: RequestInit) {
    const deadline = new AbortController();
    const timer = setTimeout(() => deadline.abort(), MINT_TIMEOUT_MS);
    try {
      const answer = await this.#around.fetch(url, { ...init, signal: deadline.signal });
      const { status, ok } = answer;
      const text = await answer.text().catch((failure: unknown) => {
        // A refusal counts without its words; a token that was cut off on its way does not.
        if (ok || deadline.signal.aborted) throw failure;
        return '';
      });
      if (status !== 401 && isWebPage(text))
        throw new Error('A login page of this network answered');
      return { status, ok, text };
    } catch (failure) {
      const message = deadline.signal.aborted
        ? `${BROKER} timed out after ${MINT_TIMEOUT_MS} ms`
        : (failure instanceof Error && failure.message) || 'fetch failed';
      throw new TileAccessError('network_error', message);
    } finally {
      clearTimeout(timer);
    }
  }
}

function isWorthRetrying(failure: unknown): boolean {
  if (failure instanceof MintDeviceOfflineError) return false;
  if (failure instanceof MintSessionUnreachableError) return false;
  return !(failure instanceof TileAccessError) || failure.code === 'network_error';
}

const asError = (failure: unknown): Error =>
  failure instanceof Error ? failure : new TileAccessError('network_error', 'mint failed');

function parseRecord(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : null;
  } catch {
    return null;
  }
}
