import { describe, expect, it } from 'vitest';
import { bytesToHex, toHex } from '../../lib/hex.ts';
import { N2kReceiver } from './receiver.ts';

const PGN = 129029;

/** Each frame of a message, as the bus carries it. */
function framesOf(data: number[], { sequence = 0, source = 3 } = {}): string[] {
  const id = `0DF805${toHex(source, 2)}`;
  const frames = [[sequence << 5, data.length, ...data.slice(0, 6)]];
  for (let at = 6; at < data.length; at += 7) {
    frames.push([(sequence << 5) | frames.length, ...data.slice(at, at + 7)]);
  }
  return frames.map((bytes) => `${id}#${bytesToHex(Uint8Array.from(bytes))}`);
}

const counting = (length: number) => Array.from({ length }, (_, index) => index + 1);

function receive() {
  const clock = { now: 1_000_000 };
  const receiver = new N2kReceiver({
    wants: (pgn) => pgn === PGN || pgn === 129025,
    isFast: (pgn) => pgn === PGN,
    now: () => clock.now,
  });
  return {
    clock,
    receiver,
    /** The data of every message that the lines complete. */
    take: (lines: string[]) => lines.flatMap((line) => [...(receiver.accept(line)?.data ?? [])]),
    lost: () =>
      Object.fromEntries(
        Object.entries(receiver.counters.fastPacket).filter(([, count]) => count > 0),
      ),
  };
}

it.each([0, 5, 6, 7, 43, 223])('joins a message of %i bytes', (length) => {
  const { take, lost, receiver } = receive();
  expect(take(framesOf(counting(length), { sequence: 7 }))).toEqual(counting(length));
  expect(lost()).toEqual({ completed: 1 });
  expect(receiver.counters.messages).toBe(1);
});

it('joins messages whose frames arrive between each other', () => {
  const { take } = receive();
  const one = framesOf(counting(13), { source: 1 });
  const other = framesOf(counting(20), { source: 2 });
  expect(take([one[0]!, other[0]!, other[1]!, one[1]!, other[2]!])).toEqual([
    ...counting(13),
    ...counting(20),
  ]);
});

describe('loses a message', () => {
  const frames = framesOf(counting(30));
  const [first, second, third, fourth, fifth] = frames as [string, string, string, string, string];
  const cut = (frame: string, bytes: number) => frame.slice(0, 9 + 2 * bytes);

  it.each([
    {
      why: 'a frame is missing',
      lines: [first, second, fourth, fifth],
      lost: { outOfOrder: 1, orphaned: 1 },
    },
    { why: 'a frame comes twice', lines: [first, second, second], lost: { outOfOrder: 1 } },
    {
      why: 'frames of the next one follow',
      lines: [first, framesOf(counting(30), { sequence: 1 })[1]!],
      lost: { outOfOrder: 1 },
    },
    {
      why: 'a frame is cut off',
      lines: [first, cut(second, 5), third],
      lost: { short: 1, orphaned: 1 },
    },
    {
      why: 'its first frame is cut off, which would shift all that follows',
      lines: [cut(first, 5), second, third, fourth, fifth],
      lost: { short: 1, orphaned: 4 },
    },
    { why: 'a frame has no data', lines: [cut(first, 1)], lost: { short: 1 } },
    {
      why: 'it announces 224 bytes',
      lines: ['0DF80503#00E0010203040506'],
      lost: { overLength: 1 },
    },
    {
      why: 'an overlong one takes its place',
      lines: [first, '0DF80503#00E0010203040506', second],
      lost: { outOfOrder: 1, overLength: 1, orphaned: 1 },
    },
  ])('when $why', ({ lines, lost }) => {
    const receiving = receive();
    expect(receiving.take(lines)).toEqual([]);
    expect(receiving.lost()).toEqual(lost);
  });

  it.each([
    { ms: 1000, lost: { completed: 1 } },
    { ms: 1001, lost: { timedOut: 1 } },
    { ms: -3_600_000, lost: { timedOut: 1 } },
  ])('when its next frame comes $ms ms later: $lost', ({ ms, lost }) => {
    const receiving = receive();
    const [start, end] = framesOf(counting(13));
    receiving.take([start!]);
    receiving.clock.now += ms;
    receiving.take([end!]);
    expect(receiving.lost()).toEqual(lost);
  });

  it('when 32 later ones are open, and when the connection is lost', () => {
    const { take, lost, clock, receiver } = receive();
    const messages = counting(33).map((source) => framesOf(counting(13), { source }));
    for (const [start] of messages) {
      take([start!]);
      clock.now++;
    }
    expect(take([messages[0]![1]!])).toEqual([]);
    expect(take([messages[1]![1]!])).toEqual(counting(13));
    receiver.reset();
    expect(take([messages[2]![1]!])).toEqual([]);
    expect(lost()).toEqual({ completed: 1, evicted: 1, orphaned: 2 });
  });
});

it('counts every line that gives no message under one cause', () => {
  const { receiver } = receive();
  const lines = ['$GPGLL,1', '@81F801FF03#', '09F80103#123', '@81F802FF03#', '09F80103#01'];
  expect(lines.map((line) => receiver.accept(line)?.pgn)).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
    129025,
  ]);
  expect(receiver.counters).toMatchObject({ frames: 5, malformed: 3, unwanted: 1, messages: 1 });
});
