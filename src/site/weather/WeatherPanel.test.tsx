// @vitest-environment happy-dom
import { renderToStaticMarkup } from 'react-dom/server';
import { describe, expect, it } from 'vitest';
import { readObservation } from '../backend/transports/observation.ts';
import { parseNwsAlerts } from './hazards.ts';
import { type FetchedWeather, marineWeatherAt } from './marine-weather.ts';
import { WeatherPanel } from './WeatherPanel.tsx';

const NOW = new Date(2025, 5, 2, 15, 5).getTime();
const hoursAgo = (hours: number) => new Date(NOW - hours * 3_600_000).toISOString();
const idle = { status: 'idle', failure: null, data: null } as const;
const ready = <Data,>(data: Data) => ({ status: 'ready' as const, failure: null, data });

const NOTHING: FetchedWeather = { zone: null, alerts: idle, forecast: idle, conditions: idle };

function panel(
  fetched: Partial<FetchedWeather>,
  hasPosition = true,
  onTurnOn?: () => void,
): string {
  const page = document.createElement('div');
  page.innerHTML = renderToStaticMarkup(
    <WeatherPanel
      weather={marineWeatherAt({ ...NOTHING, ...fetched }, NOW)}
      hasPosition={hasPosition}
      hasConditions
      onTurnOn={onTurnOn}
    />,
  );
  return page.textContent ?? '';
}

const alerts = (properties: object[], fetchedAt = NOW) =>
  ready({
    ...parseNwsAlerts({ features: properties.map((each) => ({ properties: each })) }),
    fetchedAt,
  });

describe('warnings', () => {
  it('wait for a position', () => {
    const text = panel({ alerts: alerts([]) }, false);
    expect(text).toBe('WAITING FOR A POSITIONWarnings are chosen by the water you are in.');
    expect(panel({}, false, () => {})).toMatch(/^POSITION OFF.*Turn on position$/);
  });

  it('say that none was retrieved, and when that was', () => {
    const text = panel({ alerts: alerts([], NOW - 3_600_000) });
    expect(text).toContain('NO WARNINGS RETRIEVED FOR THIS ZONE');
    expect(text).toContain('LAST CHECKED 1 H 0 MIN AGO — NOT REFRESHED SINCE');
  });

  it('show one that has ended as that, and then do not say that there is none', () => {
    const gale = { event: 'Gale Warning', sent: hoursAgo(40), ends: hoursAgo(1) };
    const text = panel({ alerts: alerts([gale]) });
    expect(text.match(/ENDED/g)).toHaveLength(1);
    expect(text).not.toContain('NO WARNINGS RETRIEVED');
    expect(text).not.toContain('AS ISSUED BY');
  });

  it('quote their sender, or say that the message names none', () => {
    const advice = { event: 'Gale Warning', expires: hoursAgo(-1), instruction: 'Stay in port.' };
    expect(panel({ alerts: alerts([{ ...advice, senderName: 'NWS Boston MA' }]) })).toContain(
      'Stay in port.NWS Boston MA',
    );
    const text = panel({ alerts: alerts([advice]) });
    expect(text).toContain('ISSUING OFFICE NOT GIVEN IN THIS MESSAGE');
    // With its zone: the office may write of another one.
    expect(text).toMatch(/ISSUE TIME NOT GIVEN · MESSAGE CURRENT UNTIL 16:05 [A-Z]{3}/);
  });
});

it('the forecast bears the name of the boat’s own zone', () => {
  const segment = {
    zoneCodes: ['AMZ650', 'AMZ670'],
    expiryRaw: '032100',
    headlines: ['GALE WARNING IN EFFECT'],
    passages: [{ label: 'TONIGHT', text: 'N winds 35 kt.' }],
  };
  const zone = { id: 'AMZ670', name: 'From 20 to 60 NM', office: 'ZVO', isOffshore: false };
  const issued = NOW - (48 * 60 - 1) * 60_000;
  const text = panel({ zone, forecast: ready({ segment, issued, issuingOffice: null }) });
  expect(text).toContain('ISSUED 47 H 59 MIN AGO · NEWER ISSUANCE NOT RETRIEVED');
  expect(text).toContain('FORECAST ZONE AMZ670 · From 20 to 60 NM');
  expect(text).toContain('TONIGHTN winds 35 kt.');
  expect(text).toContain('ISSUING OFFICE MISSING FROM THIS PRODUCT');
});

it('an observation is told with all that it lacks', () => {
  const observation = readObservation({
    station: { id: '44013', distance_nm: 9.96, bearing_deg: 5.4 },
    conditions: { windSpeed: { value: 12.46 }, seaSurfaceSalinity_avg: { value: 3.04, unit: 'g' } },
    unavailable: ['waveHeight'],
    nearby: [{ id: '44029', distance_nm: 12.4, reports: ['dewPoint'] }],
  });
  const text = panel({ conditions: ready(observation!) });
  for (const words of [
    'OBSERVATION TIME NOT GIVEN',
    'It is being treated as old.',
    '44013 STATION NAME NOT GIVEN IN THIS REPORT 10.0 NM, 005°',
    'WIND12.5UNIT NOT GIVEN IN THIS REPORT',
    'SEA SURFACE SALINITY AVG3 g',
    'THIS STATION DOES NOT REPORTWAVE HEIGHT',
    '44029 12 NM DEW POINT',
    'OPERATOR NOT GIVEN IN THIS REPORT',
  ]) {
    expect(text).toContain(words);
  }
});
