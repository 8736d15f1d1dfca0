import { type ReactNode, useId, useState } from 'react';
import type { ConsentStatus } from '../../sync/consent-records.ts';
import { Button } from '../../ui/Button.tsx';
import { Card } from '../../ui/Card.tsx';
import { Alert } from '../../ui/Message.tsx';
import { Question } from '../../ui/Question.tsx';
import { Switch } from '../../ui/Switch.tsx';
import styles from './consent.module.css';
import type { Consent } from './use-consent.ts';

export interface ConsentCardWords {
  eyebrow: string;
  switchTitle: string;
  switchSubtitle: string;
  explanation: string;
  unavailable: string;
  withdrawTitle: string;
  withdrawBody: string;
  withdrawConfirm: string;
  withdrawCancel: string;
}

const TRY_AGAIN = 'Try again';
const NOT_ON =
  'It was not turned on: the account could not be reached. Nothing has changed; turn it on once there is a connection.';

/** One kind of sync: what would leave this browser, whether it does, and the switch. */
export function ConsentCard({
  id,
  words,
  details,
  summaries,
  consent,
  questions,
  children,
}: {
  id: string;
  words: ConsentCardWords;
  /** What the user consents to. */
  details: readonly string[];
  summaries: Readonly<Record<ConsentStatus, string>>;
  consent: Consent;
  /** What waits for the user's answer: nobody should have to look for it. */
  questions?: ReactNode;
  /** Shown once the consent is known. */
  children?: ReactNode;
}) {
  const { state, isNotOn, load, grant, withdraw } = consent;
  const heading = useId();
  return (
    <Card id={id} className={styles.card} aria-labelledby={heading}>
      <header>
        <small className={styles.eyebrow}>{words.eyebrow}</small>
        <h3 id={heading}>{words.switchTitle}</h3>
        <p className={styles.note}>{words.switchSubtitle}</p>
      </header>
      {state.kind === 'ready' && state.status !== 'unreadable' && questions}
      <div className={styles.details}>
        <p>
          <strong>{words.explanation}</strong>
        </p>
        {details.map((paragraph) => (
          <p key={paragraph}>{paragraph}</p>
        ))}
      </div>
      <div className={styles.state}>
        {state.kind === 'loading' && <div className={styles.waiting} aria-busy="true" />}
        {state.kind === 'unavailable' && <p>{words.unavailable}</p>}
        {state.kind === 'working' && <p role="status">{state.label}</p>}
        {state.kind === 'failed' && <Alert>{state.message}</Alert>}
        {state.kind !== 'working' && isNotOn && <Alert>{NOT_ON}</Alert>}
        {state.kind === 'ready' && state.status === 'unreadable' && <p>{summaries.unreadable}</p>}
        {(state.kind === 'failed' || (state.kind === 'ready' && state.status === 'unreadable')) && (
          <Button look="outline" onClick={load}>
            {TRY_AGAIN}
          </Button>
        )}
        {state.kind === 'ready' && state.status !== 'unreadable' && (
          <>
            <ConsentSwitch
              isOn={state.status !== 'off'}
              summary={summaries[state.status]}
              words={words}
              onGrant={grant}
              onWithdraw={withdraw}
            />
            {children}
          </>
        )}
      </div>
    </Card>
  );
}

function ConsentSwitch({
  isOn,
  summary,
  words,
  onGrant,
  onWithdraw,
}: {
  isOn: boolean;
  summary: string;
  words: ConsentCardWords;
  onGrant(): void;
  onWithdraw(): void;
}) {
  const [isAsking, setAsking] = useState(false);
  if (!isAsking) {
    return (
      <Switch
        label={words.switchTitle}
        note={summary}
        checked={isOn}
        onChange={() => (isOn ? setAsking(true) : onGrant())}
      />
    );
  }
  return (
    <>
      <p>{summary}</p>
      <Question
        title={words.withdrawTitle}
        keep={words.withdrawCancel}
        act={words.withdrawConfirm}
        onKeep={() => setAsking(false)}
        onAct={onWithdraw}
      >
        {words.withdrawBody}
      </Question>
    </>
  );
}
