/*
 * Runs one search for instruments at a time and keeps its outcome for the panel to show. The state
 * goes from idle to searching and then to done or failed, and a new start leaves the old result
 * behind. A ref beside the state tells whether a search is under way, for the guard in start and
 * for the cleanup on unmount. Both bridge methods are optional and are called detached from the
 * bridge.
 */
import { useEffect, useRef, useState } from 'react';
import type { NmeaBridge } from '../../desktop-bridge/desktop-bridge.ts';
import type { DiscoveryCandidate, DiscoveryResult } from '../../instruments/feeds/feed-records.ts';
import { asNmeaDiscoveryResult } from '../../instruments/feeds/inventory-checks.ts';
import { DISCOVERY as WORDS } from './discovery-words.ts';
import { candidateKey } from './found-candidates.ts';

/**
 * A union by phase, so a result or a failure sentence can be read just in the phase that has one.
 */
type Search =
  | { phase: 'idle' | 'searching' }
  /** `chosen`: the key of the one whose address was taken into the fields. */
  | { phase: 'done'; result: DiscoveryResult; chosen: string | null }
  | { phase: 'failed'; sentence: string };

export interface InstrumentSearch {
  search: Search;
  start(): Promise<void>;
  /**
   * Asks the bridge to end the search but leaves the phase alone; it stays 'searching' until the
   * pending discover call settles.
   */
  stop(): void;
  choose(candidate: DiscoveryCandidate): void;
}

/** The search that the user starts. It belongs to whoever outlasts the panel that shows its results. */
export function useInstrumentSearch({
  discover,
  stopDiscovery,
}: Pick<NmeaBridge, 'discover' | 'stopDiscovery'>): InstrumentSearch {
  const [search, setSearch] = useState<Search>({ phase: 'idle' });
  // A ref and not state, because a second press before the next render would still see the old
  // state and start another search.
  const isRunning = useRef(false);
  const stop = () => void stopDiscovery?.().catch(() => {});
  useEffect(
    () => () => {
      // Read at cleanup time, so it tells whether a search is running then and not when the effect
      // was set up. Without this the search would go on with nobody to show it to.
      if (isRunning.current) void stopDiscovery?.().catch(() => {});
    },
    [stopDiscovery],
  );
  const start = async () => {
    if (!discover || isRunning.current) return;
    isRunning.current = true;
    setSearch({ phase: 'searching' });
    // A rejected call becomes null and ends as failed, so start itself does not reject and the
    // flag below is cleared.
    const answer = await discover().catch(() => null);
    isRunning.current = false;
    // An ok answer whose value does not pass the check gives null here and so counts as failed
    // too.
    const result = answer?.status === 'ok' ? asNmeaDiscoveryResult(answer.value) : null;
    const isBusy = answer?.status === 'error' && answer.code === 'busy';
    setSearch(
      result
        ? { phase: 'done', result, chosen: null }
        : { phase: 'failed', sentence: isBusy ? WORDS.busy : WORDS.failed },
    );
  };
  // Ignored unless a result is on show, so a late press cannot put a choice on a search that has
  // been started anew.
  const choose = (candidate: DiscoveryCandidate) =>
    setSearch((now) => (now.phase === 'done' ? { ...now, chosen: candidateKey(candidate) } : now));
  return { search, start, stop, choose };
}
