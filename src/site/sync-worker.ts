/*
 * Builds one sync engine each for waypoints, routes and crew on a shared platform and connects
 * them to the worker's messages. An incoming message goes to `serve`, which is given a table of
 * handlers by request name and a function that posts replies back.
 */
import { CrewSyncEngine } from './crew/crew-sync-engine.ts';
import { WaypointSyncEngine } from './marks/waypoint-sync-engine.ts';
import { RouteSyncEngine } from './routes/route-sync-engine.ts';
import { resolveHostPlatform } from './storage/host-platform.ts';
import { serveSyncRequests } from './sync/serve-requests.ts';

/** Entry of the worker that exchanges records with the account, beside the page that shows them. */

const platform = resolveHostPlatform(globalThis);
/**
 * Created once, when the worker starts, so successive requests meet the same engine objects.
 */
const waypoints = new WaypointSyncEngine(platform);
const routes = new RouteSyncEngine(platform);
const crew = new CrewSyncEngine(platform);

const serve = serveSyncRequests(
  {
    // These keys are the request names that the page has to use; renaming one here alone cuts off
    // its sender.
    sync: ({ session }) => waypoints.sync(session),
    'sync-routes': ({ session }) => routes.sync(session),
    'crew-sync': ({ session, now }) => crew.sync(session, now),
    'crew-mint': ({ session, now, kind }) => crew.mintInvite(session, now, kind),
    'crew-revoke': ({ session, now, inviteId }) => crew.revokeInvite(session, inviteId, now),
    'crew-claim': ({ session, token }) => crew.claim(session, token),
  },
  (reply) => globalThis.postMessage(reply),
);
globalThis.onmessage = ({ data }: MessageEvent<unknown>) => serve(data);
