import { expect, it } from 'vitest';
import { readSignalKAddress } from './address.ts';

it.each([
  { host: ' Boat.Local ', port: '', server: 'boat.local 3000' },
  { host: 'boat.local', port: ' 3001 ', server: 'boat.local 3001' },
  { host: '192.168.1.5:3443', port: '80', server: '192.168.1.5 3443' },
  { host: '[FE80:0::1]', port: '', server: '[fe80::1] 3000' },
  { host: '[::1]:99', port: '', server: '[::1] 99' },
  { host: 'http://boat.local/admin/?a=1', port: '3000', server: 'boat.local 80' },
  { host: 'WS://boat.local:3000', port: '1', server: 'boat.local 3000' },
  { host: 'bøat.local', port: 1, server: 'xn--bat-0na.local 1' },
])('$host with port "$port" is $server', ({ host, port, server }) => {
  const reading = readSignalKAddress({ host, port });
  expect(reading.ok && `${reading.server.host} ${reading.server.port}`).toBe(server);
});

it.each([
  { host: ' ', reason: 'emptyHost' },
  { host: ':3000', reason: 'emptyHost' },
  { host: `https://${'a'.repeat(246)}`, reason: 'hostTooLong' },
  { host: 'captain@boat.local', reason: 'hostHasCredentials' },
  { host: 'http://captain:secret@boat.local', reason: 'hostHasCredentials' },
  { host: 'wss://boat.local', reason: 'secureAddress' },
  { host: 'ftp://boat.local', reason: 'notAWebAddress' },
  { host: 'mailto:captain', reason: 'notAWebAddress' },
  { host: 'fe80::1', reason: 'hostHasIllegalCharacters' },
  { host: 'boat,local', reason: 'hostHasIllegalCharacters' },
  { host: 'boat/admin', reason: 'hostHasIllegalCharacters' },
  { host: 'bo<at', reason: 'hostHasIllegalCharacters' },
  { host: 'boat\u0007', reason: 'hostHasIllegalCharacters' },
  { host: 'boat', port: '30.5', reason: 'portNotAnInteger' },
  { host: 'boat', port: 'abc', reason: 'portNotAnInteger' },
  { host: 'boat', port: 0, reason: 'portOutOfRange' },
  { host: 'boat:65536', reason: 'portOutOfRange' },
])('"$host" is refused: $reason', ({ host, port = '', reason }) => {
  expect(readSignalKAddress({ host, port })).toEqual({ ok: false, reason });
});
