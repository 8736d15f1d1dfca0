/*
 * Holds the fixed wording of the network search and builds the sentences that depend on what it
 * found. The functions keep no state: they take counts, names or families that are already worked
 * out, and return finished text or null. One constant gives the time limit to both the notice
 * shown while searching and the report of a stopped search, so the two agree. The list of families
 * fixes their type and the order in which summarizeCandidate names them.
 */
import type { DiscoveryCandidate, DiscoveryResult } from '../../instruments/feeds/feed-records.ts';
import { listed } from '../../lib/listed.ts';

/** What the search for instruments on the network says, and what it tells of each that it found. */

/** The longest that a search can take. */
const SEARCH_LIMIT_SECONDS = 12;

/**
 * The keys fix, noFix, noCycle and bare have the same names as the values of fix in
 * CandidateSummary. Labels such as GATEWAY MODEL are also written out inside longer texts, so
 * renaming one means changing those sentences too.
 */
export const DISCOVERY = {
  heading: 'FIND INSTRUMENTS',
  intro:
    "DUDAriva can look for instruments on the network this machine is on. It asks the network which instrument services are announced, and tries four instrument ports on every address on it — on a shared network, that includes other boats' equipment. It sends nothing to any instrument, and nothing it finds is used until you choose it and then press the button that uses it.",
  start: 'FIND INSTRUMENTS ON THIS NETWORK',
  searching: `Searching. This takes up to ${SEARCH_LIMIT_SECONDS} seconds.`,
  stop: 'STOP',
  again: 'SEARCH AGAIN',
  failed: 'The search could not run on this machine.',
  busy: 'A search is already running.',
  nothingFound:
    "Nothing on this network answered as an instrument. A gateway that only broadcasts does not answer a search: to read one, choose A GATEWAY'S BROADCAST (UDP) above. For any other, choose THE BOAT'S NETWORK above and pick its model under GATEWAY MODEL.",
  morePositionSources:
    "More than one source on this network is sending positions. They may be one receiver reached two ways, or two receivers — and one of them may not be yours. ZAVO cannot tell them apart. Check the address against your gateway's own settings before you choose.",
  chooseLead:
    'Choosing one fills in the address below. Nothing is used until you press USE THIS FEED, or USE THIS SERVER for a Signal K server. Do not choose an address you do not recognise: anything on this network can answer a search.',
  choose: 'CHOOSE THIS ONE',
  chosenTcp: 'Filled in below. Press USE THIS FEED to use it.',
  chosenSignalK: 'Filled in below. Press USE THIS SERVER to use it.',
  transportTcp: 'NMEA 0183 over TCP',
  transportSignalK: 'Signal K server',
  silent: 'Connected, and sent nothing while it was read.',
  noCycle: 'No complete position in what it sent.',
  bare: 'Its positions come without RMC or GGA, so DUDAriva cannot use them: switch on one of the two in its settings.',
  fix: 'Its position sentences state a fix.',
  noFix: 'Its position sentences say the receiver has no fix.',
  serverClaim: 'As the server announces itself — its own claim.',
  notSampled:
    'A Signal K server is not read during a search. Its NMEA port, when it has one, is listed separately.',
  presetLabel: 'GATEWAY MODEL',
  presetNone: '—',
} as const;

/** What a found source sends, by families of sentences. */
export const CANDIDATE_FAMILIES = ['position', 'ais', 'depth', 'heading', 'other'] as const;
export type CandidateFamily = (typeof CANDIDATE_FAMILIES)[number];

/**
 * The Record type demands a word for each family, so one added to CANDIDATE_FAMILIES does not
 * compile until it has its word here.
 */
const CARRIES_WORDS: Readonly<Record<CandidateFamily, string>> = {
  position: 'positions',
  ais: 'AIS',
  depth: 'depth',
  heading: 'heading',
  other: 'other sentences',
};

// Each sentence is null where there is nothing to say.

export function searchedNetworksSentence(networks: DiscoveryResult['networks']): string {
  const places = networks.map(({ cidr, interfaceName }) => `${cidr} (${interfaceName})`);
  return `Searched ${listed(['this machine', ...places])}.`;
}

export function searchStoppedSentence(
  ended: DiscoveryResult['ended'],
  notChecked: number,
): string | null {
  // A search that ran to its end says nothing here, whatever notChecked holds.
  if (ended === 'complete') return null;
  const checks = notChecked === 1 ? '1 check was' : `${notChecked} checks were`;
  const stopped =
    ended === 'timeLimit'
      ? `The search stopped at its ${SEARCH_LIMIT_SECONDS}-second limit`
      : 'The search was stopped';
  // With timeLimit and 3 this reads: The search stopped at its 12-second limit; 3 checks were not
  // made, so this list may be incomplete.
  return `${stopped}; ${checks} not made, so this list may be incomplete.`;
}

/**
 * A candidate found by its announcement but with a null or empty name falls back to the port, so
 * no empty quotation marks appear.
 */
export const foundBySentence = ({
  found,
  port,
  announcedAs,
}: Pick<Extract<DiscoveryCandidate, { kind: 'tcp' }>, 'found' | 'port' | 'announcedAs'>): string =>
  found === 'announced' && announcedAs
    ? `Announced itself as “${announcedAs}”.`
    : `Answered on port ${port}.`;

export const sentAsSentence = (talkers: readonly string[]): string | null =>
  talkers.length === 0 ? null : `Sent as ${talkers.join(', ')} — each sentence's own claim.`;

export const carriesSentence = (families: readonly CandidateFamily[]): string | null =>
  families.length === 0
    ? null
    : `Carries ${families.map((family) => CARRIES_WORDS[family]).join(' · ')}.`;

/**
 * Rounds to tenths of a second, and toFixed keeps the zero: 2400 ms gives 2.4 and 2960 ms gives
 * 3.0. It takes no null, so a candidate without a position sentence must be left out before the
 * call.
 */
export const lastPositionSentence = (ageMs: number): string =>
  `Last position sentence ${(Math.round(ageMs / 100) / 10).toFixed(1)} s before the search ended, by this machine's clock.`;

export function notNmeaSentence(lines: number): string | null {
  if (lines === 0) return null;
  return lines === 1
    ? 'Sent 1 line that is not NMEA 0183.'
    : `Sent ${lines} lines that are not NMEA 0183.`;
}

export function vesselSentence(name: string | null, mmsi: string | null): string | null {
  // A null or empty MMSI passes through && unchanged, and filter(Boolean) then drops it as it
  // drops a missing name, so no stray comma or bare label is left.
  const known = [name, mmsi && `MMSI ${mmsi}`].filter(Boolean);
  return known.length === 0 ? null : `Names the vessel ${known.join(', ')}.`;
}

export const refusedConnectionsSentence = (permissionHome: string): string =>
  `This machine refused some connections before they were sent. Its own settings may not be letting DUDAriva reach devices on this network: look in ${permissionHome}. Allow it there, then search again.`;
