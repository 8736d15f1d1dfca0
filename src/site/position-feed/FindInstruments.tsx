import { useEffect, useRef, useState } from 'react';
import type { NmeaBridge } from '../sync/desktop-bridge.ts';
import { readDesktopPlatform } from '../sync/desktop-bridge.ts';
import { LOCAL_NETWORK_PERMISSION_HOME } from '../sync/host-words.ts';
import { Button } from '../ui/Button.tsx';
import { Alert } from '../ui/Message.tsx';
import type { DiscoveryCandidate, DiscoveryResult } from '../veverer/instruments/feed-records.ts';
import { asNmeaDiscoveryResult } from '../veverer/instruments/inventory-checks.ts';
import {
  refusedConnectionsSentence,
  searchedNetworksSentence,
  searchStoppedSentence,
  DISCOVERY as WORDS,
} from '../veverer/position/nmea/discovery-words.ts';
import { NMEA_SETTINGS } from '../veverer/position/nmea/nmea-copy.ts';
import { FeedNote } from './FeedNote.tsx';
import { FoundCandidate } from './FoundCandidate.tsx';
import { candidateKey, severalSendPositions } from './found-candidates.ts';
import { SIGNALK_WORDS } from './signalk-words.ts';

type Search =
  | { phase: 'idle' | 'searching' }
  | { phase: 'done'; result: DiscoveryResult }
  | { phase: 'failed'; sentence: string };

interface FindInstrumentsProps {
  bridge: Pick<NmeaBridge, 'discover' | 'stopDiscovery'>;
  /** Fills in the fields; nothing is used yet. */
  onChoose(candidate: DiscoveryCandidate): void;
}

/** Searches the network once, when the user asks for it. */
export function FindInstruments({ bridge, onChoose }: FindInstrumentsProps) {
  const { search, start, stop } = useInstrumentSearch(bridge);
  return (
    <section className="mirl-feed-part" aria-label={WORDS.heading}>
      <h4 className="mirl-feed-heading">{WORDS.heading}</h4>
      <FeedNote>{WORDS.intro}</FeedNote>
      {search.phase === 'searching' ? (
        <>
          <p role="status">{WORDS.searching}</p>
          <Button look="outline" onClick={stop}>
            {WORDS.stop}
          </Button>
        </>
      ) : (
        <Button look="outline" onClick={start}>
          {search.phase === 'idle' ? WORDS.start : WORDS.again}
        </Button>
      )}
      {search.phase === 'failed' && <Alert>{search.sentence}</Alert>}
      {search.phase === 'done' && <SearchResult result={search.result} onChoose={onChoose} />}
    </section>
  );
}

function useInstrumentSearch({ discover, stopDiscovery }: FindInstrumentsProps['bridge']) {
  const [search, setSearch] = useState<Search>({ phase: 'idle' });
  const isRunning = useRef(false);
  const stop = () => void stopDiscovery?.().catch(() => {});
  useEffect(
    () => () => {
      if (isRunning.current) void stopDiscovery?.().catch(() => {});
    },
    [stopDiscovery],
  );
  const start = async () => {
    if (!discover || isRunning.current) return;
    isRunning.current = true;
    setSearch({ phase: 'searching' });
    const answer = await discover().catch(() => null);
    isRunning.current = false;
    const result = answer?.status === 'ok' ? asNmeaDiscoveryResult(answer.value) : null;
    const isBusy = answer?.status === 'error' && answer.code === 'busy';
    setSearch(
      result
        ? { phase: 'done', result }
        : { phase: 'failed', sentence: isBusy ? WORDS.busy : WORDS.failed },
    );
  };
  return { search, start, stop };
}

function SearchResult({
  result,
  onChoose,
}: { result: DiscoveryResult } & Pick<FindInstrumentsProps, 'onChoose'>) {
  const [chosen, setChosen] = useState<string | null>(null);
  const { networks, ended, notChecked, candidates, refusedByThisMachine } = result;
  const has = (kind: DiscoveryCandidate['kind']) =>
    candidates.some((candidate) => candidate.kind === kind);
  return (
    <>
      <FeedNote>{searchedNetworksSentence(networks)}</FeedNote>
      {ended !== 'complete' && <FeedNote>{searchStoppedSentence(ended, notChecked)}</FeedNote>}
      {severalSendPositions(result) && <Alert>{WORDS.morePositionSources}</Alert>}
      {candidates.length === 0 && <p>{WORDS.nothingFound}</p>}
      {candidates.length === 0 && refusedByThisMachine > 0 && (
        <p>{refusedConnectionsSentence(LOCAL_NETWORK_PERMISSION_HOME[readDesktopPlatform()])}</p>
      )}
      {has('tcp') && <FeedNote>{NMEA_SETTINGS.unauthenticated}</FeedNote>}
      {has('signalk') && <FeedNote>{SIGNALK_WORDS.unauthenticated}</FeedNote>}
      {candidates.length > 0 && <p>{WORDS.chooseLead}</p>}
      <ul className="mirl-feed-list">
        {candidates.map((candidate) => {
          const key = candidateKey(candidate);
          return (
            <FoundCandidate
              key={key}
              candidate={candidate}
              searchMs={result.durationMs}
              isChosen={key === chosen}
              onChoose={() => {
                setChosen(key);
                onChoose(candidate);
              }}
            />
          );
        })}
      </ul>
    </>
  );
}
