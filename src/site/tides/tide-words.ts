import type { NoDataReason } from './tide-basis.ts';
import type { TideExtreme } from './tide-extremes.ts';
import {
  formatStationDistance,
  formatTideHeight,
  formatTideMoment,
  type TideUnit,
} from './tide-formats.ts';
import type { TideProximity, TideReading } from './tide-reading.ts';
import type { TideState } from './tide-sample.ts';

/** Every sentence about the tide. */

export const TIDE_WORDS = {
  panel: 'Tide',
  heading: 'TIDE — PREDICTION, NOT A MEASUREMENT',
  aboveDatum: 'above chart datum',
  predictionNote: 'NOAA PREDICTION — ASTRONOMICAL · EXCLUDES WEATHER, SURGE AND RIVER FLOW',
  datumNote: 'Heights are above chart datum (MLLW), at the station named — not at your position.',
  currentNote:
    'FLOOD, EBB and SLACK tell of the height, not of the current, which may turn hours later.',
  keelNote: 'VEVErer does not compute the depth under your keel.',
  curveEyebrow: 'PREDICTED HIGHS & LOWS · ASTRONOMICAL',
  nextExtremes: 'NEXT HIGHS & LOWS',
  noCurve: 'No curve for this window — the prediction here does not span it.',
  curveLabel: 'Predicted tide curve — hover or use arrow keys to read a time.',
  scrubHint: 'Hover the curve, or use the arrow keys, to read a time.',
  /** Where nothing hovers. */
  tapHint: 'Tap the curve to read a time.',
  noFurther: (kind: TideExtreme['kind']) =>
    `No further ${kind.toUpperCase()} in the prediction window.`,
  missing: (reason: NoDataReason) => `Missing: ${NO_DATA_WORDS[reason]}.`,
  fromMiddle: (distance: string) => `${distance} from the middle of the chart`,
  zone: (name: string) => `TIMES IN ${name}`,
  marker: (name: string) => `Tide station ${name}`,
  /** In the chart's corner, while there is no figure to show. */
  chip: 'TIDE',
  nearest: 'nearest',
} as const;

/** Each goes on after "Missing:". */
const NO_DATA_WORDS: Readonly<Record<NoDataReason, string>> = {
  constants: 'station serves no harmonic constants',
  datums: 'station datum ladder is missing MSL/MLLW',
  referenceConstants: "subordinate station's reference serves no harmonic constants",
  referenceDatums: 'reference datum ladder is missing MSL/MLLW',
  offsets: 'subordinate offsets row is missing or incomplete',
  unknownConstituents: 'a part of this tide that VEVErer cannot predict',
};

export const TIDE_STATE_SENTENCES: Readonly<Record<TideState, string>> = {
  FLOOD: 'the water is rising',
  EBB: 'the water is falling',
  SLACK: 'the water is barely moving up or down, though a current may run',
  HIGH: 'at or near high water',
  LOW: 'at or near low water',
};

export function tideStatusLine(
  state: TideReading['state'],
  stationName: string | null,
): string | null {
  switch (state) {
    case 'reading':
      return null;
    case 'loading':
      return 'Resolving the nearest tide station…';
    case 'noStationNearby':
      return 'No NOAA tide station near this position.';
    case 'greatLakes':
      return stationName === null
        ? 'The Great Lakes have no astronomical tide to predict. Level here is driven by wind and seiche, which VEVErer does not predict.'
        : `${stationName} is a Great Lakes gauge — no astronomical tide is predicted there.`;
    case 'noData':
      return `${stationName ?? 'This station'} has no usable prediction data.`;
    case 'unreachable':
      return 'No tide prediction is available here right now.';
  }
}

/** What is said of a station that lies far off; null for one that needs no such word. */
export const proximityWords = (proximity: TideProximity | null) =>
  proximity === 'distant' || proximity === 'far' ? PROXIMITY_WORDS[proximity] : null;

const PROXIMITY_WORDS = {
  distant: {
    banner: 'DISTANT STATION — TIMING/HEIGHT MAY DIFFER HERE',
    sentence: 'DISTANT STATION — the tide here may differ.',
    badge: 'DISTANT STATION',
    chip: 'DISTANT',
    spoken: 'Distant station — timing and height may differ at your position.',
  },
  far: {
    banner: 'FAR STATION — TIMING/HEIGHT WILL DIFFER HERE',
    sentence: 'FAR STATION — the nearest one there is, and the tide here will differ.',
    badge: 'FAR STATION',
    chip: 'FAR',
    spoken:
      'Far station — this is the nearest NOAA station there is, and timing and height will differ at your position.',
  },
} as const;

/** The tide at a place in one sentence, for those who listen; a far station adds its own. */
export function spokenTide(reading: TideReading, unit: TideUnit): string {
  const { state, bundle, sample, proximity, isKept } = reading;
  if (!sample || !bundle) {
    return [TIDE_WORDS.panel, tideStatusLine(state, bundle?.station.name ?? null)]
      .filter(Boolean)
      .join(': ');
  }
  const { heightMeters, nextExtreme } = sample;
  const parts = [
    `Tide at ${bundle.station.name}: ${formatTideHeight(heightMeters, unit)} above chart datum`,
    TIDE_STATE_SENTENCES[sample.state],
    nextExtreme &&
      `next ${nextExtreme.kind} water at ${formatTideMoment(nextExtreme.time, sample.time)}`,
  ].filter(Boolean);
  const away = formatStationDistance(bundle.distM, unit === 'FT' ? 'imperial' : 'metric');
  const caveat =
    isKept && proximity === 'far' && away
      ? `Far station — ${TIDE_WORDS.fromMiddle(away)}.`
      : proximityWords(proximity)?.spoken;
  return [`${parts.join(', ')}.`, caveat].filter(Boolean).join(' ');
}

export function curveLabel(extremes: readonly TideExtreme[], unit: TideUnit, now: number): string {
  const turns = extremes.map(({ kind, time, heightMeters }) => {
    const height = formatTideHeight(heightMeters, unit);
    return `${kind === 'high' ? 'High' : 'Low'} ${height} at ${formatTideMoment(time, now)}`;
  });
  return turns.length > 0 ? `${TIDE_WORDS.curveLabel} ${turns.join('. ')}.` : TIDE_WORDS.curveLabel;
}
