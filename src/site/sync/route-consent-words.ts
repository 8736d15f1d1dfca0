import { SITE_DOMAIN } from '../addresses/site-links.ts';
import { tableInHostWords } from '../device/host-words.ts';

/** New words take a new version: each consent says which ones the user was shown. */
export const ROUTE_CONSENT_TEXT_VERSION = 'route-sync-web/1 terms-2026-08-05 addendum-0.1-draft';

/** What the user is told about routes that follow the account. */
export const ROUTE_CONSENT_COPY = tableInHostWords({
  eyebrow: 'ROUTE SYNC',
  switchTitle: 'Route sync',
  switchSubtitle: 'Upload your saved routes to your DUDAriva account',
  requiresWaypointSyncSubtitle: 'Needs waypoint sync, which is off',
  explanation: 'Off unless you turn it on. Nothing is uploaded before you do.',
  whatLeaves:
    'When it is on, what leaves this browser is the name you gave each route, the ordered list of which of your marks it points at, when it was created and last changed, and an identifier of the device that last changed it. That is the whole record, and there is nothing else in it.',
  noPositions:
    'A route holds no positions of its own. It records which of your marks it visits and in what order; where those marks are is stored with the marks, under waypoint sync.',
  requiresWaypointSync:
    'Route sync needs waypoint sync on as well. A route is a list of marks: without those marks on your account it would arrive on another device as a plan that draws nothing.',
  whereItGoes:
    "It is stored with your account on ZAVO's servers. Your other signed-in devices, the app on your phone included, download these routes, and routes you make there appear here.",
  why: 'This is a separate permission because a route is a different thing to share. A mark is a place you chose; a route is where you intend to go and in what order. That is a statement about a future movement, and more revealing than any single mark.',
  localStorageCaveat: `Routes you make here live in this browser's storage. Clearing site data for ${SITE_DOMAIN}, or using a private window, removes them from this browser whether or not sync is on.`,
  offSummary: 'Route sync is off. Routes you make here stay in this browser and are not uploaded.',
  onSummary:
    'Route sync is on. Routes you make here are uploaded to your DUDAriva account and appear on your other signed-in devices.',
  pendingSummary:
    'Route sync is on, but the record of your decision has not reached our servers yet, so nothing has been uploaded. This client will keep trying.',
  blockedByWaypointSync:
    'Route sync is on, but waypoint sync is off — so nothing is being uploaded. Turn waypoint sync on and your routes will follow.',
  unreadable:
    'We could not check whether route sync is on for your account, so nothing has been uploaded or downloaded. Reload to try again.',
  unavailable:
    'Route sync is not available on this deployment. Routes you make stay in this browser.',
  signedOut: 'Sign in to choose whether your routes sync to your account.',
  turnOn: 'Turn on route sync',
  withdrawTitle: 'Turn off route sync?',
  withdrawBody:
    "Your routes stay in this browser. The copies on ZAVO's servers will be deleted, and this browser stops uploading and downloading them straight away. A route saved on another device that has not yet arrived in this browser will not be recoverable here. Your marks are not affected. The record of your consent and the record of withdrawing it are both kept, since they show that the upload was authorised when it happened.",
  withdrawConfirm: 'Turn off and delete server copies',
  withdrawCancel: 'Keep syncing',
  withdrawWorking: 'Recording your decision and deleting the server copies…',
  withdrawIncomplete:
    'Uploading has stopped and your decision is recorded, but the copies on our servers were not all deleted. This client will finish deleting them the next time it can reach the server, and nothing further is uploaded meanwhile.',
});
