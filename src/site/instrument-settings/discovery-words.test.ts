/*
 * Checks the wording of the discovery sentences against a table of finished texts. Each row calls
 * a sentence function while the table is being built and pairs the result with the expected
 * string, or with null where nothing should be said.
 */
import { expect, it } from 'vitest';
import {
  carriesSentence,
  foundBySentence,
  lastPositionSentence,
  notNmeaSentence,
  searchedNetworksSentence,
  searchStoppedSentence,
  sentAsSentence,
  vesselSentence,
} from './discovery-words.ts';

/**
 * Both sample networks share one range, so the interface name is what tells them apart in the
 * expected text.
 */
const network = (interfaceName: string) => ({ interfaceName, cidr: '192.168.1.0/24' });

// The rows cover the edges of the wording: one check "was" but zero "were" not made, a complete
// search gives null even with 3 unchecked, and 2349 ms is shown as 2.3 s.
it.each([
  [searchedNetworksSentence([]), 'Searched this machine.'],
  [
    searchedNetworksSentence([network('en0'), network('en1')]),
    'Searched this machine, 192.168.1.0/24 (en0) and 192.168.1.0/24 (en1).',
  ],
  [searchStoppedSentence('complete', 3), null],
  [
    searchStoppedSentence('timeLimit', 1),
    'The search stopped at its 12-second limit; 1 check was not made, so this list may be incomplete.',
  ],
  [
    searchStoppedSentence('stopped', 0),
    'The search was stopped; 0 checks were not made, so this list may be incomplete.',
  ],
  [
    foundBySentence({ found: 'announced', port: 10110, announcedAs: 'Gateway' }),
    'Announced itself as “Gateway”.',
  ],
  [
    foundBySentence({ found: 'announced', port: 10110, announcedAs: null }),
    'Answered on port 10110.',
  ],
  [sentAsSentence([]), null],
  [sentAsSentence(['GN', 'GP']), "Sent as GN, GP — each sentence's own claim."],
  [carriesSentence(['position', 'other']), 'Carries positions · other sentences.'],
  [
    lastPositionSentence(2349),
    "Last position sentence 2.3 s before the search ended, by this machine's clock.",
  ],
  [notNmeaSentence(1), 'Sent 1 line that is not NMEA 0183.'],
  [vesselSentence(null, null), null],
  [vesselSentence(null, '338123456'), 'Names the vessel MMSI 338123456.'],
])('%s', (sentence, expected) => {
  expect(sentence).toBe(expected);
});
