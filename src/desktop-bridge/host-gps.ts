import * as v from 'valibot';
import { finite, place, readerOf, record, writtenText } from '../lib/schema.ts';

const radius = v.nullable(v.pipe(finite, v.gtValue(0)));

/** A phone that the application serves, as the position source of the boat. */
const hostGpsFix = v.pipe(
  record({
    label: writtenText,
    ...place,
    at: finite,
    accuracyM: radius,
    accuracyBasis: v.picklist(['android-r68-scaled', 'ios-unstated']),
    reportedRadiusM: radius,
    tier: v.picklist(['ordinary', 'degraded']),
    basis: v.nullable(v.string()),
    speedMps: v.nullable(finite),
    courseDegreesTrue: v.nullable(finite),
  }),
  // Each kind of phone says how sure it is in its own way, and only in that way.
  v.check(({ accuracyM, accuracyBasis, reportedRadiusM, basis }) =>
    accuracyBasis === 'android-r68-scaled'
      ? accuracyM !== null && reportedRadiusM === null
      : accuracyM === null && reportedRadiusM !== null && basis !== null,
  ),
);
export type HostGpsFix = v.InferOutput<typeof hostGpsFix>;

const hostGpsRelay = v.union([
  record({ serving: v.literal(false) }),
  record({ serving: v.literal(true), fix: hostGpsFix }),
]);
export type HostGpsRelay = v.InferOutput<typeof hostGpsRelay>;
export const asHostGpsMessage = readerOf(hostGpsRelay);
