import { timeZoneAt } from '../../lib/clock-time.ts';
import { hazardEnd, hazardState, isShortFuse } from './hazard-state.ts';
import type { AttributedText, NwsHazard } from './hazards.ts';
import styles from './weather.module.css';
import { momentText } from './weather-times.ts';
import { HAZARD_STATE_WORDS, WARNINGS_WORDS, WEATHER_WORDS } from './weather-words.ts';

/** One warning as it was issued, and whether it holds. */
export function HazardCard({ hazard, now }: { hazard: NwsHazard; now: number }) {
  const state = hazardState(hazard, now);
  const { word, note } = HAZARD_STATE_WORDS[state];
  const isMoving = isShortFuse(hazard);
  const { sent, headline, details, instruction } = hazard;
  return (
    <article className={styles.hazard} data-state={state} data-short-fuse={isMoving || undefined}>
      <header>
        <h4>{hazard.event.text}</h4>
        <span className={styles.state}>{word}</span>
      </header>
      <p className={styles.clock}>
        {WARNINGS_WORDS.issued(sent === null ? null : momentText(sent, now))} ·{' '}
        {endWords(hazard, now)}
      </p>
      {note && <p>{note}</p>}
      {isMoving && <p>{WARNINGS_WORDS.shortFuse}</p>}
      {headline && <AttributedQuote quote={headline} />}
      {details && <AttributedQuote quote={details} />}
      {instruction && (
        <div className={styles.advice}>
          <AttributedQuote quote={instruction} />
        </div>
      )}
    </article>
  );
}

/** A message that ran out says until when it counted, not when the hazard would have ended. */
function endWords(hazard: NwsHazard, now: number): string {
  const { code, ends, expires } = hazard;
  const end = hazardEnd(hazard);
  if (end === null) return WARNINGS_WORDS.noEnd;
  const isOfMessage = (code?.ends ?? ends) === null;
  // The office writes its own times below, in the zone of its waters.
  const clock = (time: number) => `${momentText(time, now)} ${timeZoneAt(time)}`;
  if (expires !== null && (isOfMessage || (expires <= now && now < end))) {
    return WARNINGS_WORDS.currentUntil(clock(expires));
  }
  return WARNINGS_WORDS.inForceUntil(clock(end));
}

const AttributedQuote = ({ quote }: { quote: AttributedText }) => (
  <figure className={styles.quote}>
    <blockquote>{quote.text}</blockquote>
    <figcaption>{quote.attributedTo || WEATHER_WORDS.unknownSender}</figcaption>
  </figure>
);
