/*
 * Draws one passage in the list: its track as a button, its title with the buttons to edit and
 * delete, its figures and an excerpt of its notes. The row does not decide whether its delete
 * question is open; it reports the wish through `onAsk` and gets `isAsking` back, so the list can
 * keep one question open at a time. A confirmed deletion runs through `onRemove`, whose rejection
 * turns into a message inside the question.
 */
import { useState } from 'react';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { Alert } from '../ui/Message.tsx';
import { Question } from '../ui/Question.tsx';
import styles from './Logbook.module.css';
import { accuracyText, notesPreview, passageStatsLine, passageTitle } from './passage-figures.ts';
import type { PassageSummary } from './passage-summary.ts';
import { boatLine, gapsLine, PASSAGE_LOG as WORDS } from './passage-words.ts';
import { TrackFlag } from './TrackFlag.tsx';
import { PREVIEW } from './track-drawing.ts';

export function LogbookRow({
  passage,
  place,
  count,
  isAsking,
  onOpen,
  onAsk,
  onRemove,
}: {
  passage: PassageSummary;
  /** The row's number, from 1, among so many. */
  place: number;
  /**
   * The length of the whole list. Rows out of sight are not in the document, so a screen reader
   * could not count them itself and is told by `aria-setsize`.
   */
  count: number;
  isAsking: boolean;
  /**
   * False from the picture, which opens the passage for reading; true from the pencil, which opens
   * its form at once.
   */
  onOpen(toEdit: boolean): void;
  onAsk(asks: boolean): void;
  /**
   * Must reject when the deletion fails, as the question shows its refusal on nothing else.
   */
  onRemove(): Promise<void>;
}) {
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const title = passageTitle(passage);
  const { accuracy } = passage.track;
  return (
    <li className={styles.row} aria-posinset={place} aria-setsize={count} data-passage={passage.id}>
      <button
        type="button"
        className={`mirl-focus ${styles.preview}`}
        aria-label={WORDS.openName(title)}
        onClick={() => onOpen(false)}
      >
        <PassagePreview passage={passage} />
      </button>
      <header>
        <h3>{title}</h3>
        <IconButton
          icon="square.and.pencil"
          label={WORDS.editName(title)}
          onClick={() => onOpen(true)}
        />
        <IconButton
          icon="trash"
          isDestructive
          label={WORDS.deleteName(title)}
          onClick={() => onAsk(true)}
        />
      </header>
      {isAsking && <DeleteQuestion onKeep={() => onAsk(false)} onRemove={onRemove} />}
      <p className={styles.stats}>{passageStatsLine(passage)}</p>
      <Facts
        facts={[
          boatLine(passage),
          accuracy && `FIX ACCURACY · ${accuracyText(accuracy, units)}`,
          gapsLine(passage),
        ]}
      />
      <p className={styles.excerpt}>{notesPreview(passage)}</p>
    </li>
  );
}

/**
 * Null facts drop out before drawing. The text itself is the key, so two facts of one row must not
 * read the same.
 */
const Facts = ({ facts }: { facts: (string | null)[] }) =>
  facts.filter(Boolean).map((fact) => (
    <p key={fact} className={styles.fact}>
      {fact}
    </p>
  ));

function DeleteQuestion({ onKeep, onRemove }: { onKeep(): void; onRemove(): Promise<void> }) {
  // Lives as long as the question does: closing it and asking again starts without the message.
  // After a success nothing is reset here, because the list takes the question away.
  const [isRefused, setRefused] = useState(false);
  return (
    <Question
      title={WORDS.deleteQuestion}
      keep={WORDS.cancel}
      act={WORDS.delete}
      onKeep={onKeep}
      onAct={() => void onRemove().catch(() => setRefused(true))}
    >
      {WORDS.deleteNote}
      <Alert>{isRefused && WORDS.refused}</Alert>
    </Question>
  );
}

function PassagePreview({ passage }: { passage: PassageSummary }) {
  // The path and both flags are given in the units of this box. The drawing scales with the
  // button, but `non-scaling-stroke` keeps the line equally thick at every size.
  const { width, height, flagSize } = PREVIEW;
  // Without `ends` the path is drawn with no flags.
  const { preview, ends } = passage.track;
  return (
    <>
      <svg viewBox={`0 0 ${width} ${height}`} aria-hidden="true">
        <path className={styles.track} d={preview} vectorEffect="non-scaling-stroke" />
        {ends && (
          <>
            <TrackFlag kind="start" size={flagSize} {...ends.start} className={styles.flag} />
            <TrackFlag kind="finish" size={flagSize} {...ends.finish} className={styles.flag} />
          </>
        )}
      </svg>
      <small>{WORDS.routeOnly}</small>
    </>
  );
}
