import { WaypointSyncEngine } from './marks/waypoint-sync-engine.ts';
import { RouteSyncEngine } from './routes/route-sync-engine.ts';
import { serveSyncRequests } from './sync/engine/serve-requests.ts';
import { resolveHostPlatform } from './sync/host-platform.ts';

/** Entry of the worker that exchanges records with the account, beside the page that shows them. */

const platform = resolveHostPlatform(globalThis);
const waypoints = new WaypointSyncEngine(platform);
const routes = new RouteSyncEngine(platform);

const serve = serveSyncRequests(
  {
    sync: ({ session }) => waypoints.sync(session),
    'sync-routes': ({ session }) => routes.sync(session),
  },
  (reply) => globalThis.postMessage(reply),
);
globalThis.onmessage = ({ data }: MessageEvent<unknown>) => serve(data);
