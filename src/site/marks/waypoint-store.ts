/*
 * Makes the shared store of waypoint records, read through parseWaypoint.
 */
import { accountRecords } from '../records/account-records.ts';
import { parseWaypoint } from './waypoint-model.ts';

export const waypointStore = accountRecords('waypoint', parseWaypoint);
