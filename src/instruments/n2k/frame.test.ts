import { describe, expect, it } from 'vitest';
import {
  isN2kLine,
  messageLine,
  pgnOfLine,
  readFrame,
  readMessageLine,
  sourceOfLine,
} from './frame.ts';

const read = (line: string) => readMessageLine(line) ?? readFrame(line);

describe('a line of NMEA 2000 traffic', () => {
  it.each([
    {
      what: 'a frame for every device',
      line: '09F80103#0102030405060708',
      message: { priority: 2, pgn: 129025, destination: 255, source: 3, size: 8 },
    },
    {
      what: 'an addressed frame',
      line: '18EA0503#00EE00',
      message: { priority: 6, pgn: 59904, destination: 5, source: 3, size: 3 },
    },
    {
      what: 'a frame without data',
      line: '1DEFFFFE#',
      message: { priority: 7, pgn: 126720, destination: 255, source: 254, size: 0 },
    },
    {
      what: 'a whole message in small letters',
      line: `@21f805ff03#${'ab'.repeat(223)}`,
      message: { priority: 2, pgn: 129029, destination: 255, source: 3, size: 223 },
    },
    {
      what: 'a message without data',
      line: '@73FFFF0000#',
      message: { priority: 7, pgn: 0x3ffff, destination: 0, source: 0, size: 0 },
    },
  ])('$what', ({ line, message: { size, ...head } }) => {
    const message = read(line);
    expect(message).toMatchObject(head);
    expect(message?.data).toHaveLength(size);
    expect([isN2kLine(line), pgnOfLine(line), sourceOfLine(line)]).toEqual([
      true,
      head.pgn,
      head.source,
    ]);
  });

  it.each([
    ['a priority of 8', '@81F801FF03#'],
    ['a PGN beyond the last', '@240000FF03#'],
    ['half a byte', '@21F801FF03#123'],
    ['a letter that is no digit', '@21F801FF03#1G'],
    ['too much data', `@21F801FF03#${'00'.repeat(224)}`],
    ['no data mark', '@21F801FF03'],
    ['an identifier beyond the last', '20000000#00'],
    ['an identifier with a letter', '09F8010G#00'],
    ['nine bytes', '09F80103#010203040506070809'],
    ['a sentence', '$GPGLL,4#16.45,N'],
    ['nothing', ''],
  ])('refuses %s', (_, line) => {
    expect(read(line)).toBeNull();
  });

  it('is written as it is read, unless a value is out of range', () => {
    const line = '@61F10D0A2B#00FF10';
    const message = readMessageLine(line)!;
    expect(messageLine(message)).toBe(line);
    expect(messageLine({ ...message, priority: 8 })).toBeNull();
    expect(messageLine({ ...message, pgn: 0x40000 })).toBeNull();
    expect(messageLine({ ...message, source: 256 })).toBeNull();
    expect(messageLine({ ...message, data: new Uint8Array(224) })).toBeNull();
  });
});
