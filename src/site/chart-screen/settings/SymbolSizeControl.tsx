/*
 * Changes one symbol size with two step buttons, a slider and a percentage that resets it. While
 * the slider moves, a pending number drives the display and the stored preference stays put;
 * letting go stores the number and clears the pending one. The buttons skip the pending stage and
 * store at once.
 */
import { useCallback, useId, useState } from 'react';
import { SYMBOL_SCALE_LIMITS } from '../../../portrayal/style/symbol-scale-limits.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import './SymbolSizeControl.css';
import { SYMBOL_SIZE_WORDS } from './settings-words.ts';
import { type SymbolSize, stepSymbolScale } from './symbol-sizes.ts';

const { min, max, standard, sliderStep } = SYMBOL_SCALE_LIMITS;

/** One size of the chart's words and symbols, in steps or by a slider. */
export function SymbolSizeControl({ size: { name, label, preference } }: { size: SymbolSize }) {
  const [kept, keep] = usePreference(preference);
  // The chart is drawn anew for each size, so a slider that still moves only shows its own.
  const [pending, setPending] = useState<number | null>(null);
  // With 100 kept and the slider dragged to 130, pending is 130 and the row shows 130% while 100
  // is still stored. After release pending is null and the kept value shows again, by then 130.
  const percent = pending ?? kept;
  const hint = useId();
  const testId = `settings.symbolSize.${name}`;
  // Used by the buttons. Pending has to be cleared, or a leftover slider value would go on hiding
  // the one just stored.
  const set = (wanted: number) => {
    setPending(null);
    keep(wanted);
  };
  // The browser's own event for a slider that was let go; React's comes with every movement.
  const onLetGo = useCallback(
    (slider: HTMLInputElement) => {
      const commit = () => {
        setPending(null);
        // Reads the slider itself, because this listener outlives single renders and could
        // otherwise hold an outdated pending value.
        keep(slider.valueAsNumber);
      };
      // The listener stays attached across renders as long as keep is the same function; without
      // useCallback, React would detach and attach it again on every movement of the slider.
      slider.addEventListener('change', commit);
      return () => slider.removeEventListener('change', commit);
    },
    [keep],
  );
  // Judged by the number on display, so the hint for assistive technology changes during a drag as
  // well.
  const isStandard = percent === standard;
  return (
    <div className="mirl-symbol-size" data-testid={testId}>
      <span className="mirl-drawer-toggle-label" aria-hidden="true">
        {label.toUpperCase()}
      </span>
      <button
        type="button"
        className="mirl-focus"
        aria-label={`Smaller ${label.toLowerCase()}`}
        disabled={percent <= min}
        data-testid={`${testId}.minus`}
        onClick={() => set(stepSymbolScale(percent, -1))}
      >
        −
      </button>
      <input
        ref={onLetGo}
        type="range"
        min={min}
        max={max}
        step={sliderStep}
        value={percent}
        aria-label={label}
        aria-valuetext={`${percent} percent`}
        data-testid={`${testId}.slider`}
        onChange={({ target }) => setPending(target.valueAsNumber)}
      />
      <button
        type="button"
        className="mirl-focus"
        aria-label={`Larger ${label.toLowerCase()}`}
        disabled={percent >= max}
        data-testid={`${testId}.plus`}
        onClick={() => set(stepSymbolScale(percent, 1))}
      >
        +
      </button>
      <button
        type="button"
        className="mirl-symbol-size-value mirl-focus"
        aria-label={`${label}, ${percent} percent`}
        aria-describedby={hint}
        data-standard={isStandard}
        data-testid={`${testId}.value`}
        onClick={() => set(standard)}
      >
        {percent}%
      </button>
      <span id={hint} hidden>
        {isStandard ? SYMBOL_SIZE_WORDS.atStandard : SYMBOL_SIZE_WORDS.resets}
      </span>
    </div>
  );
}
