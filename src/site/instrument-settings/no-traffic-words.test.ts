/*
 * Checks the wording for a quiet feed by calling the pure functions with made-up silences and
 * times, so nothing is rendered and no clock is read. One test covers the reasons and how names
 * are filled in, the other the rounding of the quiet time.
 */
import { expect, it } from 'vitest';
import { feedSilenceSentence, silenceExplanation, silenceStatusLine } from './no-traffic-words.ts';

const GATEWAY = { host: '192.168.4.1', port: 2000 };

it('names the gateway, the port and the networks in why a feed is quiet', () => {
  // Varies the networks alone, so a difference between the sentences can come from nowhere but the
  // joined list.
  const blocked = (...networks: ('domain' | 'private' | 'public')[]) =>
    silenceExplanation({ kind: 'firewallBlocks', networks }, GATEWAY);
  expect(silenceStatusLine({ kind: 'firewallBlocksAll' })).toBe(
    'CONNECTED · BLOCKED BY WINDOWS FIREWALL',
  );
  expect(blocked('private')).toContain('networks it calls Private, so nothing from 192.168.4.1');
  expect(blocked('private', 'public')).toContain('calls Private and Public, so');
  expect(blocked('domain', 'private', 'public')).toContain('calls Domain, Private and Public, so');
  expect(silenceExplanation({ kind: 'offNetwork' }, GATEWAY)).toMatch(/^Datagrams .* port 2000 /);
  expect(silenceStatusLine({ kind: 'firewallUnread' })).toBe('CONNECTED · NO TRAFFIC');
});

// The rows sit on the rounding edges. 119 499 ms rounds to 119 s and stays in seconds; 119 500
// rounds to 120 s and turns into 2 min; 150 000 is 2.5 min, which rounds up to 3. A negative time,
// as after a clock correction, counts as zero.
it.each([
  [-5, '0 s'],
  [119_499, '119 s'],
  [119_500, '2 min'],
  [150_000, '3 min'],
])('a feed quiet for %i ms is quiet for %s', (ms, words) => {
  expect(feedSilenceSentence(ms, false)).toContain(`nothing has arrived on it for ${words}.`);
  expect(feedSilenceSentence(ms, true)).toContain(`nothing has arrived on it for ${words}.`);
});
