import { KNOTS_PER_MPS } from '../../lib/geodesy.ts';
import { finiteOrNull } from '../../lib/unknown-values.ts';
import { type PositionReading, usableFix } from '../position/position-reading.ts';
import type { AisOwnShip } from './alarms/watch.ts';

/** The boat as the watch needs her: nothing is worked out from a position that can't be relied on. */
export function ownFixForAis(reading: PositionReading): AisOwnShip {
  const fix = usableFix(reading);
  if (!fix) return { kind: 'lost' };
  if (reading.stale) return { kind: 'stale' };
  const speed = finiteOrNull(fix.speedMps);
  return {
    kind: 'current',
    fixAt: fix.at,
    latitude: fix.latitude,
    longitude: fix.longitude,
    sogKnots: speed === null ? null : speed * KNOTS_PER_MPS,
    cogDegreesTrue: finiteOrNull(fix.courseDegreesTrue),
  };
}
