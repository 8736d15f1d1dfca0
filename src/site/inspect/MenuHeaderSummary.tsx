/*
 * Draws a compact heading for one charted object: its title, or its type where it has no title,
 * followed by its light, sound signal and object class.
 */
import type { DistanceUnits } from '../../lib/units.ts';
import { lightNotationFor } from './card/card-words.ts';
import type { InspectSection } from './inspect-sections.ts';
import { INSPECT_WORDS } from './inspect-words.ts';
import styles from './MenuHeaderSummary.module.css';
import { LightRhythmBar } from './rhythm/LightRhythmBar.tsx';

/** What is charted at a point, over the menu of what can be done there. */
export function MenuHeaderSummary({
  section,
  units,
}: {
  section: InspectSection;
  units: DistanceUnits;
}) {
  const { title, type, objectClass, light, soundSignal } = section;
  // Serves both ways of showing a light: as the characteristic passed to the rhythm bar when the
  // rhythm is animated, and as plain text otherwise. Without a light it stays empty and no text is
  // drawn.
  const notation = light && lightNotationFor(light, units);
  return (
    <div className={styles.heading}>
      <strong>{title ?? type}</strong>
      {title && <span>{type}</span>}
      {light?.rhythm.kind === 'animated' ? (
        <div aria-hidden="true">
          <LightRhythmBar
            phases={light.rhythm.phases}
            characteristic={notation ?? '—'}
            colours={light.colours}
          />
        </div>
      ) : (
        notation && <span>{notation}</span>
      )}
      {soundSignal && <span>{INSPECT_WORDS.soundSignal}</span>}
      <span className={styles.class}>{objectClass}</span>
    </div>
  );
}
