/*
 * Lists the sources that were found automatically and lets the user pick, pin, leave out or put
 * back each one, or turn automatic use on and off. The inventory comes in through a subscription,
 * with one question at the start for what was known before. Changes of the mode run one after
 * another through a queue; each reads the current mode from the bridge, asks for the change and
 * reports the resulting mode to the parent through onMode. The section keeps no mode of its own.
 */
import { useEffect, useRef, useState } from 'react';
import type { BridgeResult, NmeaBridge } from '../../desktop-bridge/desktop-bridge.ts';
import type {
  InstrumentMode,
  NmeaInventory,
  NmeaSource,
} from '../../instruments/feeds/feed-records.ts';
import { NOT_SAVED } from '../../instruments/feeds/found-words.ts';
import { asInstrumentMode, asNmeaInventory } from '../../instruments/feeds/inventory-checks.ts';
import { NMEA_SETTINGS as WORDS } from '../../instruments/feeds/nmea-words.ts';
import { answerOf } from '../position/sources/core-feed.ts';
import { Button } from '../ui/Button.tsx';
import { Alert } from '../ui/Message.tsx';
import { FeedNote } from './FeedNote.tsx';
import { FoundSource } from './FoundSource.tsx';
import type { NetworkLook } from './use-network-look.ts';

interface AutomaticSourcesSectionProps {
  bridge: NmeaBridge;
  /** Null while it is not known. */
  mode: InstrumentMode | null;
  /**
   * When null, a plain button to look again stands in for the network search.
   */
  look: NetworkLook | null;
  onMode(mode: InstrumentMode): void;
  onPin(source: NmeaSource): void;
}

/** What the application has found on the boat by itself, and what the user lets it use. */
export function AutomaticSourcesSection({
  bridge,
  mode,
  look,
  onMode,
  onPin,
}: AutomaticSourcesSectionProps) {
  const inventory = useInventory(bridge);
  const { change, problem } = useModeChanges(bridge, onMode);
  const isAutomatic = mode?.mode === 'automatic';
  // The list of exclusions is sent whole, so it is built on the mode just read and not on the mode
  // prop, which may be behind.
  const leaveOut = (id: string) =>
    change((known) => bridge.setMode?.({ mode: known.mode, excluded: [...known.excluded, id] }));
  const putBack = (id: string) =>
    change(async (known) => {
      const excluded = known.excluded.filter((other) => other !== id);
      // Awaited before looking again, so that the new look starts after the request to lift the
      // exclusion has been answered.
      const answer = await bridge.setMode?.({ mode: known.mode, excluded });
      // Not waited for: the change is reported without the outcome of the look.
      void answerOf(bridge.lookAgain?.());
      return answer;
    });
  return (
    <>
      <FeedNote>{WORDS.automaticIntro}</FeedNote>
      {!isAutomatic && (
        <>
          <p>{mode?.mode === 'off' ? WORDS.automaticOff : WORDS.automaticPinned}</p>
          <Button
            onClick={() =>
              change(({ excluded }) => bridge.setMode?.({ mode: 'automatic', excluded }))
            }
          >
            {WORDS.automaticUse}
          </Button>
        </>
      )}
      <Alert>{problem}</Alert>
      <h4 className="mirl-feed-heading">{WORDS.automaticFoundHeading}</h4>
      {!inventory?.sources.length && <p>{WORDS.automaticNothingYet}</p>}
      <ul className="mirl-feed-list">
        {inventory?.sources.map((source) => (
          <FoundSource
            key={source.id}
            source={source}
            inventory={inventory}
            isAutomatic={isAutomatic}
            onPick={(picked) => change(() => bridge.pick?.({ id: source.id, picked }))}
            onPin={onPin}
            onLeaveOut={() => leaveOut(source.id)}
          />
        ))}
      </ul>
      {mode && mode.excluded.length > 0 && (
        <div className="mirl-feed-part">
          <FeedNote>{WORDS.automaticExcluded}</FeedNote>
          <ul className="mirl-feed-list">
            {mode.excluded.map((id) => (
              <li key={id} className="mirl-feed-left-out">
                <span>{id}</span>
                <Button look="plain" onClick={() => putBack(id)}>
                  {PUT_BACK}
                </Button>
              </li>
            ))}
          </ul>
        </div>
      )}
      {isAutomatic && (
        <>
          <LookForMore look={look} onLookAgain={() => answerOf(bridge.lookAgain?.())} />
          <Button
            look="outline"
            onClick={() => change(({ excluded }) => bridge.setMode?.({ mode: 'off', excluded }))}
          >
            {WORDS.clear}
          </Button>
        </>
      )}
    </>
  );
}

