/*
 * Asks the backend function for charted points in a box and turns each reply into either a
 * `PoiOutcome` or a thrown `PoiError`. The exchange is narrowed step by step: sign-in and
 * connection first, then status 304, then refusals, then a missing body, and only then is the
 * answer parsed. Callers keep the returned `etag` and pass it back as `ifNoneMatch`, so they must
 * also keep the earlier answer, which an "unchanged" outcome does not repeat.
 */
import type { Box } from '../../../lib/schema.ts';
import { askFunction, type FunctionAccess, isSuccess } from '../function-exchange.ts';
import { type RefusalCode, refusalCodeOf, refusalWords } from './answer-values.ts';
import { type PoiAnswer, PoiWireError, readPoiAnswer } from './poi-answer.ts';
import { POI_WORDS } from './transport-words.ts';

export const POI_TIMEOUT_MS = 6_000;
export const POI_DEFAULT_LIMIT = 200;
export const POI_CATEGORY_MARINA = 'marina';

export class PoiError extends Error {
  override name = 'PoiError';

  constructor(
    /** "coverage_indeterminate": the service cannot tell what is charted there, so neither can we. */
    readonly code: RefusalCode | 'network' | 'coverage_indeterminate',
    message: string,
  ) {
    super(message);
  }
}

export interface PoiQuestion {
  bbox: Box;
  category?: string;
  limit?: number;
  /** The tag of an earlier answer to the same question. */
  ifNoneMatch?: string | null;
  signal?: AbortSignal;
}

export type PoiOutcome =
  | { kind: 'unchanged'; etag: string | null }
  | { kind: 'answer'; answer: PoiAnswer; etag: string | null };

/** Fails with a `PoiError`, or with the caller's own cancellation. */
export interface PoiTransport {
  pois(question: PoiQuestion): Promise<PoiOutcome>;
}

export const createPoiTransport = (settings: FunctionAccess): PoiTransport => ({
  async pois({ bbox, category, limit = POI_DEFAULT_LIMIT, ifNoneMatch, signal }) {
    const exchange = await askFunction(settings, {
      name: 'poi-mirl',
      parameters: [
        ['bbox', bbox.join(',')],
        ['category', category],
        ['limit', limit],
      ],
      headers: ifNoneMatch ? { 'If-None-Match': ifNoneMatch } : {},
      timeoutMs: POI_TIMEOUT_MS,
      signal,
    });
    if (exchange.kind === 'signed-out') throw new PoiError('unauthenticated', POI_WORDS.signedOut);
    if (exchange.kind === 'unreachable') throw new PoiError('network', POI_WORDS.unreachable);
    const { status, headers, body } = exchange;
    const etag = headers.get('etag');
    // A 304 has no body, so it is settled before the checks below, which would take it for a
    // refusal or an empty answer.
    if (status === 304) return { kind: 'unchanged', etag };
    // A 503 gets its own code whatever `refusalCodeOf` would say, while its message is still taken
    // from the body when there is one.
    if (!isSuccess(status)) {
      const message = refusalWords(body) ?? POI_WORDS.refused;
      throw new PoiError(
        status === 503 ? 'coverage_indeterminate' : refusalCodeOf(status),
        message,
      );
    }
    if (body === undefined) throw new PoiError('network', POI_WORDS.unreachable);
    return { kind: 'answer', answer: readOrFail(body), etag };
  },
});

/**
 * Only a `PoiWireError` becomes an "upstream" refusal; other errors pass through unchanged, so
 * that a programming mistake is not reported as a bad answer.
 */
function readOrFail(body: unknown): PoiAnswer {
  try {
    return readPoiAnswer(body);
  } catch (failure) {
    if (failure instanceof PoiWireError) throw new PoiError('upstream', POI_WORDS.unreadable);
    throw failure;
  }
}
