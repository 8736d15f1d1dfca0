/*
 * Shows the safety depth in force from the BoatInForce it is handed: the figure, the boat it comes
 * from, and warnings when it was held to the range or the shading is off. A boat can be in force
 * without a basis, so boat and basis are tested apart.
 */
import type { GarageUnit } from '../boats/boat-units.ts';
import { SAFETY_DEPTH_WORDS } from '../boats/safety-depth-words.ts';
import type { BoatInForce } from '../boats/use-boat-in-force.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import {
  formatBoatMeasure,
  heldRangeNote,
  missingBasisSentence,
  provenanceText,
} from './boat-texts.ts';
import { BOAT_WORDS as WORDS } from './boat-words.ts';
import styles from './garage.module.css';

/** The safety depth that the chart goes by now, and where it comes from. */
export function InForceNow({ inForce, unit }: { inForce: BoatInForce; unit: GarageUnit }) {
  // For every kind but 'boat' both values are null, and the panel then reads "Not set" with the
  // no-boat explanation.
  const boat = inForce.kind === 'boat' ? inForce.boat : null;
  const basis = inForce.kind === 'boat' ? inForce.basis : null;
  const [isTinted] = usePreference(PREFERENCES.safetyDepthWash);
  return (
    <div className={styles.inForce}>
      <p className={styles.eyebrow}>{WORDS.inForceNow}</p>
      <p className={styles.depth}>
        <span>{WORDS.derivationLabel}</span>{' '}
        <strong>{formatBoatMeasure(basis?.meters ?? null, unit)}</strong>
      </p>
      {boat && basis && <p>{provenanceText(boat, basis, unit)}</p>}
      {basis && heldRangeNote(basis, unit) && (
        <p className={styles.warning}>{heldRangeNote(basis, unit)}</p>
      )}
      <p className={styles.note}>{explanationOf(boat, basis !== null)}</p>
      {basis && !isTinted && <p className={styles.warning}>{WORDS.tintIsOff}</p>}
    </div>
  );
}

function explanationOf(
  boat: Extract<BoatInForce, { kind: 'boat' }>['boat'] | null,
  hasBasis: boolean,
): string {
  // The order counts: a basis settles it, then comes the lack of a boat, and only a boat without a
  // basis reaches the sentence on missing figures.
  if (hasBasis) return SAFETY_DEPTH_WORDS.washExplanation;
  if (!boat) return SAFETY_DEPTH_WORDS.noBasis.noBoat;
  return missingBasisSentence(boat.draftMeters, boat.underKeelMarginMeters);
}
