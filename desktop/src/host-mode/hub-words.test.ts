import { expect, it } from 'vitest';
import type { StopReason } from './host-state.ts';
import {
  approvalRowWords,
  OPEN_WIFI_LINE,
  servePromptWords,
  stateWords,
  stopWords,
} from './hub-words.ts';
import type { ServeRequest } from './networks/hub-networks.ts';
import type { HostWordsKey } from './system/hub-platform.ts';

it.each<[HostWordsKey, StopReason, string, string, string]>([
  ['linux', { why: 'managed' }, 'HOST MODE STOPPED', 'Host Mode is off.', 'TRY AGAIN'],
  ['mac', { why: 'error' }, 'HOST MODE STOPPED', 'Nothing is being shared.', 'TRY AGAIN'],
  [
    ...(['windows', { why: 'unsupported', rules: ['A', 'B'] }] as const),
    ...(['REMOVE THE BLOCK IN WINDOWS', 'delete: A, B. Then', 'TRY AGAIN'] as const),
  ],
  [
    ...(['windows', { why: 'port-moved', port: 7348 }] as const),
    ...(['NEW PORT, NEW RULE', 'moved to 7348.', 'TURN ON HOST MODE'] as const),
  ],
])('says on %s why it stopped: %j', (system, reason, title, body, action) => {
  expect(stopWords(reason, system)).toEqual({
    title,
    action,
    body: expect.stringContaining(body),
  });
});

it('sends phones to the code only where there is one', () => {
  const words = (...addresses: string[]) =>
    stateWords({ phase: 'serving', advertising: 'failed', addresses, port: 7347 }, 'linux')?.body;
  expect(words('fd00::2', '192.168.1.5')).toContain('by scanning the QR code');
  expect(words('fd00::2')).toContain('no phone can join here');
});

const wifi: ServeRequest = {
  id: 'q',
  interface: 'wlan0',
  link: 'wifi',
  router: '172.20.10.1',
  ssid: null,
  open: false,
  rememberable: true,
  suggestedLabel: 'Wi-Fi network',
};

it.each<[Partial<ServeRequest>, string, string | undefined, string[]]>([
  [{ ssid: 'Harbour' }, 'Serve on "Harbour"?', 'Harbour', []],
  [{}, 'Serve on the network this computer is on now?', 'iPhone hotspot', []],
  [
    { link: 'ethernet', router: null },
    'Serve on the wired network?',
    '',
    ['Ethernet · router none'],
  ],
  [
    { rememberable: false, open: true, ssid: 'Café' },
    'Serve on this network this time?',
    undefined,
    [expect.stringContaining("can't recognise"), OPEN_WIFI_LINE],
  ],
])('asks about a network that is %j', (network, title, name, lines) => {
  const words = servePromptWords({ ...wifi, ...network }, 'linux');
  expect([words.title, words.label?.value, words.lines]).toEqual([title, name, lines]);
});

it('names an approved network', () => {
  const network = { label: 'Boat Wi-Fi', link: 'wifi', router: '192.168.1.1' } as const;
  const text = 'Boat Wi-Fi · Wi-Fi · router 192.168.1.1 · approved 3 Mar';
  expect(approvalRowWords(network, '3 Mar').text).toBe(text);
});
