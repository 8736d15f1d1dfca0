/*
 * Shows the measurement as a small button in the rail while its card is docked. Pressing it writes
 * docked: false to the measureCard preference and leaves word that the card should take the focus.
 */
import { useId } from 'react';
import { RailPart } from '../chart-frame/RailPart.tsx';
import type { RailClaim } from '../chart-frame/rail-room.ts';
import { nightWatchAttribute } from '../display/night-watch-visibility.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { classes } from '../ui/classes.ts';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import { handFocusTo, takeFocusToChip } from './focus-handoff.ts';
import styles from './Measure.module.css';
import { useMeasure } from './measure-context.tsx';
import { chipName, totalText, MEASURE_WORDS as WORDS } from './measure-words.ts';

const STEPS: RailClaim = [{ rank: 'result', least: 46 }];

/** Stands for the measure card at the chart's edge. */
export function MeasureChip() {
  // The context has no spans while the second point is still awaited; the chip then shows
  // NO_VALUE, and its name leaves the figures out.
  const { state, spans } = useMeasure();
  const [placement, setPlacement] = usePreference(PREFERENCES.measureCard);
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const noteId = useId();
  // Stands after the hooks, because React needs the same hooks in the same order on every render.
  if (state.kind === 'off' || !placement.docked) return null;
  return (
    <RailPart steps={STEPS}>
      {() => (
        <button
          ref={takeFocusToChip}
          type="button"
          className={classes(styles.chip, 'mirl-chrome-interactive mirl-focus')}
          aria-label={chipName(spans, units)}
          aria-expanded={false}
          aria-describedby={noteId}
          data-testid="chart.measure.chip"
          {...nightWatchAttribute('measurement')}
          onClick={() => {
            // Must be set before the card mounts: its ref callback takes the focus only if 'card'
            // is waiting then.
            handFocusTo('card');
            // The spread keeps the other fields, so the card opens at the place that the
            // preference holds.
            setPlacement({ ...placement, docked: false });
          }}
        >
          {WORDS.name}
          <strong>{totalText(spans, units)}</strong>
          <SfIcon name="chevron.right" size={12} weight="semibold" />
          <small id={noteId}>{WORDS.notACourse}</small>
        </button>
      )}
    </RailPart>
  );
}