/**
 * Read only when the component renders, by which time the module has been evaluated, so it may
 * stand below its use.
 */
const PUT_BACK = 'PUT BACK';
const CHANGE_FAILED = 'DUDAriva could not change that. Nothing was changed; try again.';

/** The latest that the core process has told of what it found. */
function useInventory(bridge: NmeaBridge): NmeaInventory | null {
  const [inventory, setInventory] = useState<NmeaInventory | null>(null);
  useEffect(() => {
    // Set once the first question's answer is no longer wanted: after any pushed news, which is
    // the later word, or after the cleanup.
    let isPushed = false;
    // Subscribed before asking, so that news arriving while the question is under way isn't
    // missed.
    const end = bridge.subscribeInventory?.((news) => {
      isPushed = true;
      setInventory(asNmeaInventory(news));
    });
    void answerOf(bridge.inventory?.()).then((answer) => {
      if (!isPushed) setInventory(asNmeaInventory(answer));
    });
    // Also keeps an answer that arrives late from a former bridge out of the state.
    return () => {
      isPushed = true;
      end?.();
    };
  }, [bridge]);
  return inventory;
}

/**
 * Gives undefined where the bridge doesn't have the method that is asked for.
 */
type ModeChange = (known: InstrumentMode) => Promise<BridgeResult | undefined> | undefined;

/**
 * Every change begins from the mode as the core process has it once the change before is answered: one
 * that was built on an older or an unread mode would forget what the user has left out.
 */
function useModeChanges(bridge: NmeaBridge, onMode: (mode: InstrumentMode) => void) {
  const [problem, setProblem] = useState<string | null>(null);
  // The tail of the queue; a ref, because it must outlast renders without causing one.
  const lastChange = useRef<Promise<void>>(Promise.resolve());
  const make = async (ask: ModeChange) => {
    // If the mode can't be read, nothing is asked of the bridge, since the exclusions to carry
    // over are unknown.
    const known = asInstrumentMode(await answerOf(bridge.mode?.()));
    // A rejected request becomes undefined and so ends as a failed change, without breaking the
    // queue for the next one.
    const answer = known && (await Promise.resolve(ask(known)).catch(() => undefined));
    const isNotSaved = answer?.status === 'error' && answer.code === 'notSaved';
    const taken = answer?.status === 'ok' ? answer.value : null;
    // After notSaved the error carries no mode, so the one now in force is read again and reported
    // together with the warning. Otherwise only the value of an ok answer counts.
    const mode = asInstrumentMode(isNotSaved ? await answerOf(bridge.mode?.()) : taken);
    if (mode) onMode(mode);
    const failure = mode ? null : CHANGE_FAILED;
    setProblem(isNotSaved ? NOT_SAVED : failure);
  };
  // Leaving out A and then B in quick succession works because B waits: it reads a mode that
  // already excludes A and sends both. Begun at the same time, the second request would drop A.
  const change = (ask: ModeChange) => {
    lastChange.current = lastChange.current.then(() => make(ask));
  };
  return { change, problem };
}

/**
 * A running search disables its button; the status line then tells that it runs, and afterwards
 * what came of it.
 */
function LookForMore({ look, onLookAgain }: { look: NetworkLook | null; onLookAgain(): void }) {
  if (!look)
    return (
      <Button look="outline" onClick={onLookAgain}>
        {WORDS.automaticLookAgain}
      </Button>
    );
  return (
    <>
      <Button look="outline" disabled={look.isRunning} onClick={look.start}>
        {WORDS.automaticLookOnNetwork}
      </Button>
      <p role="status">{look.isRunning ? WORDS.automaticLooking : look.said}</p>
    </>
  );
}
