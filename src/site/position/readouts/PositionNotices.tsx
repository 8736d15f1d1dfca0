import { useState } from 'react';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { SfIcon } from '../../ui/icons/SfIcon.tsx';
import { usePositionReading, useSourceInForce } from '../use-boat-position.ts';
import styles from './PositionNotices.module.css';
import { type PositionNotice, positionNotices } from './position-notices.ts';

/** Says over the chart whatever is amiss with the position. */
export function PositionNotices() {
  const reading = usePositionReading();
  const source = useSourceInForce();
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const notices = positionNotices(reading, source, units);
  return notices.map((notice) => <Notice key={notice.id} {...notice} />);
}

function Notice({ row, spoken, icon, isWarning }: PositionNotice) {
  // Said once, though its figures go on counting.
  const [said] = useState(spoken);
  return (
    <div role="status" className={styles.notice} data-warning={isWarning || undefined}>
      <SfIcon name={icon} size={14} weight="semibold" />
      <span aria-hidden="true" data-testid="chart.positionNotice">
        {row}
      </span>
      <span className="mirl-hidden">{said}</span>
    </div>
  );
}
