import { expect, it } from 'vitest';
import { sourceLabel } from './source-label.ts';
import { summarize } from './source-summary.ts';

it('says what a sample carries, and who sent it', () => {
  const lines = [
    '$gprmc,,V,,,,,,,,,,N*53',
    '$GPGSV,1,1,00*79',
    '$SDDPT,2.4,0.5*7B',
    '!AIVDM,1,1,,A,0,0*00',
    '$PGRMZ,93,f,3*21',
    '$GPRMC*4B',
    // An address claim of a known maker, its heading, and an address that only claims.
    '18EEFF24#000020E800000000',
    '09F11224#00102700000000FF',
    '18EEFF07#0100E0FF00000000',
    '@2ZZZZZFF24#00',
  ];
  expect(summarize(lines)).toEqual({
    carries: ['position', 'cog', 'sog', 'heading', 'depth', 'ais'],
    devices: [
      { by: 'talker', id: 'AI', words: 'AIS (AI)', carries: ['ais'] },
      { by: 'talker', id: 'GP', words: 'GPS receiver (GP)', carries: ['position', 'cog', 'sog'] },
      { by: 'talker', id: 'SD', words: 'depth sounder (SD)', carries: ['depth'] },
      { by: 'address', id: '7', words: 'device at address 7', carries: [] },
      { by: 'address', id: '36', words: 'Simrad (address 36)', carries: ['heading'] },
    ],
    lines: 10,
  });
  expect(summarize([])).toEqual({ carries: [], devices: [], lines: 0 });
});

it('lists 16 talkers and 16 addresses', () => {
  const talkers = Array.from({ length: 17 }, (_, at) => `$A${String.fromCharCode(65 + at)}`);
  const addresses = Array.from({ length: 17 }, (_, at) => (16 + at).toString(16).toUpperCase());
  const summary = summarize([
    ...talkers.map((talker, at) => `${talker}${at < 16 ? 'GSV' : 'DPT'},`),
    ...addresses.map((address, at) => `${at < 16 ? '09F801' : '09F112'}${address}#`),
  ]);
  expect(summary.devices).toHaveLength(32);
  // A talker without room still says what the source carries; an address doesn't.
  expect(summary.carries).toEqual(['position', 'depth']);
});

it.each([
  ['serial', 'nmea0183', '/dev/ttyUSB0', ['GP'], 'GPS receiver on USB (ttyUSB0)'],
  ['serial', null, '\\\\.\\COM12', [], 'Serial device on USB (COM12)'],
  [
    ...(['tcp', 'ydraw', '192.168.4.1:1456', ['GP']] as const),
    'NMEA 2000 gateway on the network at 192.168.4.1:1456 · YD RAW',
  ],
  ['tcp', null, '10.0.0.5:2000', [], 'Device on the network at 10.0.0.5:2000'],
  ['tcp', 'nmea0183', '10.0.0.5:2000', [], 'NMEA 0183 feed on the network at 10.0.0.5:2000'],
  [
    ...(['udp', 'nmea0183', '192.168.1.20:10110', ['GP', 'SD']] as const),
    'NMEA 0183 instruments broadcast from 192.168.1.20 (UDP 10110)',
  ],
  ['can', 'can', 'can0', [], 'NMEA 2000 backbone on can0'],
  ['signalk', 'signalk', '10.0.0.5:3000', [], 'Signal K server at 10.0.0.5:3000'],
] as const)('names a source: %s %s %s', (transport, protocol, where, talkers, label) => {
  expect(sourceLabel({ transport, protocol, where, talkers })).toBe(label);
});
