import { useEffect, useMemo, useRef, useState } from 'react';
import type { SearchAnswer } from '../backend/transports/search-answer.ts';
import {
  SEARCH_MIN_QUERY_LENGTH,
  SearchError,
  type SearchTransport,
} from '../backend/transports/search-transport.ts';
import { filterSearchResults } from './name-match.ts';

interface Answered {
  /** The text that was searched for. */
  query: string;
  answer: SearchAnswer;
}

type PlaceSearchState =
  /** The last answer stays until the next one is there. */
  | { status: 'idle' | 'searching' | 'ready'; last: Answered | null }
  | { status: 'failed'; last: null; code: SearchError['code'] };

/** Searches for charted names, one question at a time, and only when told to. */
export function usePlaceSearch(transport: SearchTransport) {
  const [query, setQuery] = useState('');
  const [state, setState] = useState<PlaceSearchState>({ status: 'idle', last: null });
  const request = useRef<AbortController>(null);
  useEffect(() => () => request.current?.abort(), []);

  const asked = query.trim();
  const canSubmit = asked.length >= SEARCH_MIN_QUERY_LENGTH && state.status !== 'searching';
  /** `near`: longitude and latitude that ranges are measured from. */
  const submit = async (near?: readonly [number, number]) => {
    if (!canSubmit) return;
    request.current = new AbortController();
    const { signal } = request.current;
    setState(({ last }) => ({ status: 'searching', last }));
    try {
      const answer = await transport.search({ q: asked, near, signal });
      if (!signal.aborted) setState({ status: 'ready', last: { query: asked, answer } });
    } catch (failure) {
      const code = failure instanceof SearchError ? failure.code : 'upstream';
      if (!signal.aborted) setState({ status: 'failed', last: null, code });
    }
  };
  const { last } = state;
  const judged = useMemo(
    () => last && filterSearchResults(last.query, last.answer.results),
    [last],
  );
  return {
    query,
    setQuery,
    canSubmit,
    submit,
    state,
    last,
    listed: judged?.listed ?? [],
    withheld: judged?.withheld ?? 0,
    repeated: judged?.repeated ?? 0,
    /** The field no longer holds what the list answers. */
    isStale: last !== null && last.query !== asked,
  };
}
