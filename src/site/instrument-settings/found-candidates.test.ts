/*
 * Checks what is said of a found source and when several sources of position are reported, by
 * feeding made-up samples of raw lines through the real summary. The lines arrive at 9600 ms and
 * the search ends at 12000 ms, which gives the age of 2.4 s expected below.
 */
import { expect, it } from 'vitest';
import type { DiscoveryCandidate } from '../../instruments/feeds/feed-records.ts';
import { DISCOVERY } from './discovery-words.ts';
import { sentencesOf } from './FoundCandidateRow.tsx';
import { severalPositionSources } from './found-candidates.ts';

const RMC = '$GPRMC,120000.00,A,4221.6,N,07103.0,W,5.0,90.0,010627,,,A';
const SEARCH_MS = 12_000;

const tcp = (lines: string[], host = '10.0.0.5'): DiscoveryCandidate => ({
  kind: 'tcp',
  host,
  port: 10110,
  found: 'port',
  announcedAs: null,
  lines: lines.map((line) => ({ at: 9600, line })),
  notNmea: 0,
  bytes: 100,
  protocol: 'nmea0183',
});

// GLL gives a position but is neither RMC nor GGA, so it ends as bare. An RMC with empty
// coordinates could tell of a fix but completes no position, hence noCycle.
it.each<[string[], string[]]>([
  [[], ['Connected, and sent nothing while it was read.']],
  [
    [RMC, '!AIVDM,1,1,,A,15M,0'],
    [
      "Sent as AI, GP — each sentence's own claim.",
      'Carries positions · AIS.',
      'Its position sentences state a fix.',
      "Last position sentence 2.4 s before the search ended, by this machine's clock.",
    ],
  ],
  [['$GPGLL,4221.6,N,07103.0,W,120000,V,N'], ['Carries positions.', DISCOVERY.bare]],
  [['$GPRMC,120000.00,A,,,,,5.0,90.0,010627,,,A'], ['Carries positions.', DISCOVERY.noCycle]],
  [['$PGRMZ,1,f,3'], ['Carries other sentences.']],
])('of %j it says %j', (lines, expected) => {
  const said = sentencesOf(tcp(lines), SEARCH_MS);
  expect(said[0]).toBe('Answered on port 10110.');
  expect(said).toEqual(expect.arrayContaining(expected));
});

// Talkers are counted, not hosts: in the last row one host sends as both GP and GN, which makes
// two.
it.each([
  [[tcp([RMC])], false],
  [[tcp([RMC]), tcp([RMC], '10.0.0.6')], true],
  [[tcp([RMC, RMC.replace('GP', 'GN')])], true],
])('%# may be two receivers: %s', (candidates, expected) => {
  const counts = { checked: 0, notChecked: 0, refusedByThisMachine: 0, announcementsDropped: 0 };
  const result = { networks: [], candidates, ...counts, candidatesDropped: 0 };
  expect(severalPositionSources({ ...result, durationMs: SEARCH_MS, ended: 'complete' })).toBe(
    expected,
  );
});
