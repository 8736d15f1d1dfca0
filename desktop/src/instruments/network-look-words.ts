import type { NetworkLookResult } from '../../../src/instruments/feeds/feed-records.ts';

/** After this time a look for instruments on the network gives up. */
export const NETWORK_LOOK_DEADLINE_MS = 15_000;

export const NETWORK_LOOK_WORDS = {
  button: 'Find instrument readings on the network',
  looking: `Looking on this network… (up to ${Math.round(NETWORK_LOOK_DEADLINE_MS / 1000)} s)`,
  again: 'Look again',
  nothing:
    "Nothing found on this network. Join the boat's network, or plug an instrument in, and press again.",
  unfinished: (ms: number) =>
    `The look stopped at ${Math.round(ms / 1000)} s, before every address on this network was asked. What it found is in Settings › Position feed.`,
  found: (count: number, listed: boolean) =>
    `Found ${count} on this network — ${listed ? "listed below under Position from the boat's instruments." : 'choose one in Settings › Position feed.'}`,
  unreadable:
    'The look finished, but DUDAriva could not read what it found. Open Settings › Position feed to see the list.',
  failed: (message: string) => `DUDAriva could not look on this network: ${message}`,
};

export interface LookOutcome {
  kind: 'done' | 'failed';
  words: string;
}

/** How a look ended, in words. `listed`: the page shows what was found. */
export function networkLookOutcome(
  answer: { look: NetworkLookResult | null } | { failure: string },
  listed: boolean,
): LookOutcome {
  if ('failure' in answer)
    return { kind: 'failed', words: NETWORK_LOOK_WORDS.failed(answer.failure) };
  const { unreadable, unfinished, nothing, found } = NETWORK_LOOK_WORDS;
  if (!answer.look) return { kind: 'done', words: unreadable };
  const { found: count, ended, ms } = answer.look;
  if (count === 0 && ended === 'timeLimit') return { kind: 'done', words: unfinished(ms) };
  return { kind: 'done', words: count === 0 ? nothing : found(count, listed) };
}
