import { buildDatumLadder, datumRungHeight } from '../../tides/datum-ladder.ts';
import type { TideReading } from '../../tides/tide-reading.ts';

/** Whether a lock, a gate or a dam closes the water between a span and the tide's station. */
export type WaterToStation = 'asking' | 'open' | 'closed' | 'unknown';

export interface AirGapInput {
  /** The region of the charts, which names the office that issues them. */
  chartSource: string | null;
  clearanceMetres: number | null;
  /** What the chart says of the state of the structure. */
  condition: string | null;
  tide: TideReading;
  water: WaterToStation;
}

/** The room under a span now, in metres. */
export interface AirGap {
  clearance: number;
  /** Mean high water above chart datum. */
  datumOffset: number;
  /** Above chart datum. */
  tide: number;
  gap: number;
  band: number;
  station: { id: string; name: string; isSubordinate: boolean };
}

export type AirGapRefusal =
  | { reason: 'notNoaaChart' }
  | { reason: 'structureCondition'; condition: string }
  | { reason: 'noChartedClearance' }
  | { reason: 'noStationNearby' }
  | { reason: 'closedWater' }
  | { reason: 'unknownWater' }
  | { reason: 'noAstronomicalTide'; state: 'greatLakes' | 'noData'; stationName: string | null }
  | { reason: 'tideUnavailable' }
  | { reason: 'noMhwDatum'; stationName: string }
  | { reason: 'tideNotUpdating' };

export type AirGapOutcome =
  | { kind: 'resolving' }
  | { kind: 'refused'; refusal: AirGapRefusal }
  | { kind: 'computed'; airGap: AirGap };

const STATION_WITHIN_M = 20_000;
/** A reading from further ahead than this means that the clock was set back. */
const MOST_AHEAD_MS = 6 * 3_600_000;
const MOST_AGE_MS = 180_000;

/**
 * What the figure may be off by, in metres: the prediction against the agency's own, the datums' last
 * digit, the rounding of the charted clearance, and the way from the station to the bridge.
 */
const ERRORS_M = [0.021, 0.01, 0.15, 0.2];
const BAND_STEP_M = 0.05;
const BAND_M = Math.ceil(Math.hypot(...ERRORS_M) / BAND_STEP_M) * BAND_STEP_M;

/** Charted clearances count from mean high water, tides from chart datum. */
export function computeAirGap(input: AirGapInput, now: number): AirGapOutcome {
  const { chartSource, clearanceMetres: clearance, condition, tide, water } = input;
  if (!chartSource?.toUpperCase().includes('NOAA')) return refused({ reason: 'notNoaaChart' });
  if (condition?.trim()) return refused({ reason: 'structureCondition', condition });
  if (clearance === null || !Number.isFinite(clearance)) {
    return refused({ reason: 'noChartedClearance' });
  }
  const { state, bundle, sample } = tide;
  const station = bundle?.station;
  switch (state) {
    case 'loading':
      return { kind: 'resolving' };
    case 'noStationNearby':
      return refused({ reason: 'noStationNearby' });
    case 'greatLakes':
    case 'noData':
      return refused({ reason: 'noAstronomicalTide', state, stationName: station?.name ?? null });
    case 'unreachable':
      return refused({ reason: 'tideUnavailable' });
  }
  // A station whose known turns don't reach around the present.
  if (!station || !sample) return refused({ reason: 'tideUnavailable' });
  if (!(bundle.distM <= STATION_WITHIN_M)) return refused({ reason: 'noStationNearby' });
  if (water === 'asking') return { kind: 'resolving' };
  if (water === 'closed') return refused({ reason: 'closedWater' });
  if (water === 'unknown') return refused({ reason: 'unknownWater' });
  const datumOffset = datumRungHeight(buildDatumLadder(bundle.datums), 'MHW');
  if (datumOffset === null) return refused({ reason: 'noMhwDatum', stationName: station.name });
  const age = now - sample.time;
  const gap = clearance + datumOffset - sample.heightMeters;
  if (!Number.isFinite(gap) || !(age >= -MOST_AHEAD_MS)) {
    return refused({ reason: 'tideUnavailable' });
  }
  if (age > MOST_AGE_MS) return refused({ reason: 'tideNotUpdating' });
  const { providerStationId: id, name, stationType } = station;
  return {
    kind: 'computed',
    airGap: {
      clearance,
      datumOffset,
      tide: sample.heightMeters,
      gap,
      band: BAND_M,
      station: { id, name, isSubordinate: stationType === 'S' },
    },
  };
}

const refused = (refusal: AirGapRefusal): AirGapOutcome => ({ kind: 'refused', refusal });
