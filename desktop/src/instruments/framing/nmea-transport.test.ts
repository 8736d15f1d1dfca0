import { describe, expect, it } from 'vitest';
import { NmeaFramer } from './nmea-transport.ts';

const GLL = '$GPGLL,4916.45,N,12311.12,W,225444,A*31';

const NOTHING = {
  forwarded: 0,
  badChecksum: 0,
  overlong: 0,
  rateDropped: 0,
  bufferDropped: 0,
  notSentences: 0,
};

describe('one line', () => {
  it.each([
    [`  ${GLL}\t`],
    [GLL.replace('*31', '* 31')],
    [GLL.replace('*31', '*')],
    [GLL.replace('*31', '')],
    ['!AIVDM,1,1,,B,13njCt031t0DA=lN2:jKmad60l1p,0*12'],
    ['$GPTXT,j*b,c*0e'],
    [`$GPTXT,${'a'.repeat(512 - 7)}`],
  ])('passes %s', (line) => {
    const framer = new NmeaFramer();
    expect(framer.push(`${line}\r\n`)).toEqual([line.trim()]);
    expect(framer.counters).toEqual({ ...NOTHING, forwarded: 1 });
  });

  it.each([
    { line: GLL.replace('*31', '*32'), counts: { badChecksum: 1 } },
    { line: GLL.replace('*31', '*3x'), counts: { badChecksum: 1 } },
    { line: GLL.replace('*31', '*031'), counts: { badChecksum: 1 } },
    { line: '$PSRF103,00*09', counts: { notSentences: 1 } },
    { line: '$GPGL,wrong both ways*00', counts: { notSentences: 1 } },
    { line: '$', counts: { notSentences: 1 } },
    { line: GLL.slice(1), counts: { notSentences: 1 } },
    { line: `$GPTXT,${'a'.repeat(513 - 7)}`, counts: { overlong: 1 } },
    { line: '   ', counts: {} },
  ])('refuses $line', ({ line, counts }) => {
    const framer = new NmeaFramer();
    expect(framer.push(`${line}\r\n`)).toEqual([]);
    expect(framer.counters).toEqual({ ...NOTHING, ...counts });
  });
});

describe('a stream', () => {
  it('is cut at its line ends, wherever the chunks end', () => {
    const framer = new NmeaFramer();
    const text = `${GLL}\r\n${GLL}\n${GLL}\r`;
    const lines = [...text].flatMap((character) => framer.push(character));
    expect(lines).toEqual([GLL, GLL, GLL]);
    expect(framer.push(text)).toEqual([GLL, GLL, GLL]);
  });

  it('loses a stretch without line end, and its tail', () => {
    const framer = new NmeaFramer();
    expect(framer.push('x'.repeat(5000))).toEqual([]);
    expect(framer.push(`${GLL}\n${GLL}\n`)).toEqual([GLL]);
    expect(framer.counters).toEqual({ ...NOTHING, bufferDropped: 1, forwarded: 1 });
  });

  it('does not join the halves of two connections', () => {
    const framer = new NmeaFramer();
    framer.push(GLL.slice(0, 20));
    framer.reset();
    expect(framer.push(`${GLL.slice(20)}\n`)).toEqual([]);
    expect(framer.counters).toEqual({ ...NOTHING, notSentences: 1 });
  });
});

describe('the rate', () => {
  const many = `${GLL}\n`.repeat(201);

  it.each([
    { when: 'within the second', at: 999, passes: 0 },
    { when: 'a second later', at: 1000, passes: 200 },
    { when: 'after the clock was set back an hour', at: -3_600_000, passes: 200 },
  ])('lets 200 sentences through, and $when $passes more', ({ at, passes }) => {
    let now = 0;
    const framer = new NmeaFramer({ now: () => now });
    expect(framer.push(many)).toHaveLength(200);
    expect(framer.counters.rateDropped).toBe(1);
    now = at;
    expect(framer.push(many)).toHaveLength(passes);
  });
});
