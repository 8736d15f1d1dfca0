import { useState } from 'react';
import { ROUTE_SLICE, WAYPOINT_SLICE } from '../../sync/consent-records.ts';
import { routeSync, waypointSync } from '../../sync/record-syncs.ts';
import { ROUTE_CONSENT_COPY as ROUTES } from '../../sync/route-consent-words.ts';
import { WAYPOINT_CONSENT_COPY as MARKS } from '../../sync/waypoint-consent-words.ts';
import { ConsentCard } from './ConsentCard.tsx';
import { useConsent } from './use-consent.ts';

/** What was kept here until now goes up at once; how that went, its panel says. */
const sendNow = () => {
  for (const sync of [waypointSync, routeSync]) sync.run().catch(() => undefined);
};

/** Whether marks, and the routes that are made of them, follow the account. */
export function RecordSyncCards() {
  const marks = useConsent(WAYPOINT_SLICE, MARKS, sendNow);
  const routes = useConsent(ROUTE_SLICE, ROUTES, sendNow);
  const { state } = marks;
  const [areMarksOn, setMarksOn] = useState(true);
  // While it is being switched, the last state counts.
  const isKnown = state.kind === 'ready';
  if (isKnown && areMarksOn !== (state.status === 'on')) setMarksOn(state.status === 'on');
  const blocked = areMarksOn ? {} : { on: ROUTES.blockedByWaypointSync };
  return (
    <>
      <ConsentCard
        id="waypoint-sync"
        words={MARKS}
        details={[MARKS.whatLeaves, MARKS.whereItGoes, MARKS.why, MARKS.localStorageCaveat]}
        summaries={summariesOf(MARKS)}
        consent={marks}
      />
      <ConsentCard
        id="route-sync"
        words={
          areMarksOn ? ROUTES : { ...ROUTES, switchSubtitle: ROUTES.requiresWaypointSyncSubtitle }
        }
        details={[
          ROUTES.whatLeaves,
          ROUTES.noPositions,
          ROUTES.requiresWaypointSync,
          ROUTES.whereItGoes,
          ROUTES.why,
          ROUTES.localStorageCaveat,
        ]}
        summaries={{ ...summariesOf(ROUTES), ...blocked }}
        consent={routes}
      />
    </>
  );
}

const summariesOf = (words: typeof MARKS | typeof ROUTES) => ({
  on: words.onSummary,
  pending: words.pendingSummary,
  off: words.offSummary,
  unreadable: words.unreadable,
});
