import { asRecord } from '../../../lib/unknown-values.ts';
import { askFunction, type FunctionAccess, isSuccess } from '../function-exchange.ts';
import { type RefusalCode, refusalCodeOf, refusalWords } from './answer-values.ts';
import { readSearchAnswer, type SearchAnswer } from './search-answer.ts';
import { SEARCH_WORDS } from './transport-words.ts';

export const SEARCH_TIMEOUT_MS = 8_000;
export const SEARCH_DEFAULT_LIMIT = 20;
/** Shorter queries, without the blanks around them, are not worth sending. */
export const SEARCH_MIN_QUERY_LENGTH = 2;

export class SearchError extends Error {
  override name = 'SearchError';

  constructor(
    readonly code: RefusalCode | 'network',
    message: string,
  ) {
    super(message);
  }
}

export interface SearchQuestion {
  q: string;
  /** Longitude and latitude that ranges and bearings are measured from. */
  near?: readonly [number, number];
  limit?: number;
  signal?: AbortSignal;
}

/** Fails with a `SearchError`, or with the caller's own cancellation. */
export interface SearchTransport {
  search(question: SearchQuestion): Promise<SearchAnswer>;
}

export const createSearchTransport = (settings: FunctionAccess): SearchTransport => ({
  async search({ q, near, limit = SEARCH_DEFAULT_LIMIT, signal }) {
    const exchange = await askFunction(settings, {
      name: 'search-mirl',
      parameters: [
        ['q', q],
        ['near', near?.join(',')],
        ['limit', limit],
      ],
      timeoutMs: SEARCH_TIMEOUT_MS,
      signal,
    });
    if (exchange.kind === 'signed-out') {
      throw new SearchError('unauthenticated', SEARCH_WORDS.signedOut);
    }
    if (exchange.kind === 'unreachable') throw new SearchError('network', SEARCH_WORDS.unreachable);
    const { status } = exchange;
    const body = asRecord(exchange.body);
    if (!isSuccess(status)) {
      const message = refusalWords(body) ?? SEARCH_WORDS.refused;
      throw new SearchError(refusalCodeOf(status), message);
    }
    // Anything else, as a harbour Wi-Fi's sign-in page, must not read as "no such place".
    if (!body) throw new SearchError('network', SEARCH_WORDS.unreachable);
    return readSearchAnswer(body);
  },
});
