import { memo } from 'react';
import { formatBearingTrue, formatRange } from '../../instruments/position-fix/position-formats.ts';
import type { DistanceUnits } from '../../lib/units.ts';
import { WAYPOINT_PANEL } from '../marks/marks-words.ts';
import panels from '../marks/panels.module.css';
import type { PlanMark, RouteLeg } from '../navigation/route-plan.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import { useShrinkToFit } from '../ui/use-shrink-to-fit.ts';
import styles from './Routes.module.css';
import { REORDER_WORDS, ROUTES_WORDS as WORDS } from './routes-words.ts';
import type { useLegReorder } from './use-leg-reorder.ts';

export interface LegRowProps {
  mark: PlanMark;
  /** Its place in the order that is shown, from 0. */
  place: number;
  count: number;
  /** The run into this mark, in the order that is shown. */
  bearing: RouteLeg['bearingDegreesTrue'];
  distance: RouteLeg['distanceMeters'];
  units: DistanceUnits;
  isCurrent: boolean;
  isSelected: boolean;
  isLifted: boolean;
  shiftPx: number;
  handle: ReturnType<ReturnType<typeof useLegReorder>['handleOf']>;
  onShow(): void;
  onMove(step: number): void;
  onRemove(): void;
}

/** A mark of the open route, with the way to it. */
export const RouteLegRow = memo(function RouteLegRow(props: LegRowProps) {
  const { mark, place, count, bearing, distance, units, isLifted, shiftPx } = props;
  const { name } = mark;
  const fit = useShrinkToFit<HTMLElement>(0.6, [name]);
  return (
    <li
      className={styles.leg}
      aria-current={props.isCurrent ? 'step' : undefined}
      data-selected={props.isSelected}
      data-lifted={isLifted}
      style={shiftPx === 0 ? undefined : { translate: `0 ${shiftPx}px` }}
    >
      <button
        type="button"
        className={styles.handle}
        aria-label={REORDER_WORDS.handle(name)}
        aria-pressed={isLifted}
        {...props.handle}
      >
        <SfIcon name="line.3.horizontal" size={16} />
      </button>
      <button
        type="button"
        className={panels.main}
        aria-label={WAYPOINT_PANEL.show(name)}
        onClick={props.onShow}
      >
        <strong ref={fit.ref} style={fit.style}>
          {place + 1}. {name}
        </strong>
      </button>
      <dl className={styles.figures}>
        <dt>{WORDS.bearing}</dt>
        <dd>{formatBearingTrue(bearing)}</dd>
        <dt>{WORDS.distance}</dt>
        <dd>{formatRange(distance, units)}</dd>
      </dl>
      <div className={panels.rowActions}>
        <IconButton
          icon="chevron.up"
          label={WORDS.moveUp(name)}
          disabled={place === 0}
          onClick={() => props.onMove(-1)}
        />
        <IconButton
          icon="chevron.down"
          label={WORDS.moveDown(name)}
          disabled={place === count - 1}
          onClick={() => props.onMove(1)}
        />
        <IconButton
          icon="trash"
          label={WORDS.removeFromRoute(name)}
          isDestructive
          onClick={props.onRemove}
        />
      </div>
      {place === 0 && <p className={panels.note}>{WORDS.firstLeg}</p>}
    </li>
  );
});
