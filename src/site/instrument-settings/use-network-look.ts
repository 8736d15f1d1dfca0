/*
 * Lets the user start a look at the boat's network and reports how it went in one sentence. A
 * start clears the last sentence, asks for a fresh look at the known sources without waiting for
 * it, and then waits for the network look. The checked result, or null for a failed one, is turned
 * into the sentence that replaces the running state.
 */
import { useState } from 'react';
import type { NmeaBridge } from '../../desktop-bridge/desktop-bridge.ts';
import type { NetworkLookResult } from '../../instruments/feeds/feed-records.ts';
import { asNetworkLook } from '../../instruments/feeds/inventory-checks.ts';
import { NMEA_SETTINGS as WORDS } from '../../instruments/feeds/nmea-words.ts';
import { answerOf } from '../position/sources/core-feed.ts';

/**
 * While a look runs, said is null, so an old sentence does not stand beside a new look.
 */
export interface NetworkLook {
  isRunning: boolean;
  /** A sentence on how the last look went. */
  said: string | null;
  start(): Promise<void>;
}

/** A look for instruments on the boat's network. Null where the application offers none. */
export function useNetworkLook({ lookAgain, lookOnNetwork }: NmeaBridge): NetworkLook | null {
  const [look, setLook] = useState({ isRunning: false, said: null as string | null });
  // Has to come after useState: React needs the same hooks in the same order on each render, even
  // if the method comes or goes.
  if (!lookOnNetwork) return null;
  const start = async () => {
    setLook({ isRunning: true, said: null });
    // Not awaited, so a slow answer does not hold up the network look; its answer is not used.
    void answerOf(lookAgain?.());
    const result = asNetworkLook(await answerOf(lookOnNetwork()));
    setLook({ isRunning: false, said: networkLookSentence(result) });
  };
  return { ...look, start };
}

/** How a look went; null for one that failed. */
function networkLookSentence(look: NetworkLookResult | null): string {
  if (!look) return WORDS.automaticLookFailed;
  // Rounded to whole seconds: 8499 ms reads '8 s'.
  const seconds = Math.round(look.ms / 1000);
  // Comes before the count, since a look that was cut short cannot claim that nothing is there.
  if (look.ended === 'timeLimit')
    return `The look stopped at ${seconds} s. Anything it found is listed above.`;
  return look.found > 0
    ? `Found ${look.found} on this network — listed above. One is used only after you pick it.`
    : "Nothing found on this network. Join the boat's network and look again, or enter an instrument's address below.";
}
