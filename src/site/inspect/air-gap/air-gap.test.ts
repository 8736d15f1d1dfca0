/*
 * Checks computeAirGap together with the wording built on it, comparing finished texts instead of
 * bare numbers. One bridge with a valid tide is the base, and each case replaces just the inputs
 * that it is about. The cases cover the sum for a tide above and below datum, the refusals with
 * their order, and the spoken text.
 */
import { describe, expect, it } from 'vitest';
import type { TideReading } from '../../tides/tide-reading.ts';
import { type AirGapInput, computeAirGap } from './air-gap.ts';
import { airGapLines, airGapRefusalText, airGapSpokenSummary } from './air-gap-words.ts';

/**
 * Passed in as the present, so that a sample's age depends on agoSeconds alone.
 */
const NOW = Date.UTC(2027, 5, 1);

/**
 * The datums put MHW 1.5 m above MLLW. Changes replace whole top-level keys, so a case that alters
 * the bundle has to spread the old one into it. A negative agoSeconds puts the sample in the
 * future.
 */
function tide(heightMeters: number, changes: object = {}, agoSeconds = 0): TideReading {
  return {
    state: 'reading',
    bundle: {
      station: {
        id: 'noaa:8575512',
        providerStationId: '8575512',
        name: 'Annapolis',
        stationType: 'R',
      },
      distM: 5000,
      datums: { MLLW: 1, MHW: 2.5 },
    },
    sample: { heightMeters, time: NOW - agoSeconds * 1000 },
    ...changes,
  } as unknown as TideReading;
}

const BRIDGE: AirGapInput = {
  chartSource: 'NOAA_ENC',
  clearanceMetres: 10,
  condition: null,
  tide: tide(0.5),
  water: 'open',
};

/**
 * Throws the outcome's kind when nothing was computed, so a failing case names it. A row that is
 * absent gives undefined.
 */
function figures(input: Partial<AirGapInput>, airDraft: number | null = null) {
  const outcome = computeAirGap({ ...BRIDGE, ...input }, NOW);
  if (outcome.kind !== 'computed') throw new Error(outcome.kind);
  const { figure, band, rows } = airGapLines(outcome.airGap, airDraft, 'metric');
  const row = (start: string) => rows.find(({ label }) => label.startsWith(start))?.value;
  return [figure, band, row('COMPUTED'), row('TIDE NOW'), row('AIR GAP −')];
}

describe('the room under a bridge', () => {
  it('is its clearance above high water, and what the tide has fallen since', () => {
    expect(figures({})).toEqual([
      '≈ 11.0 m',
      '± 0.30 m',
      '10.00 + 1.50 − 0.50 = 11.0 m',
      '+0.50 m MLLW · NOAA prediction',
      undefined,
    ]);
    // 10 + 1.5 + 0.3 makes 11.8, and taking off the draft of 13.8 leaves −2.0. The band doesn't
    // depend on the tide and stays at 0.30.
    expect(figures({ tide: tide(-0.3) }, 13.8)).toEqual([
      '≈ 11.8 m',
      '± 0.30 m',
      '10.00 + 1.50 + 0.30 = 11.8 m',
      '−0.30 m MLLW · NOAA prediction',
      '≈ −2.0 m ± 0.30 m',
    ]);
  });

  // Several cases lie just past a limit: 20,500 m against 20,000 m, 240 seconds against 180, and
  // seven hours ahead against six. The first also lacks a clearance, which shows that the chart's
  // source is judged earlier.
  it.each<[string, Partial<AirGapInput>, string]>([
    [
      'another chart, before all else',
      { chartSource: 'UKHO', clearanceMetres: null },
      'Air gap is computed for U.S. NOAA charts only.',
    ],
    [
      'a bridge being built',
      { condition: 'Under construction' },
      'Air gap not computed — this structure is charted as under construction.',
    ],
    ['no clearance', { clearanceMetres: null }, 'No charted vertical clearance for this span.'],
    [
      'a station too far away',
      { tide: tide(0.5, { bundle: { ...tide(0).bundle, distM: 20_500 } }) },
      'No NOAA tide station near this bridge — air gap not computed.',
    ],
    [
      'a lake behind a lock',
      { water: 'closed' },
      'A lock, gate or dam closes the water between this span and the tide station, so no tide is known here — air gap not computed.',
    ],
    [
      'water whose chart is out of reach',
      { water: 'unknown' },
      "The chart around this span can't be loaded now. A dam may close the water, so no tide is known here — air gap not computed.",
    ],
    [
      'a station without high water',
      { tide: tide(0.5, { bundle: { ...tide(0).bundle, datums: { MLLW: 1 } } }) },
      'Annapolis publishes no MHW datum — air gap not computed.',
    ],
    [
      'a station without predictions',
      { tide: tide(0.5, { state: 'noData' }) },
      'Annapolis has no usable prediction data. Air gap not computed.',
    ],
    [
      'a tide of four minutes ago',
      { tide: tide(0.5, {}, 240) },
      'TIDE NOT UPDATING — this tab stopped sampling. Air gap not computed.',
    ],
    [
      'a tide of seven hours ahead',
      { tide: tide(0.5, {}, -7 * 3600) },
      'Tide data unavailable — air gap not computed.',
    ],
    [
      'a tide that cannot be told now',
      { tide: tide(0.5, { sample: null }) },
      'Tide data unavailable — air gap not computed.',
    ],
  ])('is not told for %s', (_, input, words) => {
    const outcome = computeAirGap({ ...BRIDGE, ...input }, NOW);
    // An outcome that isn't a refusal makes this false, which matches none of the texts.
    expect(outcome.kind === 'refused' && airGapRefusalText(outcome.refusal)).toBe(words);
  });

  it('is spoken whole, with what warns', () => {
    const span = { isCable: true, otherSpansLower: true, airDraft: 13, units: 'imperial' as const };
    const spoken = airGapSpokenSummary(computeAirGap(BRIDGE, NOW), span);
    // The gap of 11.0 m is 36.1 feet, the band of 0.30 m is 0.98 feet, and the 2 m missing to the
    // draft of 13 m are 6.6 feet.
    expect(spoken).toContain('Approximately 36.1 feet, plus or minus 0.98 feet.');
    expect(spoken).toContain('approximately minus 6.6 feet');
    // Fixes the order too: lower spans, then the live cable, then the call to verify.
    expect(spoken).toMatch(
      /charted lower\. An overhead cable .* VERIFY VISUALLY BEFORE YOU PASS\./,
    );
  });
});
