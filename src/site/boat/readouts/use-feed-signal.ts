import { useEffect, useMemo, useState } from 'react';
import { readNmeaBridge } from '../../sync/desktop-bridge.ts';
import { asAutomaticFeedSignal, asAutomaticLoss } from '../../veverer/instruments/feed-checks.ts';
import type { AutomaticFeedSignal, FeedLoss } from '../../veverer/instruments/feed-records.ts';

export interface FeedNews {
  /** The instrument that was chosen by itself, and whether another one contradicts it. */
  signal: AutomaticFeedSignal | null;
  /** The instrument that stopped, while no other took its place. */
  loss: FeedLoss | null;
}

/** What the desktop application says of the instruments behind the position. */
export function useFeedNews(): FeedNews {
  const [bridge] = useState(readNmeaBridge);
  const [status, setStatus] = useState<unknown>(null);
  useEffect(() => {
    if (!bridge) return;
    let isOver = false;
    bridge.status().then(
      (answer) => answer.status === 'ok' && !isOver && setStatus(answer.value),
      () => {},
    );
    const end = bridge.subscribe((event) => {
      if (event.kind !== 'status') return;
      isOver = true;
      setStatus(event.status);
    });
    return () => {
      isOver = true;
      end();
    };
  }, [bridge]);
  return useMemo(
    () => ({ signal: asAutomaticFeedSignal(status), loss: asAutomaticLoss(status) }),
    [status],
  );
}
