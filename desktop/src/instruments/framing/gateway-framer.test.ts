import { describe, expect, it } from 'vitest';
import type { GatewayFormat } from '../../../../src/instruments/feeds/feed-records.ts';
import { framerFor } from './feed-framer.ts';
import { GatewayFramer } from './gateway-framer.ts';

/** What one line or packet gives: the line that goes on, or the counter that it adds to. */
function outcome(format: GatewayFormat, text: string) {
  const framer = new GatewayFramer(format);
  const lines = framer.push(text);
  const counted = Object.entries(framer.counters).filter(([, count]) => count > 0);
  if (lines.length > 0) return lines;
  return Object.fromEntries(counted);
}

const TOO_LONG = 'AB'.repeat(224);

describe('text formats', () => {
  it.each<[GatewayFormat, string, unknown]>([
    ['ydraw', '11:45:30.505 R 09f80103 80 15 00 40 1f ff 7f ff', ['09F80103#801500401FFF7FFF']],
    ['ydraw', '11:45:30.505 T 18EA0503', ['18EA0503#']],
    ['ydraw', '11:45:30.505 R 09F80103 80 15 00 40 1F FF 7F FF 00', { malformed: 1 }],
    ['ydraw', '11:45:30.505  R 09F80103 80', { malformed: 1 }],
    ['ydraw', '11:45:30.505 R 20000000 80', { malformed: 1 }],
    ['ydraw', `11:45:30.505 R ${'0'.repeat(600)}`, { overlong: 1 }],
    ['actisense-n2k-ascii', 'A060069.078 0F1D4 1f112 ff2bc2', ['@41F1121D0F#FF2BC2']],
    ['actisense-n2k-ascii', 'A060069.078 0F1D4 1F112 FF2', { malformed: 1 }],
    ['actisense-n2k-ascii', 'A060069.078 0F1D4 1F112 ', { malformed: 1 }],
    ['actisense-n2k-ascii', `A060069.078 0F1D4 1F112 ${TOO_LONG}`, { overLength: 1 }],
    ['ikonvert', '!PDGY,129025,2,3,255,62082.622,NnKaFgIauA0=', ['@21F801FF03#36729A16021AB80D']],
    [
      'ikonvert',
      '!PDGY,129025,2,3,255,62082.622,NnKaFgIauA0=*28',
      ['@21F801FF03#36729A16021AB80D'],
    ],
    ['ikonvert', '!PDGY,129025,2,3,255,62082.622,NnKaFgIauA0=*00', { badChecksum: 1 }],
    ['ikonvert', 'something else*00', { malformed: 1 }],
    ['ikonvert', '$PDGY,000000,4,,0,1,0,0,0', { status: 1 }],
    ['ikonvert', '!PDGY,129025,8,3,255,1,NnKa', { malformed: 1 }],
    ['ikonvert', '!PDGY,129025,2,256,255,1,NnKa', { malformed: 1 }],
    ['ikonvert', '!PDGY,262144,2,3,255,1,NnKa', { malformed: 1 }],
    ['ikonvert', '!PDGY,129025,2,3,255,1,NnKaFgIauA0', { malformed: 1 }],
    ['ikonvert', `!PDGY,129025,2,3,255,1,${'AAAA'.repeat(75)}`, { overLength: 1 }],
  ])('%s: %s', (format, line, gives) => {
    expect(outcome(format, `${line}\r\n`)).toEqual(gives);
  });
});

describe('packets', () => {
  const MESSAGE = [0x93, 13, 2, 0x01, 0xf8, 0x01, 255, 3, 0, 0, 0, 0, 2, 0x10, 0xab];
  const LINE = '@21F801FF03#10AB';

  const text = (bytes: number[]) => String.fromCharCode(...bytes);
  const framed = (bytes: number[]) =>
    text([0x10, 2, ...bytes.flatMap((byte) => (byte === 0x10 ? [byte, byte] : byte)), 0x10, 3]);
  const withSum = (bytes: number[]) => [...bytes, -bytes.reduce((a, b) => a + b, 0) & 0xff];
  const changed = (at: number, byte: number) => framed(withSum(MESSAGE.with(at, byte)));
  const packet = framed(withSum(MESSAGE));

  it.each<{ what: string; sent: string; gives: unknown }>([
    { what: 'a message, with its escaped byte', sent: packet, gives: [LINE] },
    { what: 'noise between packets', sent: `ab\x10c${packet}de`, gives: [LINE] },
    { what: 'a wrong sum', sent: framed([...MESSAGE, 0]), gives: { badChecksum: 1 } },
    { what: 'another command', sent: changed(0, 0xa0), gives: { status: 1 } },
    { what: 'a wrong length', sent: changed(1, 12), gives: { malformed: 1 } },
    { what: 'a wrong data length', sent: changed(12, 3), gives: { malformed: 1 } },
    { what: 'a priority of 8', sent: changed(2, 8), gives: { malformed: 1 } },
    { what: 'a broken escape', sent: text([0x10, 2, 0x93, 0x10, 7]), gives: { malformed: 1 } },
    { what: 'two bytes', sent: framed([1, 255]), gives: { malformed: 1 } },
    {
      what: 'more bytes than any packet has, and nothing more of it',
      sent: framed(Array(600).fill(1)),
      gives: { malformed: 1 },
    },
    {
      what: 'more data than any message has',
      sent: framed(withSum([...MESSAGE.slice(0, 12).with(1, 235), 224, ...Array(224).fill(1)])),
      gives: { overLength: 1 },
    },
  ])('$what', ({ sent, gives }) => {
    expect(outcome('actisense-bst', sent)).toEqual(gives);
  });

  it('are read across chunks; one cut off by the next is malformed', () => {
    const framer = new GatewayFramer('actisense-bst');
    const stream = packet.slice(0, 9) + packet + packet;
    expect([...stream].flatMap((byte) => framer.push(byte))).toEqual([LINE, LINE]);
    expect(framer.counters).toMatchObject({ forwarded: 2, malformed: 1 });
    framer.push(packet.slice(0, 9));
    framer.reset();
    expect(framer.push(packet.slice(9))).toEqual([]);
  });
});

it('lets 2000 lines through in a second, also after the clock was set back', () => {
  let now = 5_000_000;
  const framer = new GatewayFramer('ydraw', { now: () => now });
  const many = '11:45:30.505 R 18EA0503\n'.repeat(2001);
  expect(framer.push(many)).toHaveLength(2000);
  expect(framer.counters.overRate).toBe(1);
  now -= 3_600_000;
  expect(framer.push(many)).toHaveLength(2000);
});

it('a feed without a format reads NMEA 0183', () => {
  expect(framerFor(undefined).push('$GPTXT,a\n')).toEqual(['$GPTXT,a']);
  expect(framerFor('ydraw').push('11:45:30.505 R 18EA0503\n')).toEqual(['18EA0503#']);
});
