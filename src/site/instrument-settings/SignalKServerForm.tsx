/*
 * Takes a Signal K server address, keeps it through the caller, then tries the connection and
 * shows the verdict. The typed text is local state and is read again on each render, which also
 * gives the note on what the browser would do with it. Saving runs in a fixed order: the address
 * must be readable, its reach must not be refused, the caller must keep it, and only then does the
 * check start.
 */
import { useState } from 'react';
import {
  readSignalKAddress,
  type SignalKAddressReading,
  type SignalKServer,
} from '../../instruments/signalk/address.ts';
import { hostClass, signalKReach } from '../../instruments/signalk/reach.ts';
import type { ViewTone } from '../../instruments/window/view-records.ts';
import { Button } from '../ui/Button.tsx';
import { Field, TextInput } from '../ui/Field.tsx';
import { Alert } from '../ui/Message.tsx';
import { checkSignalKServer, type SignalKCheckResult } from './check-signalk-server.ts';
import { FeedNote } from './FeedNote.tsx';
import {
  SIGNALK_ADDRESS_WORDS,
  SIGNALK_CHECK_WORDS,
  SIGNALK_REACH_WORDS,
  SIGNALK_WORDS as WORDS,
} from './signalk-words.ts';

interface SignalKServerFormProps {
  saved: SignalKServer | null;
  /** A server to try, in the fields only. Each new record is put there. */
  found?: SignalKServer | null;
  /** The application decides which servers its pages reach, and the browser does not. */
  inDesktop: boolean;
  /** Whether the browser has a permission for the local network; null while it is not known. */
  localNetworkPermission?: boolean | null;
  /** Answers why a server was not kept, or null. */
  onSave(server: SignalKServer | null): Promise<string | null>;
  takesEffect: string;
  /**
   * Replaces the real connection check, which is the default.
   */
  check?: typeof checkSignalKServer;
}

/**
 * Null means no check has been started since the last reset; 'checking' stands for one still under
 * way.
 */
type Check = { verdict: 'checking' } | SignalKCheckResult | null;

