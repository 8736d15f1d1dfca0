import { inHostWords } from '../../device/host-words.ts';
import { WAYPOINT_CONSENT_COPY } from '../../sync/waypoint-consent-words.ts';

export const NOT_RECORDED = inHostWords(
  'Uploading from this browser has stopped, but your decision could not be recorded and the copies on our servers are still there. This client will try again the next time it can reach the server.',
);
const NOT_CHECKED = inHostWords(
  'Uploading from this browser has stopped and the copies on our servers are deleted, but we could not check that your decision reached our records. This client will check again the next time it can reach the server.',
);
const STILL_ON = inHostWords(
  'Sync is still on: your decision could not be kept in this browser, which may be out of room. Removing downloaded charts helps. Then turn it off again.',
);

/** What has been done of a withdrawal, and what is still to do. */
export function withdrawalFailure(reason: string): string {
  if (reason.startsWith('consent-insert')) return NOT_RECORDED;
  if (reason === 'still-on') return STILL_ON;
  return reason === 'consent-unreadable' ? NOT_CHECKED : WAYPOINT_CONSENT_COPY.withdrawIncomplete;
}
