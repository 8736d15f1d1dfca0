import { renderToStaticMarkup } from 'react-dom/server';
import { expect, it } from 'vitest';
import { aisTarget } from '../../../instruments/ais/ais-target.fixture.ts';
import { NO_AIS } from '../ais-feed.ts';
import { acknowledgeAllAlerts, NO_AIS_ALERTS, reduceAisAlerts } from '../alarms/alerts.ts';
import { assessAisWatch } from '../alarms/watch.ts';
import { AisAlertList } from './AisAlertList.tsx';

const ignore = () => {};
const lookout = { acknowledge: ignore, acknowledgeAll: ignore, silence: ignore };

it('offers to acknowledge all for as long as that would answer something', () => {
  const watch = assessAisWatch({
    now: 0,
    layerShown: true,
    feedOpen: true,
    lastAisAt: 0,
    hearsOwnTransponder: false,
    own: {
      kind: 'current',
      fixAt: 0,
      latitude: 0,
      longitude: 0,
      sogKnots: 0,
      cogDegreesTrue: null,
    },
    targets: [1, 2].map((mmsi) => aisTarget({ mmsi, longitude: 0.008 })),
    limits: { cpaMetres: 926, tcpaSeconds: 600 },
  });
  const raised = reduceAisAlerts(NO_AIS_ALERTS, watch, 0);
  const buttons = (alerts: typeof raised, isShort: boolean) => {
    const seen = { now: 0, picture: NO_AIS, watch, alerts, isUnderWay: false };
    const sight = { ...seen, lastAisAt: 0, sourceLabel: null };
    const list = <AisAlertList {...{ lookout, sight, watch, units: 'metric', isShort }} />;
    return renderToStaticMarkup(list).match(/(?<=<button[^>]*>)[^<]+/g);
  };
  const all = 'Acknowledge all';
  for (const isShort of [false, true]) {
    expect(buttons(raised, isShort)).toContain(all);
    expect(buttons(acknowledgeAllAlerts(raised), isShort)).toEqual(['Silence 5 min']);
  }
});