/** The address of a Signal K server, and whether it answers. */
export function SignalKServerForm(props: SignalKServerFormProps) {
  const { saved, found = null, inDesktop, onSave, check = checkSignalKServer } = props;
  const [typed, setTyped] = useState(() => textsOf(saved));
  const [problem, setProblem] = useState<string | null>(null);
  const [checked, setChecked] = useState<Check>(null);
  // Clears the messages of an earlier attempt. Setting checked to null also disowns a check still
  // running, since its outcome will no longer find its own record there.
  const begin = () => {
    setProblem(null);
    setChecked(null);
  };

  // The props as last taken over. Comparing during render, not in an effect, lets React redo the
  // render before the old text is painted.
  const [seen, setSeen] = useState({ saved, found });
  // found is compared by identity, so finding the same address again in a new record refills the
  // fields. saved is compared by host and port, so a fresh but equal object does not overwrite
  // what is being typed.
  if (found !== seen.found || !isSame(saved, seen.saved)) {
    setSeen({ saved, found });
    // A new found server takes precedence over a changed saved one. When saved turns null the text
    // is left alone here; clear empties it itself.
    if (found && found !== seen.found) {
      setTyped(textsOf(found));
      begin();
    } else if (saved) setTyped(textsOf(saved));
  }

  const reading = readSignalKAddress(typed);
  const reach = reachWords(reading, props);
  const save = async () => {
    begin();
    if (!reading.ok) return setProblem(SIGNALK_ADDRESS_WORDS[reading.reason]);
    // A refused address is not handed to onSave at all. One that merely needs permission goes
    // through, with its note still shown.
    if (reach?.refused) return setProblem(reach.words);
    const { server } = reading;
    const failure = await onSave(server);
    if (failure) return setProblem(failure);
    // Shows the address as it was read, which may differ from what was typed.
    setTyped(textsOf(server));
    // A new object for each attempt, used as its identity: if a second save starts before the
    // first check ends, the first outcome finds another record and is dropped.
    const mine: Check = { verdict: 'checking' };
    setChecked(mine);
    const outcome = await check(server, inDesktop);
    // The address may have been corrected meanwhile.
    setChecked((latest) => (latest === mine ? outcome : latest));
  };
  const clear = async () => {
    begin();
    const failure = await onSave(null);
    if (failure) setProblem(failure);
    else setTyped(textsOf(null));
  };

  const result = checked?.verdict === 'checking' ? null : checked;
  return (
    <>
      <Field label={WORDS.hostLabel}>
        {(id) => (
          <TextInput
            id={id}
            value={typed.host}
            placeholder={WORDS.hostHint}
            inputMode="url"
            autoComplete="off"
            spellCheck={false}
            onChange={({ target }) => setTyped({ ...typed, host: target.value })}
          />
        )}
      </Field>
      <Field label={WORDS.portLabel}>
        {(id) => (
          <TextInput
            id={id}
            value={typed.port}
            placeholder={WORDS.portHint}
            inputMode="numeric"
            autoComplete="off"
            onChange={({ target }) => setTyped({ ...typed, port: target.value })}
          />
        )}
      </Field>
      {reach && <FeedNote>{reach.words}</FeedNote>}
      <FeedNote>{WORDS.noRadius}</FeedNote>
      <Alert>{problem}</Alert>
      <Button onClick={save}>{WORDS.save}</Button>
      {saved && (
        <Button look="outline" onClick={clear}>
          {WORDS.clear}
        </Button>
      )}
      <h4 className="mirl-feed-heading">{WORDS.checkHeading}</h4>
      <div className={result ? 'mirl-feed-state' : undefined} data-tone={toneOf(result)}>
        <p role="status">{checkLine(checked, saved)}</p>
        {result?.server?.name && (
          <p>ANSWERED AS {[result.server.name, result.server.version].filter(Boolean).join(' ')}</p>
        )}
      </div>
      <FeedNote>{props.takesEffect}</FeedNote>
    </>
  );
}

const toneOf = (result: SignalKCheckResult | null): ViewTone =>
  !result ? 'quiet' : result.verdict === 'position' ? 'live' : 'alarm';

/**
 * With no check made, a saved server gives an empty status, and no server gives the cleared words.
 */
function checkLine(checked: Check, saved: SignalKServer | null): string | null {
  if (checked?.verdict === 'checking') return WORDS.checking;
  if (checked) return SIGNALK_CHECK_WORDS[checked.verdict];
  return saved ? null : WORDS.cleared;
}

/** What the browser would do with the address; null when it lets the page connect without a word. */
function reachWords(
  reading: SignalKAddressReading,
  { inDesktop, localNetworkPermission }: SignalKServerFormProps,
): { words: string; refused: boolean } | null {
  if (!reading.ok) return null;
  const { server } = reading;
  // An unknown permission (null or undefined) counts as present, so no refusal is shown on the
  // strength of a missing answer.
  const reach = signalKReach(server, {
    secure: globalThis.isSecureContext ?? true,
    hostGates: inDesktop,
    localNetworkPermission: localNetworkPermission ?? true,
  });
  if (reach === 'direct') return null;
  if (reach === 'permission') return { words: SIGNALK_REACH_WORDS.permission, refused: false };
  const { refusedAddress, refusedBrowser } = SIGNALK_REACH_WORDS;
  // Any reach other than direct or permission is a refusal. The host's class decides whether the
  // words put it down to the address or to the browser.
  return {
    words: hostClass(server.host) === 'other' ? refusedAddress : refusedBrowser,
    refused: true,
  };
}

const textsOf = (server: SignalKServer | null) => ({
  host: server?.host ?? '',
  port: server ? String(server.port) : '',
});

/**
 * Two nulls are the same, since both sides give undefined; null and a server differ.
 */
const isSame = (a: SignalKServer | null, b: SignalKServer | null): boolean =>
  a?.host === b?.host && a?.port === b?.port;
