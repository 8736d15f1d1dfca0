/*
 * Offers to start a recording, or shows the running one with its time, distance and accuracy and
 * the buttons to pause and stop it. Whether there is an open passage decides between the two bars;
 * the phase then tells paused from recording. The recorder does the work, and the bars call it and
 * read its state back through the logbook context. Stopping passes through a question that works
 * out beforehand whether the passage would be kept. When storing fails, both bars show the trouble
 * with a way to the charts panel.
 */
import { useState } from 'react';
import { formatDistance } from '../../lib/units.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import { nightWatchAttribute } from '../display/night-watch-visibility.ts';
import { useBoatPosition, usePositionFact } from '../position/use-boat-position.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { Button } from '../ui/Button.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import { Question } from '../ui/Question.tsx';
import { useNow } from '../ui/use-now.ts';
import { createDistanceCount } from './distance-count.ts';
import { useLogbook, useOpenPassage } from './logbook-context.tsx';
import { formatClockDuration } from './passage-figures.ts';
import { keepPassage, passageTuningFor, stopPassage } from './passage-model.ts';
import type { PassageRecord } from './passage-record.ts';
import styles from './RecordingBar.module.css';
import {
  readoutRecordedMs,
  recordingSpokenSummary,
  RECORDING_WORDS as WORDS,
} from './recording-words.ts';

const PLATE = `mirl-chrome-interactive ${styles.bar}`;

/** Starts, pauses and ends the recording of a passage, and says how it goes. */
export function RecordingBar() {
  const { phase, failed, recorder } = useLogbook();
  const open = useOpenPassage();
  // The active bar mounts anew for each recording after an idle spell, so its distance count and
  // its open question do not carry over.
  if (open) return <ActiveBar passage={open} />;
  return (
    <div role="status" className={PLATE} data-state="idle" {...nightWatchAttribute('recordingBar')}>
      <button
        type="button"
        className="mirl-focus"
        disabled={phase === 'loading'}
        aria-label={WORDS.startName}
        data-testid="chart.recordStart"
        onClick={() => void recorder.start()}
      >
        <span className={styles.dot} />
        <strong>{WORDS.record}</strong>
        <span className={styles.action}>{WORDS.start}</span>
      </button>
      {failed && <NoRoom text={WORDS.cannotRecord} />}
    </div>
  );
}

function ActiveBar({ passage }: { passage: PassageRecord }) {
  const { phase, failed, recorder } = useLogbook();
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const position = useBoatPosition();
  const hasFix = usePositionFact(position, ({ state, stale }) => state.kind === 'fixed' && !stale);
  // Reads as null when there is no sample, which hides the accuracy.
  const accuracyM = usePositionFact(position, ({ sample }) => sample?.accuracyM ?? null);
  const tier = usePositionFact(position, ({ quality }) => quality?.tier);
  const isPaused = phase === 'paused';
  // Both are needed for time to be counted as received: a good fix that cannot be stored does not
  // qualify.
  const isReceiving = hasFix && !failed;
  // The readout runs by the second while fixes are stored, and by the minute when paused or
  // receiving nothing. The recorder's `aheadMs` is added here and in the stop question, so that
  // both reckon with the same time.
  const now = useNow(isReceiving && !isPaused ? 1000 : 60_000) + recorder.state.get().aheadMs;
  // One counter for the life of the bar, given the passage anew on each render; creating it in the
  // body would lose what it holds between renders.
  const [distanceOf] = useState(createDistanceCount);
  const recordedMs = readoutRecordedMs(passage, now, isReceiving);
  const distanceNm = distanceOf(passage);
  // The last sample can outlive the fix, so its accuracy is withheld once the fix is stale or
  // gone.
  const accuracy = hasFix ? accuracyM : null;
  const [isAsking, setAsking] = useState(false);
  return (
    <div
      role="status"
      className={PLATE}
      data-state={phase}
      data-no-fix={!isPaused && !hasFix}
      data-testid="chart.recording"
      aria-label={recordingSpokenSummary({
        isPaused,
        recordedMs,
        distanceNm,
        hasFix,
        units,
        isSaved: !failed,
        accuracyM: accuracy,
      })}
    >
      {isAsking && (
        <StopQuestion passage={passage} onKeep={() => setAsking(false)} onStop={recorder.stop} />
      )}
      <div className={styles.row}>
        <button
          type="button"
          className="mirl-focus"
          aria-label={isPaused ? WORDS.resume : WORDS.pause}
          onClick={() => void (isPaused ? recorder.resume() : recorder.pause())}
        >
          <SfIcon name={isPaused ? 'play.fill' : 'pause.fill'} size={18} />
        </button>
        <p className={styles.figures} aria-hidden="true">
          {isPaused ? <b>{WORDS.paused}</b> : <span className={styles.dot} />}
          <span>{formatClockDuration(recordedMs)}</span>
          <span>{distanceNm.toFixed(1)} NM</span>
          {!isPaused && !hasFix && <b>{WORDS.noFix}</b>}
          {failed && <b>{WORDS.notSaved}</b>}
          {accuracy !== null && (
            <small data-tier={tier}>±{formatDistance(accuracy, units).toUpperCase()}</small>
          )}
        </p>
        <button
          type="button"
          className="mirl-focus"
          aria-expanded={isAsking}
          data-testid="chart.recordStop"
          onClick={() => setAsking(true)}
        >
          <span className={styles.stopMark} />
          <strong>{WORDS.stop}</strong>
        </button>
      </div>
      {failed && <NoRoom text={WORDS.noRoom} onDiscard={recorder.discard} />}
    </div>
  );
}

