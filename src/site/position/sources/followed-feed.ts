import type { NmeaBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import { createValueStore } from '../../../lib/value-store.ts';
import { readPreference, subscribePreference } from '../../preferences/preference-store.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { answerOf } from './core-feed.ts';
import {
  feedInForce,
  type KnownFeed,
  type SourceInForce,
  type SourceWatch,
} from './source-in-force.ts';

export interface FollowedFeed extends SourceWatch {
  /** Follows the core process and the settings; returns the end of that. */
  follow(): () => void;
}

/** Whether the user leaves the choice of instruments to the application; at first the window says so. */
export const isFeedAutomatic = (bridge: NmeaBridge | null): boolean =>
  readPreference(PREFERENCES.automaticFeed) ?? bridge?.automatic === true;

/** Which of the boat's instruments gives the position, whoever changes that. */
export function followedFeed(
  bridge: NmeaBridge,
  atFirst: Pick<KnownFeed, 'chosen' | 'isAutomatic'>,
): FollowedFeed {
  let status: unknown = null;
  const store = createValueStore(feedInForce({ ...atFirst, status }));
  const update = () => {
    const before = store.get();
    const chosen = readPreference(PREFERENCES.positionFeed);
    const isAutomatic = isFeedAutomatic(bridge);
    const next = feedInForce({ chosen, isAutomatic, status }, before.id);
    // The core process tells of itself every second, and seldom anything new.
    if (next.voice !== before.voice || factsOf(next) !== factsOf(before)) store.set(next);
  };
  const follow = () => {
    let isTold = false;
    const tell = (told: unknown) => {
      isTold = true;
      status = told;
      update();
    };
    const ends = [
      bridge.subscribe((event) => event.kind === 'status' && tell(event.status)),
      subscribePreference(PREFERENCES.positionFeed, update),
      subscribePreference(PREFERENCES.automaticFeed, update),
    ];
    void answerOf(bridge.status()).then((answer) => {
      if (!isTold) tell(answer);
    });
    return () => {
      isTold = true;
      for (const end of ends) end();
    };
  };
  return { get: store.get, subscribe: store.subscribe, follow };
}

const factsOf = ({ voice: _, ...facts }: SourceInForce): string => JSON.stringify(facts);
