import * as v from 'valibot';
import { orNull, place } from '../../lib/schema.ts';

/**
 * What a mark says, alike on the device and in the account. A new column is a line here, `addedLater(…)`,
 * and one in the account's table (`services/backend/schema/`).
 */
export const WAYPOINT_COLUMNS = {
  name: v.string(),
  lat: place.latitude,
  lon: place.longitude,
  note: orNull(v.string()),
};
