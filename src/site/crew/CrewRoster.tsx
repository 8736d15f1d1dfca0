/*
 * Lists the crew connections in one section for each entry of `CREW_SIDES`, followed by a section
 * on what crew can see. `RosterSection` picks out and counts its side's connections, and
 * `ConnectionRow` asks before it ends one. The confirmed id goes up through `onWithdraw`, and the
 * row goes only when new `connections` arrive.
 */
import { useState } from 'react';
import { Button } from '../ui/Button.tsx';
import { Alert } from '../ui/Message.tsx';
import { Question } from '../ui/Question.tsx';
import { CodeEntry } from './CodeEntry.tsx';
import { CrewSection } from './CrewSection.tsx';
import styles from './crew.module.css';
import { UNNAMED } from './crew-consent-words.ts';
import { CREW_SIDES, type CrewConnection, type CrewSide } from './crew-records.ts';
import { CREW_SIGHT_WORDS, describeLink, ROSTER_WORDS } from './crew-words.ts';

interface RosterProps {
  connections: readonly CrewConnection[];
  onWithdraw(id: string): void;
  /**
   * Ids of connections with a change under way, each disabling the button of its own row.
   */
  busy: readonly string[];
}

/** Everybody this user sails with, and the way to end each link. */
export const CrewRoster = ({ refusal, ...rest }: RosterProps & { refusal: string | undefined }) => (
  <>
    <Alert>{refusal}</Alert>
    {CREW_SIDES.map((side) => (
      <RosterSection key={side} side={side} {...rest} />
    ))}
    <CrewSection heading={CREW_SIGHT_WORDS.heading}>
      <p>{CREW_SIGHT_WORDS.text}</p>
      <p className={styles.note}>{CREW_SIGHT_WORDS.totalsGap}</p>
    </CrewSection>
  </>
);

function RosterSection({ side, connections, onWithdraw, busy }: RosterProps & { side: CrewSide }) {
  const words = ROSTER_WORDS[side];
  const own = connections.filter((connection) => connection.side === side);
  // Pending links are counted but stay in the list: 5 connections with 2 pending give 5 rows and a
  // badge that starts with 2. At 0 there is no badge.
  const waiting = own.filter(({ state }) => state === 'pending').length;
  // Pending links on the other side get the badge without the urgent look, which is kept for the
  // `crew` side.
  return (
    <CrewSection
      heading={words.heading}
      badge={waiting > 0 ? `${waiting} ${words.waiting}` : null}
      isUrgent={side === 'crew' && waiting > 0}
    >
      <p className={styles.note}>{words.note}</p>
      {own.length === 0 && <p>{words.empty}</p>}
      {own.length > 0 && (
        <ul className={styles.rows}>
          {own.map((connection) => (
            <ConnectionRow
              key={connection.id}
              connection={connection}
              isBusy={busy.includes(connection.id)}
              onWithdraw={() => onWithdraw(connection.id)}
            />
          ))}
        </ul>
      )}
      {side === 'crew' && <CodeEntry />}
    </CrewSection>
  );
}

function ConnectionRow({
  connection,
  isBusy,
  onWithdraw,
}: {
  connection: CrewConnection;
  isBusy: boolean;
  onWithdraw(): void;
}) {
  // Kept in each row, so several rows can have their question open at the same time.
  const [isEnding, setEnding] = useState(false);
  const words = ROSTER_WORDS[connection.side];
  const { status, note } = describeLink(connection);
  // Without a label the row shows `UNNAMED`. The label also goes into the button's `aria-label`,
  // since the visible words are the same for every row of a side.
  const label = connection.counterpartLabel;
  return (
    <li className={styles.row}>
      {label ? <strong>{label}</strong> : <em className={styles.note}>{UNNAMED}</em>}
      <span className={styles.standing}>{status}</span>
      {note && <p className={styles.note}>{note}</p>}
      {isEnding ? (
        <Question
          title={words.endTitle}
          keep={words.endCancel}
          act={words.endConfirm}
          onKeep={() => setEnding(false)}
          onAct={() => {
            // Puts the button back before reporting, so it is there to be disabled while the
            // withdrawal runs.
            setEnding(false);
            onWithdraw();
          }}
        >
          {words.endText}
        </Question>
      ) : (
        <Button
          look="outline"
          disabled={isBusy}
          aria-label={`${words.remove}: ${label ?? UNNAMED}`}
          onClick={() => setEnding(true)}
        >
          {words.remove}
        </Button>
      )}
    </li>
  );
}
