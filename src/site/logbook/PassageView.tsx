/*
 * Shows one passage in full: title, figures, a button to fit it on the chart, and below them
 * either its details or the editor it is given. It keeps no state and reports each press to its
 * caller. The details leave out what the passage lacks, and the timeline draws its segments as
 * bars placed by their share of the whole time.
 */
import type { ReactNode } from 'react';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { Button } from '../ui/Button.tsx';
import { IconButton } from '../ui/IconButton.tsx';
import styles from './Logbook.module.css';
import {
  accuracyText,
  passageStatsLine,
  passageTimeline,
  passageTitle,
  timelineEnds,
} from './passage-figures.ts';
import type { PassageSummary } from './passage-summary.ts';
import { gapsLine, PASSAGE_LOG as WORDS } from './passage-words.ts';

/** One passage in full; an editor takes the place of its notes. */
export function PassageView({
  passage,
  editor,
  onFit,
  onEdit,
  onBack,
}: {
  passage: PassageSummary;
  /**
   * An empty value such as null means reading: the pencil appears and the details are drawn. With
   * an editor both are gone, so the form cannot be opened twice.
   */
  editor: ReactNode;
  onFit(): void;
  onEdit(): void;
  onBack(): void;
}) {
  const title = passageTitle(passage);
  return (
    <article className={styles.view} data-passage={passage.id} data-testid="chart.passage">
      <header>
        <div>
          <p className={styles.eyebrow}>{WORDS.viewEyebrow}</p>
          <h3>{title}</h3>
        </div>
        {!editor && (
          <IconButton icon="square.and.pencil" label={WORDS.editName(title)} onClick={onEdit} />
        )}
        <IconButton icon="xmark" label={WORDS.back} onClick={onBack} />
      </header>
      <div className={styles.head}>
        <p className={styles.stats}>{passageStatsLine(passage)}</p>
        <Button look="outline" aria-label={WORDS.fitName} onClick={onFit}>
          {WORDS.fit}
        </Button>
      </div>
      <p className={styles.note}>{WORDS.chartNote}</p>
      {editor || <Details passage={passage} />}
    </article>
  );
}

function Details({ passage }: { passage: PassageSummary }) {
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const { accuracy } = passage.track;
  const gaps = gapsLine(passage);
  // Notes of nothing but spaces or line breaks get no heading. The others are shown as written,
  // untrimmed.
  const notes = (['captainNotes', 'weatherNotes', 'generalNotes'] as const).filter(
    (name) => passage.metadata[name].trim() !== '',
  );
  return (
    <>
      <PassageTimeline passage={passage} />
      {notes.map((name) => (
        <section key={name}>
          <h4 className={styles.eyebrow}>{WORDS[name]}</h4>
          <p className={styles.written}>{passage.metadata[name]}</p>
        </section>
      ))}
      {accuracy && (
        <section>
          <h4 className={styles.fact}>FIX ACCURACY · {accuracyText(accuracy, units)}</h4>
          <p className={styles.note}>{WORDS.accuracyNote}</p>
        </section>
      )}
      {gaps && (
        <section>
          <h4 className={styles.fact}>{gaps}</h4>
          <p className={styles.note}>{WORDS.gapsNote}</p>
        </section>
      )}
    </>
  );
}

function PassageTimeline({ passage }: { passage: PassageSummary }) {
  const segments = passageTimeline(passage);
  // Without segments there is neither a bar nor its start and end to show.
  if (segments.length === 0) return null;
  const { start, end } = timelineEnds(passage);
  // Whatever is not `recorded` counts as a break, whichever kind it is.
  const breaks = segments.filter(({ kind }) => kind !== 'recorded').length;
  // The bar is an image to a screen reader, so its breaks are told in words. Three segments with
  // one unrecorded give ", 1 break in the record"; with no breaks nothing is added.
  const told = breaks > 0 ? `, ${breaks} ${breaks === 1 ? 'break' : 'breaks'} in the record` : '';
  // `from` and `to` are fractions of the whole width: 0.25 to 0.75 gives left 25% and width 50%.
  // `from` is also the key, so no two segments may start at the same place.
  return (
    <section className={styles.timeline}>
      <h4 className={styles.eyebrow}>{WORDS.timeline}</h4>
      <div role="img" aria-label={`${start} to ${end}${told}`}>
        {segments.map(({ kind, from, to }) => (
          <span
            key={from}
            data-kind={kind}
            style={{ left: `${from * 100}%`, width: `${(to - from) * 100}%` }}
          />
        ))}
      </div>
      <p>
        <span>{start}</span>
        <span>{end}</span>
      </p>
    </section>
  );
}
