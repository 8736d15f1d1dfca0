/*
 * Lets the user start one network search, stop it, and pick a result to carry into the settings
 * form. The search state lives in the InstrumentSearch passed in, and its phase decides what is
 * drawn: a status with a stop button, a start or repeat button, a failure sentence, or the
 * results. Picking a row marks it in the search first and then hands the same candidate to the
 * caller.
 */
import { readDesktopPlatform } from '../../desktop-bridge/desktop-bridge.ts';
import type { DiscoveryCandidate, DiscoveryResult } from '../../instruments/feeds/feed-records.ts';
import { LOCAL_NETWORK_PERMISSION_HOME } from '../../instruments/feeds/network-permission.ts';
import { NMEA_SETTINGS } from '../../instruments/feeds/nmea-words.ts';
import { Button } from '../ui/Button.tsx';
import { Alert } from '../ui/Message.tsx';
import {
  refusedConnectionsSentence,
  searchedNetworksSentence,
  searchStoppedSentence,
  DISCOVERY as WORDS,
} from './discovery-words.ts';
import { FeedNote } from './FeedNote.tsx';
import { FoundCandidateRow } from './FoundCandidateRow.tsx';
import { candidateKey, severalPositionSources } from './found-candidates.ts';
import { SIGNALK_WORDS } from './signalk-words.ts';
import type { InstrumentSearch } from './use-instrument-search.ts';

interface FindInstrumentsProps {
  search: InstrumentSearch;
  /** Fills the form with what was found; the user still has to apply it. */
  onChoose(candidate: DiscoveryCandidate): void;
}

/** Searches the network once, when the user asks for it. */
export function FindInstruments({ search: instruments, onChoose }: FindInstrumentsProps) {
  const { search, start, stop, choose } = instruments;
  // One press has two effects: the search remembers the pick, so the row can be marked, and the
  // caller receives the candidate for its fields. Passing onChoose straight to the rows would fill
  // the form but leave no row marked.
  const take = (candidate: DiscoveryCandidate) => {
    choose(candidate);
    onChoose(candidate);
  };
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
      {search.phase === 'done' && <FindInstrumentsResults {...search} onChoose={take} />}
    </section>
  );
}

/**
 * Receives the finished search spread into props, so result and chosen come from the 'done' phase
 * alone. chosen holds a candidate key, or null while nothing is picked.
 */
function FindInstrumentsResults({
  result,
  chosen,
  onChoose,
}: { result: DiscoveryResult; chosen: string | null } & Pick<FindInstrumentsProps, 'onChoose'>) {
  // The count of refused connections matters here only when the list is empty: with one candidate
  // found and three refusals, the permission hint stays hidden.
  const { networks, ended, notChecked, candidates, refusedByThisMachine } = result;
  // Asks whether a kind occurs at all, so each warning appears once above the list, however many
  // sources of that kind were found.
  const has = (kind: DiscoveryCandidate['kind']) =>
    candidates.some((candidate) => candidate.kind === kind);
  return (
    <>
      <FeedNote>{searchedNetworksSentence(networks)}</FeedNote>
      {ended !== 'complete' && <FeedNote>{searchStoppedSentence(ended, notChecked)}</FeedNote>}
      {severalPositionSources(result) && <Alert>{WORDS.morePositionSources}</Alert>}
      {candidates.length === 0 && <p>{WORDS.nothingFound}</p>}
      {candidates.length === 0 && refusedByThisMachine > 0 && (
        <p>{refusedConnectionsSentence(LOCAL_NETWORK_PERMISSION_HOME[readDesktopPlatform()])}</p>
      )}
      {has('tcp') && <FeedNote>{NMEA_SETTINGS.unauthenticated}</FeedNote>}
      {has('signalk') && <FeedNote>{SIGNALK_WORDS.unauthenticated}</FeedNote>}
      {candidates.length > 0 && <p>{WORDS.chooseLead}</p>}
      <ul className="mirl-feed-list">
        {candidates.map((candidate) => {
          // The same key identifies the row to React and is compared with chosen, so the marking
          // follows the candidate and not its place in the list.
          const key = candidateKey(candidate);
          return (
            <FoundCandidateRow
              key={key}
              candidate={candidate}
              searchMs={result.durationMs}
              isChosen={key === chosen}
              onChoose={() => onChoose(candidate)}
            />
          );
        })}
      </ul>
    </>
  );
}
