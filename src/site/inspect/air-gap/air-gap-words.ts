/*
 * Puts the outcome of an air gap computation into words, once for the eye and once for the ear.
 * airGapLines turns a computed gap into a figure, a band and labelled rows, while
 * airGapSpokenSummary joins the same terms into one text that also covers waiting and refusals.
 * Both draw on the same table of labels, and both take metres and convert them only while
 * formatting.
 */
import {
  type DistanceUnits,
  FEET_PER_METRE,
  formatDepth,
  formatLength,
  formatLengthWords,
  isImperial,
} from '../../../lib/units.ts';
import { tideStatusLine } from '../../tides/tide-words.ts';
import type { AirGap, AirGapOutcome, AirGapRefusal } from './air-gap.ts';

/**
 * The labels serve the card and the spoken text alike. The tests find rows by how their labels
 * begin, so rewording 'COMPUTED', 'TIDE NOW' or 'AIR GAP −' breaks them.
 */
export const AIR_GAP_WORDS = {
  eyebrow: 'AIR GAP — OBSERVATION, NOT A CLEARANCE TO PASS',
  clearance: 'CHARTED CLEARANCE',
  referredTo: 'REFERENCED TO',
  datumOffset: 'MHW ABOVE MLLW',
  tide: 'TIDE NOW',
  computed: 'COMPUTED',
  airDraft: 'YOUR AIR DRAFT',
  difference: 'AIR GAP − YOUR AIR DRAFT',
  assumedDatum: 'MHW — assumed; ZAVO publishes no vertical datum for this chart',
  airDraftHelp:
    'The highest fixed point above the waterline — include antenna, windex and burgee, not just the masthead.',
  verifyHeading: 'VERIFY VISUALLY BEFORE YOU PASS.',
  verifyBody:
    'This is a computed estimate from charted data and an astronomical tide prediction. It excludes weather, surge, river flow and your own rig height. It is the figure for the span you touched. Air draft is your upright figure; heel reduces it. Not for primary navigation.',
  otherSpansLower: 'Other spans of this bridge are charted lower.',
  liveCable: 'An overhead cable is a live conductor. Contact does not require touching it.',
  resolving: 'Resolving the tide and the chart datum…',
} as const;

const NOT_COMPUTED = 'Air gap not computed.';
const TIDE_UNAVAILABLE = 'Tide data unavailable — air gap not computed.';

/**
 * There is no default case: under strict null checks a new refusal reason without a sentence here
 * fails to compile.
 */
export function airGapRefusalText(refusal: AirGapRefusal): string {
  switch (refusal.reason) {
    case 'notNoaaChart':
      return 'Air gap is computed for U.S. NOAA charts only.';
    case 'structureCondition':
      return `Air gap not computed — this structure is charted as ${refusal.condition.toLowerCase()}.`;
    case 'noChartedClearance':
      return 'No charted vertical clearance for this span.';
    case 'noStationNearby':
      return 'No NOAA tide station near this bridge — air gap not computed.';
    case 'closedWater':
      return 'A lock, gate or dam closes the water between this span and the tide station, so no tide is known here — air gap not computed.';
    case 'unknownWater':
      return "The chart around this span can't be loaded now. A dam may close the water, so no tide is known here — air gap not computed.";
    case 'noAstronomicalTide': {
      // A known cause is followed by the short sentence, as in 'Annapolis has no usable prediction
      // data. Air gap not computed.' Where there is no status line, the general text stands alone,
      // since it already says that nothing was computed.
      const why = tideStatusLine(refusal.state, refusal.stationName);
      return why === null ? TIDE_UNAVAILABLE : `${why} ${NOT_COMPUTED}`;
    }
    case 'tideUnavailable':
      return TIDE_UNAVAILABLE;
    case 'noMhwDatum':
      return `${refusal.stationName} publishes no MHW datum — air gap not computed.`;
    case 'tideNotUpdating':
      return `TIDE NOT UPDATING — this tab stopped sampling. ${NOT_COMPUTED}`;
  }
}

export interface AirGapLines {
  figure: string;
  band: string;
  /**
   * Labels have to differ from each other, because AirGapBlock uses them as React keys.
   */
  rows: readonly { label: string; value: string; isCaution?: true }[];
}

