import { SITE_DOMAIN } from '../addresses/site-links.ts';
import { tableInHostWords } from '../device/host-words.ts';

/** New words take a new version: each consent says which ones the user was shown. */
export const WAYPOINT_CONSENT_TEXT_VERSION =
  'waypoint-sync-web/1 terms-2026-07-25 addendum-0.1-draft';

/** What the user is told about marks that follow the account. */
export const WAYPOINT_CONSENT_COPY = tableInHostWords({
  eyebrow: 'WAYPOINT SYNC',
  switchTitle: 'Waypoint sync',
  switchSubtitle: 'Upload saved waypoints to your DUDAriva account',
  explanation: 'Off unless you turn it on. Nothing is uploaded before you do.',
  whatLeaves:
    "When it is on, what leaves this browser is each saved waypoint's name, latitude and longitude, any note you wrote on it, the times it was created and last changed, and an identifier of the device that last changed it. That is the whole record, and nothing else on this page is uploaded.",
  whereItGoes:
    "It is stored with your account on ZAVO's servers. Your other signed-in devices, the app on your phone included, download these waypoints, and waypoints you save there appear here.",
  why: 'The purpose is that your waypoints survive losing this computer and appear on your other devices. There is no other use: they are not analysed, aggregated, profiled, sold or shared with anyone.',
  localStorageCaveat: `Waypoints you save here live in this browser's storage. Clearing site data for ${SITE_DOMAIN}, or using a private window, removes them from this browser whether or not sync is on.`,
  offSummary:
    'Waypoint sync is off. Waypoints you save here stay in this browser and are not uploaded.',
  onSummary:
    'Waypoint sync is on. Waypoints you save here are uploaded to your DUDAriva account and appear on your other signed-in devices.',
  pendingSummary:
    'Waypoint sync is on, but the record of your decision has not reached our servers yet, so nothing has been uploaded. This client will keep trying.',
  unreadable:
    'We could not check whether waypoint sync is on for your account, so nothing has been uploaded or downloaded. Reload to try again.',
  unavailable:
    'Waypoint sync is not available on this deployment. Waypoints you save stay in this browser.',
  signedOut: 'Sign in to choose whether your waypoints sync to your account.',
  turnOn: 'Turn on waypoint sync',
  withdrawTitle: 'Turn off waypoint sync?',
  withdrawBody:
    "Your waypoints stay in this browser. The copies on ZAVO's servers will be deleted, and this browser stops uploading and downloading them straight away. A waypoint saved on another device that has not yet arrived in this browser will not be recoverable here. The record of your consent and the record of withdrawing it are both kept, since they show that the upload was authorised when it happened.",
  withdrawConfirm: 'Turn off and delete server copies',
  withdrawCancel: 'Keep syncing',
  withdrawWorking: 'Recording your decision and deleting the server copies…',
  withdrawIncomplete:
    'Uploading has stopped and your decision is recorded, but the copies on our servers were not all deleted. This client will finish deleting them the next time it can reach the server, and nothing further is uploaded meanwhile.',
});
