import * as v from 'valibot';
import { finite, orNull } from '../../lib/schema.ts';

const degreesUpTo = (most: number) => v.pipe(finite, v.minValue(-most), v.maxValue(most));

/**
 * What a mark says, alike on the device and in the account. A new column is a line here, and one in the
 * account's table (`services/backend/schema/`).
 */
export const WAYPOINT_COLUMNS = {
  name: v.string(),
  lat: degreesUpTo(90),
  lon: degreesUpTo(180),
  note: orNull(v.string()),
};