/** The figure and the terms that it comes from, as they are read on the card. */
export function airGapLines(
  { clearance, datumOffset, tide, gap, band, station }: AirGap,
  airDraft: number | null,
  units: DistanceUnits,
): AirGapLines {
  const words = AIR_GAP_WORDS;
  const length = (metres: number, decimals: number) => formatLength(metres, units, decimals);
  // Gives the terms of the sum without a unit, so that the unit appears once, after the result.
  const plain = (metres: number) =>
    (isImperial(units) ? metres * FEET_PER_METRE : metres).toFixed(2);
  const follows = station.isSubordinate ? ' · subordinate station' : '';
  const bandText = `± ${length(band, 2)}`;
  // The sum is written with the tide's sign worked into the operator. A clearance of 10, an offset
  // of 1.5 and a tide of −0.3 read '10.00 + 1.50 + 0.30 = 11.8 m', and a tide of 0.5 reads '−
  // 0.50'.
  return {
    figure: `≈ ${length(gap, 1)}`,
    band: bandText,
    rows: [
      { label: words.clearance, value: formatDepth(clearance, units) },
      { label: words.referredTo, value: words.assumedDatum, isCaution: true },
      {
        label: words.datumOffset,
        value: `${signed(datumOffset, 2, units)} · ${station.name} ${station.id}`,
      },
      {
        label: words.tide,
        value: `${signed(tide, 2, units)} MLLW · NOAA prediction${follows}`,
      },
      {
        label: words.computed,
        value: `${plain(clearance)} + ${plain(datumOffset)} ${tide < 0 ? '+' : '−'} ${plain(Math.abs(tide))} = ${length(gap, 1)}`,
      },
      ...(airDraft === null
        ? []
        : [
            { label: words.airDraft, value: length(airDraft, 1) },
            { label: words.difference, value: `≈ ${signed(gap - airDraft, 1, units)} ${bandText}` },
          ]),
    ],
  };
}

/**
 * The length is formatted from its absolute value and the sign put in front, so that a plus is
 * shown too and the minus is the typographic one used in the labels. Zero gets a plus.
 */
const signed = (metres: number, decimals: number, units: DistanceUnits): string =>
  `${metres < 0 ? '−' : '+'}${formatLength(Math.abs(metres), units, decimals)}`;

/** The whole block as one text for screen readers. */
export function airGapSpokenSummary(
  outcome: AirGapOutcome,
  span: {
    isCable: boolean;
    otherSpansLower: boolean;
    airDraft: number | null;
    units: DistanceUnits;
  },
): string {
  const words = AIR_GAP_WORDS;
  // Conditions that don't hold leave false in the list, which the filter removes before joining.
  // The heading and the call to verify are spoken for a refusal as well.
  return [
    `${words.eyebrow}.`,
    ...spokenOutcome(outcome, span.airDraft, span.units),
    outcome.kind === 'computed' && span.otherSpansLower && words.otherSpansLower,
    span.isCable && words.liveCable,
    words.verifyHeading,
    words.verifyBody,
  ]
    .filter(Boolean)
    .join(' ');
}

/**
 * Gives a single sentence while waiting or refused, and otherwise the figure first, then its
 * terms. The sentences on the air draft are left out when it is null.
 */
function spokenOutcome(
  outcome: AirGapOutcome,
  airDraft: number | null,
  units: DistanceUnits,
): string[] {
  const words = AIR_GAP_WORDS;
  if (outcome.kind === 'resolving') return [words.resolving];
  if (outcome.kind === 'refused') return [airGapRefusalText(outcome.refusal)];
  const { clearance, datumOffset, tide, gap, band, station } = outcome.airGap;
  const said = (metres: number, decimals: number) => formatLengthWords(metres, units, decimals);
  const spokenBand = `plus or minus ${said(band, 2)}.`;
  // The difference is spoken as a word and an absolute length: a gap of 11 m against a draft of 13
  // m becomes 'minus 6.6 feet' in imperial units, so the sign doesn't depend on how a reader
  // treats a symbol.
  return [
    `Approximately ${said(gap, 1)}, ${spokenBand}`,
    `${words.clearance} ${said(clearance, 1)}.`,
    `${words.referredTo} ${words.assumedDatum}.`,
    `${words.datumOffset} ${said(datumOffset, 2)} at ${station.name}.`,
    `${words.tide} ${said(tide, 2)} above M L L W.`,
    ...(airDraft === null
      ? []
      : [
          `${words.airDraft} ${said(airDraft, 1)}.`,
          `${words.difference} approximately ${gap < airDraft ? 'minus' : 'plus'} ${said(Math.abs(gap - airDraft), 1)}, ${spokenBand}`,
          words.airDraftHelp,
        ]),
  ];
}
