import { inHostWords } from '../../device/host-words.ts';
import { WAYPOINT_CONSENT_COPY } from '../../sync/waypoint-consent-words.ts';

export const NOT_RECORDED = inHostWords(
  'Uploading from this browser has stopped, but your decision could not be recorded and the copies on our servers are still there. This client will try again the next time it can reach the server.',
);
const NOT_CHECKED = inHostWords(
  'Uploading from this browser has stopped and the copies on our servers are deleted, but we could not check that your decision reached our records. This client will check again the next time it can reach the server.',
);

/** What has been done of a withdrawal, and what is still to do. */
export function withdrawalFailure(reason: string): string {
  if (reason.startsWith('consent-insert')) return NOT_RECORDED;
  return reason === 'consent-unreadable' ? NOT_CHECKED : WAYPOINT_CONSENT_COPY.withdrawIncomplete;
}
