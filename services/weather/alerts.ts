/*
 * Builds one sample alert as a GeoJSON feature, from a table that gives each kind its event, code
 * and span of time. The span is counted from the caller's `now`, and the same two ends go into the
 * ISO fields and, shortened, into the VTEC line.
 */
import { OFFICE, type Water } from './waters.ts';

/** A message that is active: a gale, one that has ended, a moving storm, or only a test. */
export type AlertKind = 'gale' | 'ended' | 'storm' | 'test';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

/**
 * Offsets from now, negative ones in the past. `ended` stops an hour ago and so has run out at
 * each call, while the other kinds span the present moment.
 */
const KINDS = {
  gale: { event: 'Gale Warning', code: 'GL.W', from: -4 * HOUR_MS, to: 20 * HOUR_MS },
  ended: { event: 'Small Craft Advisory', code: 'SC.Y', from: -12 * HOUR_MS, to: -HOUR_MS },
  storm: {
    event: 'Special Marine Warning',
    code: 'MA.W',
    from: -10 * MINUTE_MS,
    to: 50 * MINUTE_MS,
  },
  test: { event: 'Tsunami Warning', code: 'TS.W', from: -HOUR_MS, to: HOUR_MS },
} as const;

/** One alert in the form of the service's answers. */
export function alertFeature(kind: AlertKind, water: Water, now: number) {
  // At 12:00 UTC a storm runs from 11:50 to 12:50. These times move with each call, but the `id`
  // holds only water and kind and stays the same.
  const { event, code, from, to } = KINDS[kind];
  const [begins, ends] = [now + from, now + to].map((time) => new Date(time).toISOString());
  const sender = 'Sample Weather Office';
  return {
    type: 'Feature',
    properties: {
      id: `urn:sample:${water.id}.${kind}`,
      areaDesc: water.name,
      affectedZones: [`/zones/forecast/${water.id}`],
      sent: begins,
      effective: begins,
      onset: begins,
      expires: ends,
      ends,
      status: kind === 'test' ? 'Test' : 'Actual',
      messageType: 'Alert',
      severity: 'Moderate',
      event,
      senderName: sender,
      headline: `${event} for ${water.name} (invented sample)`,
      description: 'Invented sample data. Not for navigation.',
      instruction: kind === 'ended' ? null : 'Mariners should alter plans and stay in port.',
      parameters: {
        VTEC: [`/O.NEW.K${OFFICE}.${code}.0001.${vtecTime(begins)}-${vtecTime(ends)}/`],
        ...(kind === 'storm' && {
          eventMotionDescription: [`${begins}...storm...245DEG...25KT...42.3,-71.1`],
        }),
      },
    },
  };
}

/** "251216T1400Z" */
const vtecTime = (iso = ''): string => `${iso.slice(2, 16).replace(/[-:]/g, '')}Z`;
