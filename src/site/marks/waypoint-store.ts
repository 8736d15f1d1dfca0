import { accountRecords } from '../sync/account-records.ts';
import type { HostPlatform } from '../sync/platform.ts';
import { parseWaypoint } from './waypoint-model.ts';

export const waypointStore = accountRecords('waypoint', parseWaypoint);

/** The place up to which the account's marks have been read from the backend. */
export const clearWaypointCursor = (platform: HostPlatform): Promise<void> =>
  platform.kv.remove('dudariva.sync.waypoint');
