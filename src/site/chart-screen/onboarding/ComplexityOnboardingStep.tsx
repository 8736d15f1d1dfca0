/*
 * Lets the reader pick how much detail the chart draws. The pick lives in local state while the
 * radio buttons are tried, and reaches the stored preference only when Continue is pressed, after
 * which the parent is told that the step is done.
 */
import { useState } from 'react';
import { COMPLEXITY_COPY, COMPLEXITY_LEVELS } from '../../preferences/chart-detail.ts';
import { writePreference } from '../../preferences/preference-store.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { Button } from '../../ui/Button.tsx';
import { GateDialog } from '../gates/GateDialog.tsx';
import './onboarding.css';
import { COMPLEXITY_STEP_COPY as WORDS } from './onboarding-words.ts';

/**
 * The preference's own fallback is both the level chosen at the start and the one that carries the
 * tag, so the two can't drift apart.
 */
const RECOMMENDED = PREFERENCES.complexity.fallback;

/** How much of the chart is drawn. */
export function ComplexityOnboardingStep({ onDone }: { onDone(): void }) {
  const [chosen, setChosen] = useState(RECOMMENDED);
  return (
    <GateDialog
      eyebrow={WORDS.eyebrow}
      title={WORDS.title}
      footer={
        <Button
          onClick={() => {
            // Written also when nothing was changed, and before `onDone`, so that the level is
            // stored by the time the parent moves on.
            writePreference(PREFERENCES.complexity, chosen);
            onDone();
          }}
        >
          {WORDS.continueAction}
        </Button>
      }
    >
      <p>{WORDS.subtitle}</p>
      <fieldset className="mirl-detail-levels" aria-label={WORDS.title}>
        {COMPLEXITY_LEVELS.map((level) => (
          <label key={level} className="mirl-detail-level">
            <input
              type="radio"
              name="detail"
              checked={level === chosen}
              onChange={() => setChosen(level)}
            />
            <strong>
              {COMPLEXITY_COPY[level].label}
              {level === RECOMMENDED && <small>{WORDS.recommendedTag}</small>}
            </strong>
            <span>{COMPLEXITY_COPY[level].summary}</span>
          </label>
        ))}
      </fieldset>
      <p>{WORDS.hazardFloor}</p>
      <p>{WORDS.reversible}</p>
    </GateDialog>
  );
}
