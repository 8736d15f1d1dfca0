import { isFiniteNumber, membersOf } from '../../../src/lib/unknown-values.ts';
import type { PhoneFix } from './hub-device-gps.ts';
import { asPlace } from './published-course-check.ts';

const RFC3339 = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d+)?(Z|[+-]\d\d:\d\d)$/;

/** The position that a phone sends of itself; null unless it was measured and says how well. */
export function parseGpsFix(body: unknown): PhoneFix | null {
  const { position, time, simulated, ...fix } = membersOf(body);
  const { speedOverGround = null, courseOverGroundTrue = null } = fix;
  const place = asPlace(position);
  const accuracy = accuracyOf(fix);
  const isTime = typeof time === 'string' && RFC3339.test(time) && !Number.isNaN(Date.parse(time));
  const isMoving =
    isFrom0(speedOverGround, Number.MAX_VALUE) &&
    isFrom0(courseOverGroundTrue, 2 * Math.PI) &&
    courseOverGroundTrue !== 2 * Math.PI;
  return place && accuracy && isTime && simulated === false && isMoving
    ? { ...place, ...accuracy, speedOverGround, courseOverGroundTrue }
    : null;
}

/** Each system tells its accuracy in one way. */
function accuracyOf({
  accuracyBasis,
  accuracyM = null,
  reportedRadiusM = null,
}: Readonly<Record<string, unknown>>): Pick<
  PhoneFix,
  'accuracyM' | 'accuracyBasis' | 'reportedRadiusM'
> | null {
  const isMetres = (value: unknown): value is number => isFiniteNumber(value) && value > 0;
  if (accuracyBasis === 'android-r68-scaled') {
    const isWhole = isMetres(accuracyM) && reportedRadiusM === null;
    return isWhole ? { accuracyM, accuracyBasis, reportedRadiusM } : null;
  }
  if (accuracyBasis !== 'ios-unstated' || accuracyM !== null) return null;
  return isMetres(reportedRadiusM) ? { accuracyM, accuracyBasis, reportedRadiusM } : null;
}

const isFrom0 = (value: unknown, most: number): value is number | null =>
  value === null || (isFiniteNumber(value) && value >= 0 && value <= most);
