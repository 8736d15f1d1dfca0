import * as v from 'valibot';
import { finite, place, readerOf, record } from '../../../../src/lib/schema.ts';

const RFC3339 = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d+)?(Z|[+-]\d\d:\d\d)$/;

const from0 = v.pipe(finite, v.minValue(0));
const metres = v.pipe(finite, v.gtValue(0));
const nothing = v.optional(v.null(), null);

const MEASURED = {
  position: record(place),
  time: v.pipe(
    v.string(),
    v.regex(RFC3339),
    v.check((text) => !Number.isNaN(Date.parse(text))),
  ),
  simulated: v.literal(false),
  speedOverGround: v.optional(v.nullable(from0), null),
  courseOverGroundTrue: v.optional(v.nullable(v.pipe(from0, v.ltValue(2 * Math.PI))), null),
};

/** The position that a phone sends of itself. Each system tells its accuracy in one way. */
const GPS_FIX = v.pipe(
  v.union([
    record({
      ...MEASURED,
      accuracyBasis: v.literal('android-r68-scaled'),
      accuracyM: metres,
      reportedRadiusM: nothing,
    }),
    record({
      ...MEASURED,
      accuracyBasis: v.literal('ios-unstated'),
      accuracyM: nothing,
      reportedRadiusM: metres,
    }),
  ]),
  // The phone's own time isn't used.
  v.transform(({ position, time: _, simulated: __, ...fix }) => ({ ...position, ...fix })),
);

export type PhoneFix = v.InferOutput<typeof GPS_FIX>;

/** Null unless the position was measured, and says how well. */
export const parseGpsFix = readerOf(GPS_FIX);
