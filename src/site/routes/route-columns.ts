import * as v from 'valibot';

export const ROUTE_MAX_MARKS = 100;

/**
 * What a route says, alike on the device and in the account. A new column is a line here, `addedLater(…)`,
 * and one in the account's table (`services/backend/schema/`).
 */
export const ROUTE_COLUMNS = {
  name: v.string(),
  /** The route's marks. One mark may stand here more than once, and some may be gone. */
  waypointIds: v.pipe(
    v.array(v.string()),
    v.maxLength(ROUTE_MAX_MARKS),
    v.transform((ids): readonly string[] => ids.map((id) => id.toLowerCase())),
  ),
};