/** Why nothing is stored, and what helps. */
function NoRoom({ text, onDiscard }: { text: string; onDiscard?(): Promise<void> }) {
  const { panels } = useChartScreen();
  // Every hook, `useIsOpen` in the condition below included, runs before the first return, so
  // their order stays the same when the charts panel opens.
  const [isAsking, setAsking] = useState(false);
  // The way there has been gone, and needs the room.
  if (useIsOpen(panels, 'charts')) return null;
  // The idle bar passes no `onDiscard`, having no passage to throw away, and so gets neither the
  // button nor this question.
  if (isAsking && onDiscard) {
    return (
      <Question
        title={WORDS.discardQuestion}
        keep={WORDS.keep}
        act={WORDS.discard}
        onKeep={() => setAsking(false)}
        onAct={() => void onDiscard()}
      >
        {WORDS.discardNote}
      </Question>
    );
  }
  return (
    <div className={styles.trouble}>
      <p role="alert">{text}</p>
      <Button look="plain" onClick={() => panels.open('charts')}>
        {WORDS.makeRoom}
      </Button>
      {onDiscard && (
        <Button look="plain" onClick={() => setAsking(true)}>
          {WORDS.discard}
        </Button>
      )}
    </div>
  );
}

function StopQuestion({
  passage,
  onKeep,
  onStop,
}: {
  passage: PassageRecord;
  onKeep(): void;
  onStop(): Promise<void>;
}) {
  // The same tuning goes into ending the passage and into judging it, so both steps measure by the
  // same limits.
  const tuning = passageTuningFor(useBoatPosition().tuning);
  const now = useNow(1000) + useLogbook().recorder.state.get().aheadMs;
  // A trial run on the passage at this moment: its result is used for the wording, and the
  // recording goes on until the user confirms. It is worked out again as `now` advances, so a
  // passage that is too short at first can become one to keep while the question stands.
  const isKept = keepPassage(stopPassage(passage, now, tuning), tuning).keep;
  return (
    <Question
      title={isKept ? WORDS.stopQuestion : WORDS.tooShort}
      keep={WORDS.keep}
      act={isKept ? WORDS.stopAndSave : WORDS.stopAndDiscard}
      actTestId="chart.recordStopConfirm"
      onKeep={onKeep}
      onAct={() => {
        // Closes the question first, without waiting for the recorder. If the bar remains after
        // the stop, it does so without an open question.
        onKeep();
        void onStop();
      }}
    >
      {!isKept && WORDS.tooShortNote}
    </Question>
  );
}
