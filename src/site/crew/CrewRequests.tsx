/*
 * Shows each request with its full consent text and takes the answer. Accepting reports the id at
 * once, whereas declining first swaps the buttons for a question, and only its confirmation calls
 * `onDecline`. The parent owns the list, so an answered request stays until `requests` comes
 * without it.
 */
import { useState } from 'react';
import { Button } from '../ui/Button.tsx';
import { classes } from '../ui/classes.ts';
import { Alert } from '../ui/Message.tsx';
import { Question } from '../ui/Question.tsx';
import { parseBoldMarkup } from './bold-markup.ts';
import { CrewSection } from './CrewSection.tsx';
import styles from './crew.module.css';
import {
  CONSENT_TEXT_VERSION,
  cannotSeeParagraph,
  givenNameLine,
  inviteBodyParagraphs,
  inviteEyebrow,
  inviteTitle,
  statsParagraph,
  ANSWER_WORDS as WORDS,
} from './crew-consent-words.ts';
import type { CrewConnection } from './crew-records.ts';

/** Whoever wants to record this user as crew, with all that a yes would mean. */
export function CrewRequests({
  requests,
  onAccept,
  onDecline,
  busy,
  refusal,
}: {
  requests: readonly CrewConnection[];
  onAccept(id: string): void;
  onDecline(id: string): void;
  /**
   * Ids of requests with an answer under way; both buttons of such a request are disabled.
   */
  busy: readonly string[];
  refusal: string | undefined;
}) {
  // Holds one id, so asking about a second request puts the first one back to its buttons.
  const [decliningId, setDeclining] = useState<string | null>(null);
  // Has to follow `useState`, since hooks must run on every render. With no requests the `refusal`
  // is not shown here either.
  if (requests.length === 0) return null;
  return (
    <CrewSection heading={inviteEyebrow} isUrgent>
      <Alert>{refusal}</Alert>
      {requests.map(({ id, counterpartLabel }) => (
        <article key={id} className={styles.request}>
          <h3>{inviteTitle('')}</h3>
          {counterpartLabel && (
            <p className={styles.given}>
              {givenNameLine} <bdi>{counterpartLabel}</bdi>
            </p>
          )}
          {inviteBodyParagraphs('').map((paragraph) => (
            <Disclosed key={paragraph} paragraph={paragraph} />
          ))}
          {decliningId === id ? (
            <Question
              title={WORDS.declineTitle}
              keep={WORDS.declineCancel}
              act={WORDS.declineConfirm}
              onKeep={() => setDeclining(null)}
              onAct={() => {
                // Closes the question first, so the request shows its buttons again, disabled once
                // `busy` names it.
                setDeclining(null);
                onDecline(id);
              }}
            >
              {WORDS.declineText}
            </Question>
          ) : (
            <div className={styles.actions}>
              <Button disabled={busy.includes(id)} onClick={() => onAccept(id)}>
                {WORDS.accept}
              </Button>
              <Button look="outline" disabled={busy.includes(id)} onClick={() => setDeclining(id)}>
                {WORDS.decline}
              </Button>
            </div>
          )}
          <small className={styles.note}>{CONSENT_TEXT_VERSION}</small>
        </article>
      ))}
    </CrewSection>
  );
}

function Disclosed({ paragraph }: { paragraph: string }) {
  // Only whether a key came back matters here, as both values get the same style. The match is on
  // the whole text, so a paragraph that differs by one character from the constant is not set off.
  const key = keyForParagraph(paragraph);
  return (
    <p className={classes(key && styles.setOff)}>
      {parseBoldMarkup(paragraph).map(({ text, strong }) =>
        strong ? <strong key={text}>{text}</strong> : text,
      )}
    </p>
  );
}

/** The two paragraphs that nobody should pass over. */
const keyForParagraph = (paragraph: string): 'stats' | 'cannotSee' | undefined =>
  paragraph === statsParagraph
    ? 'stats'
    : paragraph === cannotSeeParagraph
      ? 'cannotSee'
      : undefined;
