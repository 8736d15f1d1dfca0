import { POSITION_BAR_WORDS } from '../position/words/position-bar-words.ts';
import type { HazardState } from './hazard-state.ts';
import type { NwsFailure } from './marine-weather.ts';

/** A box that says why there is nothing to show. */
export interface WeatherNoticeWords {
  headline: string;
  body: string;
}

export const WEATHER_WORDS = {
  title: 'Weather',
  noPosition: {
    headline: 'WAITING FOR A POSITION',
    body: 'Warnings are chosen by the water you are in.',
  },
  positionOff: {
    headline: POSITION_BAR_WORDS.off,
    body: 'Warnings are chosen by the water you are in. Turn the position on to see them.',
  },
  unknownSender: 'ISSUING OFFICE NOT GIVEN IN THIS MESSAGE',
} as const;

export const WARNINGS_WORDS = {
  heading: 'MARINE WARNINGS',
  note: 'Warnings, watches and advisories issued for this forecast zone by the National Weather Service, relayed word for word. VEVErer does not issue them and does not assess them.',
  loading: 'CHECKING FOR WARNINGS',
  stale:
    'VEVErer has not been able to re-check since. A warning issued after that time would not be here.',
  none: {
    headline: 'NO WARNINGS RETRIEVED FOR THIS ZONE',
    body: 'The National Weather Service was not publishing a warning, watch or advisory for this zone when VEVErer last asked. That is a statement about what was retrieved, not about the sea here. Conditions can be hazardous with nothing issued, and a warning can be issued a minute from now.',
  },
  asIssued: 'AS ISSUED BY THE NATIONAL WEATHER SERVICE',
  shortFuse:
    'A short-duration warning for a moving storm. Re-check rather than relying on this page.',
  issued: (clock: string | null) => (clock === null ? 'ISSUE TIME NOT GIVEN' : `ISSUED ${clock}`),
  noEnd: 'NO END TIME GIVEN',
  inForceUntil: (clock: string) => `IN FORCE UNTIL ${clock}`,
  currentUntil: (clock: string) => `MESSAGE CURRENT UNTIL ${clock}`,
} as const;

export const HAZARD_STATE_WORDS: Readonly<Record<HazardState, { word: string; note?: string }>> = {
  inForce: { word: 'IN FORCE' },
  pending: { word: 'NOT YET IN FORCE' },
  ended: {
    word: 'ENDED',
    note: 'Past its stated end time. Shown because it was in force earlier, not because it is now.',
  },
  withdrawn: {
    word: 'WITHDRAWN BY THE ISSUING OFFICE',
    note: 'The issuing office withdrew this. Its own text may still read as though it were in force.',
  },
  indeterminate: {
    word: 'IN-FORCE TIMES NOT GIVEN',
    note: 'This message did not carry times VEVErer could read, so its state could not be established.',
  },
};

export function warningsFailureWords(failure: NwsFailure | null): WeatherNoticeWords {
  switch (failure) {
    case 'offline':
      return {
        headline: 'WARNINGS NOT CHECKED',
        body: 'Marine warnings need a connection. VEVErer is not showing an older list, because a list from an hour ago cannot tell what was issued since. Nothing here is a statement about the sea.',
      };
    case 'unreadable':
      return {
        headline: 'WARNINGS UNAVAILABLE',
        body: 'VEVErer reached the National Weather Service but could not read the reply. That is a fault in VEVErer, not a problem with your connection, and it is not a statement that nothing is in force. Check VHF.',
      };
    case 'noZone':
      return {
        headline: 'NO MARINE ZONE PUBLISHED HERE',
        body: "The National Weather Service does not publish a marine forecast zone for this position, so there is no zone whose warnings VEVErer can relay. That is the edge of the service's marine coverage, not a statement about the sea here.",
      };
    default:
      return {
        headline: 'WARNINGS UNAVAILABLE',
        body: 'VEVErer could not reach the National Weather Service warning feed. Nothing here is a statement about the sea.',
      };
  }
}

export const FORECAST_WORDS = {
  heading: 'FORECAST PERIODS',
  note: 'A National Weather Service forecast for an area of water. Not a measurement, and not advice.',
  loading: 'READING THE FORECAST…',
  pastValidity: ' · PAST ITS VALID TIME',
  notNewest: ' · NEWER ISSUANCE NOT RETRIEVED',
  zone: 'FORECAST ZONE',
  headlines: 'STATED IN THE FORECAST BULLETIN',
  seas: 'Seas are significant wave height — the average of the highest third. Individual waves may be more than twice that.',
  attribution: (office: string | null) =>
    office === null
      ? "ISSUING OFFICE MISSING FROM THIS PRODUCT — this forecast's author is unstated."
      : `NOAA / NATIONAL WEATHER SERVICE · ${office.toUpperCase()}`,
} as const;

export function forecastFailureWords(
  failure: NwsFailure | null,
  zoneId: string | null,
): WeatherNoticeWords {
  switch (failure) {
    case 'offline':
      return {
        headline: 'NO CONNECTION',
        body: 'A forecast needs a connection to refresh. Nothing here is a statement about the sea.',
      };
    case 'noZone':
      return {
        headline: 'NO MARINE FORECAST ZONE HERE',
        body: 'The National Weather Service does not publish a coastal forecast zone for this position. That is a statement about forecast coverage, not about the sea here.',
      };
    case 'noBulletin':
      return {
        headline: 'NO FORECAST BULLETIN FOR THIS ZONE',
        body: `The National Weather Service publishes zone ${zoneId} here, but VEVErer could not reach a forecast bulletin for it. VEVErer will not show a neighbouring zone's forecast instead. That is a statement about what VEVErer could retrieve, not about the sea here.`,
      };
    case 'unreadable':
      return {
        headline: 'FORECAST UNAVAILABLE',
        body: 'VEVErer reached the National Weather Service but could not read the reply. That is a fault in VEVErer, not a problem with your connection. Nothing here is a statement about the sea.',
      };
    default:
      return {
        headline: 'FORECAST UNAVAILABLE',
        body: 'The forecast did not come: the National Weather Service could not be reached, or could not answer. Nothing here is a statement about the sea.',
      };
  }
}
