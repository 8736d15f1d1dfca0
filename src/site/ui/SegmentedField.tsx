/*
 * Draws a radio group out of buttons, with the chosen value held by the caller. Clicks go through
 * a check before they reach onChange, while arrow keys only move the focus and leave the value as
 * it is. The arrow handler sits on the group and finds its segments in the DOM, so it needs no
 * refs or state.
 */
import type { KeyboardEvent, ReactNode } from 'react';
import { classes } from './classes.ts';
import './SegmentedField.css';

export interface SegmentOption<Value extends string> {
  value: Value;
  label: string;
}

const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

/** One choice of two to four, all in sight. */
export function SegmentedField<Value extends string>({
  label,
  options,
  value,
  onChange,
  caption,
  busy = false,
  unavailableValues = [],
}: {
  label: string;
  options: readonly SegmentOption<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  caption?: ReactNode;
  busy?: boolean;
  unavailableValues?: readonly Value[];
}) {
  // An unavailable segment is only aria-disabled, so it can still be focused and clicked; this
  // check is what drops the click. Pressing the chosen segment again reports nothing either.
  const choose = (chosen: Value) => {
    if (chosen !== value && !unavailableValues.includes(chosen)) onChange(chosen);
  };
  return (
    <div className="mirl-segmented-field">
      <div className="mirl-segmented" role="radiogroup" aria-label={label} onKeyDown={moveFocus}>
        {options.map((option) => {
          const off = unavailableValues.includes(option.value);
          return (
            // biome-ignore lint/a11y/useSemanticElements: a segment keeps the looks and size of a button
            <button
              key={option.value}
              type="button"
              role="radio"
              aria-checked={option.value === value}
              aria-disabled={off || undefined}
              disabled={busy}
              className={classes(
                'mirl-segment',
                option.value === value && 'mirl-segment-on',
                off && 'mirl-segment-off',
              )}
              onClick={() => choose(option.value)}
            >
              {option.label}
            </button>
          );
        })}
      </div>
      {caption && <p className="mirl-segmented-caption">{caption}</p>}
    </div>
  );
}

/** Arrow keys go from segment to segment, around the ends; Space or Enter chooses. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  // Other keys leave here before preventDefault, so Tab, Space and Enter keep their usual effect.
  const step = STEPS[event.key];
  if (!step) return;
  const segments = [...event.currentTarget.querySelectorAll<HTMLElement>('[role=radio]')];
  const at = segments.findIndex((segment) => segment.matches(':focus'));
  event.preventDefault();
  // Adding the length keeps the index from going negative: with three segments, left from the
  // first gives (0 - 1 + 3) % 3 = 2, the last, and right from the last gives (2 + 1 + 3) % 3 = 0.
  segments[(at + step + segments.length) % segments.length]?.focus();
}
