/*
 * Drops a mark by one of two ways that end in the same function: a press that is held, or a click
 * without a pointer followed by a question. The standing mark comes from a shared hook, while the
 * button itself remembers what it dropped last. Comparing the two decides whether the result is
 * announced to screen readers.
 */
import { type KeyboardEvent, useState } from 'react';
import { ChromeButton } from '../chart-frame/controls/ChromeButton.tsx';
import { ChromeTooltip } from '../chart-frame/controls/ChromeTooltip.tsx';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { Button } from '../ui/Button.tsx';
import { Dialog } from '../ui/Dialog.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import { useNow } from '../ui/use-now.ts';
import { useMobHold } from '../ui/use-press-and-hold.ts';
import styles from './MobButton.module.css';
import { canBeBettered } from './mob-mark.ts';
import { mobSummary, MOB_WORDS as WORDS } from './mob-words.ts';
import { useManOverboard } from './use-man-overboard.ts';

/** Along the edge of the button, clockwise from the top. */
const EDGE =
  'M22,1.5H30A12.5,12.5 0 0 1 42.5,14V30A12.5,12.5 0 0 1 30,42.5H14A12.5,12.5 0 0 1 1.5,30V14A12.5,12.5 0 0 1 14,1.5Z';

/** Marks where somebody went over board: held for a second, or by keyboard after a question. */
export function MobButton() {
  const { mark: standing, drop } = useManOverboard();
  // Pressed and done are different: a standing mark shows the button as pressed, but as long as
  // the mark can be bettered the button may be held again.
  const isStanding = standing !== null;
  const now = useNow(60_000);
  const isDone = standing !== null && !canBeBettered(standing, now);
  const [isAsking, setAsking] = useState(false);
  const [units] = usePreference(PREFERENCES.distanceUnits);
  // Keeps what `drop` answered, both the mark and the way, as the announcement needs the two
  // together.
  const [made, setMade] = useState<ReturnType<typeof drop> | null>(null);
  // Once the mark is cleared or another has taken its place, the times differ and the announcement
  // goes away. Without any mark, `made` being null settles it.
  const isMade = made !== null && made.mark.droppedAt === standing?.droppedAt;
  // Closes the question first, which changes nothing when the mark came from holding.
  const mark = () => {
    setAsking(false);
    setMade(drop());
  };
  // The edge has a path length of 1, so a progress of 0.25 draws a quarter of it. The button's own
  // `onKeyDown` comes after these handlers and would replace one of the same name.
  const { progress, handlers } = useMobHold(mark, { disabled: isDone });
  return (
    <>
      <ChromeTooltip
        description={WORDS.hint}
        side="leading"
        anchor="bottom"
        nightWatch="mobButton"
        isDone={isStanding}
      >
        {(tipId) => (
          <ChromeButton
            label={WORDS.name}
            describedBy={tipId}
            className={styles.button}
            aria-pressed={isStanding}
            data-testid="chart.mob"
            data-in-reach
            {...handlers}
            onKeyDown={keepToItself}
            // A press by keyboard or by a screen reader has no pointer that could be held.
            onClick={({ detail }) => detail === 0 && !isDone && setAsking(true)}
          >
            {WORDS.face}
            <svg className={styles.progress} viewBox="0 0 44 44" aria-hidden="true">
              <path d={EDGE} pathLength={1} strokeDasharray={`${progress} 1`} />
            </svg>
          </ChromeButton>
        )}
      </ChromeTooltip>
      {/* A region that came with the card would not be read. */}
      <p className="mirl-hidden" role="status">
        {isMade && mobSummary(made.mark, made.way, units)}
      </p>
      {isAsking && <ConfirmMob onMark={mark} onCancel={() => setAsking(false)} />}
    </>
  );
}

/**
 * Asks before marking, as a key press is over at once and cannot show intent the way holding does.
 * Closing the dialog counts as cancelling and drops nothing.
 */
function ConfirmMob({ onMark, onCancel }: { onMark(): void; onCancel(): void }) {
  return (
    <Dialog
      isAlert
      title={WORDS.confirmName}
      onClose={onCancel}
      actions={
        <>
          <Button
            // The key that opened the question may still be down.
            onKeyDown={(event) => event.repeat && event.preventDefault()}
            onClick={onMark}
          >
            {WORDS.mark}
          </Button>
          <Button look="outline" onClick={onCancel}>
            {WORDS.cancel}
          </Button>
        </>
      }
    >
      <p className={styles.question}>
        <SfIcon name="exclamationmark.triangle.fill" size={18} />
        {WORDS.confirmQuestion}
      </p>
    </Dialog>
  );
}

/**
 * Enter and Space press the button, so they must not also reach key handlers further up. Other
 * keys bubble on as usual.
 */
function keepToItself(event: KeyboardEvent): void {
  if (event.key === 'Enter' || event.key === ' ') event.stopPropagation();
}
