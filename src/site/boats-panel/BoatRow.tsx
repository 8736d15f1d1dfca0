/*
 * Shows one boat as a row that opens into a question about putting it in force or taking it out.
 * The row keeps neither the choice nor the failure: both come in as props, and presses go back
 * through the callbacks. ChooseBoat is mounted only while the row is open, so its timer starts
 * afresh at each opening.
 */
import { useId, useState } from 'react';
import { type BoatRecord, boatDisplayName } from '../boats/boat.ts';
import type { GarageUnit } from '../boats/boat-units.ts';
import { boatSafetyBasis } from '../boats/safety-depth.ts';
import type { BoatInForce } from '../boats/use-boat-in-force.ts';
import { classes } from '../ui/classes.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import { Alert } from '../ui/Message.tsx';
import { Question } from '../ui/Question.tsx';
import {
  basisText,
  boatSummaryLine,
  formatBoatMeasure,
  missingBasisSentence,
} from './boat-texts.ts';
import { KIND_WORDS, BOAT_WORDS as WORDS } from './boat-words.ts';
import styles from './garage.module.css';

/** A wet finger often presses twice, and the question has just come up beneath it. */
const STRAY_PRESS_MS = 700;

export interface BoatRowProps {
  boat: BoatRecord;
  inForce: BoatInForce;
  unit: GarageUnit;
  isChoosing: boolean;
  problem: string | null;
  onToggle(): void;
  onConfirm(): void;
  onEdit(): void;
}

export function BoatRow(props: BoatRowProps) {
  const { boat, inForce, unit, isChoosing, onToggle, onEdit } = props;
  // An id unique to this row links the button to its panel. It is given to aria-controls only
  // while the panel exists.
  const panel = useId();
  const name = boatDisplayName(boat);
  const isInForce = inForce.kind === 'boat' && inForce.boat.id === boat.id;
  return (
    <li className={classes(styles.boat, isInForce && styles.chosen)}>
      <div className={styles.row}>
        <button
          type="button"
          className={styles.select}
          aria-expanded={isChoosing}
          aria-controls={isChoosing ? panel : undefined}
          onClick={onToggle}
        >
          <SfIcon name={isInForce ? 'checkmark.circle.fill' : 'circle'} size={22} />
          <span className={styles.name}>
            {name}{' '}
            <span className={classes(styles.kind, !boat.vesselType && styles.unset)}>
              {boat.vesselType ? KIND_WORDS[boat.vesselType] : WORDS.kindUnset}
            </span>
          </span>
          <span className={styles.summary}>{boatSummaryLine(boat, unit)}</span>
          {isInForce && <span className={styles.unseen}>{WORDS.inForce}</span>}
        </button>
        <IconButton icon="square.and.pencil" label={`${WORDS.editBoat} ${name}`} onClick={onEdit} />
      </div>
      {isChoosing && (
        <div id={panel}>
          <ChooseBoat {...props} isInForce={isInForce} />
        </div>
      )}
    </li>
  );
}

/** Shows what the chart would go by, before and after. */
function ChooseBoat({
  boat,
  inForce,
  unit,
  isInForce,
  problem,
  onToggle,
  onConfirm,
}: BoatRowProps & { isInForce: boolean }) {
  // The initializer fixes the time of mounting, and later renders leave it alone.
  // performance.now() does not go backwards, so a change of the system clock cannot upset the
  // wait.
  const [openedAt] = useState(() => performance.now());
  const basis = boatSafetyBasis(boat);
  const depth = (metres: number | undefined) => formatBoatMeasure(metres ?? null, unit);
  // This is the depth of whichever boat is in force now, not necessarily the one in this row.
  const before = depth(inForce.kind === 'boat' ? inForce.basis?.meters : undefined);
  // Taking a boat out of force leaves no depth. With boat A in force at 2.5 m, opening boat B at 3
  // m compares 2.5 with 3, while opening A compares 2.5 with no value. The formatted texts are
  // compared below, so depths that read the same are not marked as a change.
  const after = depth(isInForce ? undefined : basis?.meters);
  const heading = isInForce ? WORDS.stopHeading : WORDS.useHeading;
  return (
    <Question
      title={`${heading} ${boatDisplayName(boat).toUpperCase()}`}
      keep={WORDS.cancel}
      act={isInForce ? WORDS.takeOutOfForce : WORDS.putInForce}
      onKeep={onToggle}
      onAct={() => {
        // A press 200 ms after opening does nothing and the question stays up; from 700 ms on it
        // confirms. Keeping things as they are has no such wait.
        if (performance.now() - openedAt >= STRAY_PRESS_MS) onConfirm();
      }}
    >
      <p className={styles.change}>
        <span>{WORDS.derivationLabel}</span>{' '}
        {before === after ? <span>{before}</span> : <s>{before}</s>}{' '}
        <span aria-hidden="true">→</span>{' '}
        <strong className={classes(before !== after && styles.warning)}>{after}</strong>
      </p>
      {!isInForce &&
        (basis ? (
          <p>{basisText(basis, unit)}</p>
        ) : (
          <p className={styles.warning}>
            {missingBasisSentence(boat.draftMeters, boat.underKeelMarginMeters)}
          </p>
        ))}
      <Alert>{problem}</Alert>
    </Question>
  );
}
