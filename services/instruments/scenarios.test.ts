/*
 * Plays the scenarios second by second without waiting, and reads their lines with the
 * application's own framers and decoders. What comes out is held against `ownPosition` and the
 * heights of the sample harbour, so that both the wording of the lines and the planned courses are
 * tested. The clock stands at `START`; only `reportsOf` moves it on.
 */
import { expect, it } from 'vitest';
import { framerFor } from '../../desktop/src/instruments/framing/feed-framer.ts';
import { sampleHeight } from '../../sample-harbour/index.ts';
import { readVdm, VdmAssembler } from '../../src/instruments/ais/ais-armour.ts';
import { decodeAisMessage } from '../../src/instruments/ais/ais-messages.ts';
import type { AisReport } from '../../src/instruments/ais/ais-report.ts';
import { createOwnShipReader } from '../../src/instruments/feeds/n2k-readers.ts';
import { readSentence } from '../../src/instruments/nmea/sentences.ts';
import { distanceAndBearing, type Position } from '../../src/lib/geodesy.ts';
import { secondsOf } from './recording.ts';
import { ownPosition, PASSAGE_SECONDS, SCENARIOS } from './scenarios.ts';

const START = Date.parse('2027-06-01T10:00:00Z');
const names = Object.keys(SCENARIOS) as (keyof typeof SCENARIOS)[];

/** Everything that a scenario's AIS messages say, with the second in which they were heard. */
function reportsOf(name: keyof typeof SCENARIOS, seconds: number) {
  // Kept for the whole run, since a message may span sentences: a class A station's static data
  // has 424 bits, which make 71 characters of six bits, and one sentence carries 60.
  const parts = new VdmAssembler();
  const reports: { second: number; report: AisReport }[] = [];
  for (let second = 0; second < seconds; second++) {
    for (const line of SCENARIOS[name].heard(second, new Date(START + second * 1000))) {
      const read = readSentence(line);
      const fragment = read.ok ? readVdm(read.sentence) : null;
      const whole = fragment ? parts.accept(fragment) : null;
      if (whole?.kind !== 'complete') continue;
      const decoded = decodeAisMessage(whole.bits);
      if (decoded.ok) reports.push({ second, report: decoded.report });
    }
  }
  return reports;
}

/**
 * `sampleHeight` takes the longitude first.
 */
const afloat = ({ latitude, longitude }: Position) => sampleHeight(longitude, latitude) < -1;
const metresBetween = (a: Position, b: Position) =>
  distanceAndBearing(a.latitude, a.longitude, b.latitude, b.longitude).distanceMeters;

it.each(names)('%s: every line is a whole sentence, at a rate that feeds pass on', (name) => {
  const framer = framerFor(name === 'bus' ? 'ydraw' : undefined, () => 1000);
  const lines = SCENARIOS[name].heard(0, new Date(START));
  expect(framer.push(lines.map((line) => `${line}\r\n`).join(''))).toHaveLength(lines.length);
  // In `moored`, the 120 boats add 4 position and 4 static sentences to each second, beside the
  // boat's own.
  for (let second = 0; second < 60; second++)
    expect(SCENARIOS[name].heard(second, new Date(START)).length).toBeLessThan(40);
});

it('gives the same fixes over an NMEA 2000 bus', () => {
  const framer = framerFor('ydraw');
  const reader = createOwnShipReader({ now: () => START });
  const lines = SCENARIOS.bus.heard(5, new Date(START)).map((line) => `${line}\n`);
  const outcomes = framer.push(lines.join('')).map((line) => reader.accept(line));
  const { latitude, longitude } = ownPosition(5);
  // Other outcomes may come before the fix. The speed is that of the passage: 14 knots are 7.2
  // metres per second.
  expect(outcomes.find(({ kind }) => kind === 'fix')).toMatchObject({
    sample: {
      latitude: expect.closeTo(latitude, 6),
      longitude: expect.closeTo(longitude, 6),
      speedMps: expect.closeTo(7.2, 1),
    },
  });
});

it('keeps all boats afloat', () => {
  // At 14 knots, ten seconds are about 72 metres.
  for (let second = 0; second < PASSAGE_SECONDS; second += 10)
    expect(ownPosition(second)).toSatisfy(afloat);
  // A moored boat reports its position every 30 seconds, so one minute hears each of them twice.
  const aground = reportsOf('moored', 60).filter(
    ({ report }) => report.kind === 'position' && !afloat(report),
  );
  expect(aground).toEqual([]);
});

// The limits leave room above the planned distances: 60 metres in `traffic`, 40 in `overtaking`
// and 900 for both beacons.
it.each([
  ['traffic', 367_001_230, 100],
  ['overtaking', 367_001_230, 100],
  ['distress', 970_123_456, 1000],
  ['beacontest', 972_123_456, 1000],
] as const)('%s: %s comes closer than %i metres', (name, mmsi, metres) => {
  // The meeting is at second 300, in the middle of the 600. Without a single report `Math.min`
  // gives Infinity, and the test fails.
  const closest = Math.min(
    ...reportsOf(name, 600).flatMap(({ second, report }) =>
      report.kind === 'position' && report.mmsi === mmsi
        ? metresBetween(report, ownPosition(second))
        : [],
    ),
  );
  expect(closest).toBeLessThan(metres);
});

// 11:45:30.505 is 11 × 3600 + 45 × 60 + 30.505 = 42,330.505. The `!PDGY` line states seconds of
// the day already; the AIS sentence states no time.
it.each([
  ['11:45:30.505 R 09F10505 80 15 00 40', 42_330.505],
  ['A114530.505 11FF3 1F119 00FF', 42_330.505],
  ['!PDGY,129025,2,2,255,62082.622,NnKaFgIauA0=', 62_082.622],
  ['$GNGLL,4426.11,N,07140.55,W,114530,A*2C', 42_330],
  ['$GPRMC,114530.50,V,,,,,,,,,,N*53', 42_330.5],
  ['!AIVDM,1,1,,A,13njCt031t0DA=lN2:jKmad60l1p,0*12', null],
])('finds the time in %s', (line, seconds) => {
  expect(secondsOf(line)).toBe(seconds);
});
