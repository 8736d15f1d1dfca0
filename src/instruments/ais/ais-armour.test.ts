import { describe, expect, it } from 'vitest';
import { readSentence } from '../nmea/sentences.ts';
import { readVdm, VdmAssembler, type VdmFragment } from './ais-armour.ts';

const vdm = (line: string) => {
  const read = readSentence(line);
  return read.ok ? readVdm(read.sentence) : null;
};

it.each([
  ['!AIVDM,1,1,,b,0w,2', { total: 1, index: 1, sequenceId: '', channel: 'B', fillBits: 2 }],
  ['$BSVDO,2,2, 7 ,A, 0w ,', { formatter: 'VDO', index: 2, sequenceId: '7', fillBits: 0 }],
])('%s is a part of a message', (line, fragment) => {
  expect(vdm(line)).toMatchObject({ payload: '0w', ...fragment });
});

it.each([
  ['another sentence', '$GPRMC,1,1,,A,0w,0'],
  ['no parts', '!AIVDM,0,1,,A,0w,0'],
  ['ten parts', '!AIVDM,10,1,,A,0w,0'],
  ['a part and a half', '!AIVDM,2,1.5,,A,0w,0'],
  ['part 0', '!AIVDM,2,0,,A,0w,0'],
  ['more than all parts', '!AIVDM,2,3,,A,0w,0'],
  ['a character too much filled up', '!AIVDM,1,1,,A,0w,6'],
  ['an empty payload', '!AIVDM,1,1,,A,,0'],
  ['a character between the two ranges', '!AIVDM,1,1,,A,0Xw,0'],
  ['a character beyond them', '!AIVDM,1,1,,A,0xw,0'],
  ['a character of another alphabet', '!AIVDM,1,1,,A,0€w,0'],
  ['fields that are missing', '!AIVDM,1,1'],
])('refuses %s', (_, line) => {
  expect(vdm(line)).toBeNull();
});

describe('joining parts', () => {
  const part = (index: number, total: number, rest: Partial<VdmFragment> = {}): VdmFragment => ({
    formatter: 'VDM',
    total,
    index,
    sequenceId: '1',
    channel: 'A',
    payload: 'w',
    fillBits: 0,
    ...rest,
  });

  /** What each part gives: the length of a whole message in bits, or why there is none. */
  function join(parts: readonly (VdmFragment | { wait: number })[]) {
    let now = 1_000_000;
    const assembler = new VdmAssembler({ now: () => now });
    return parts.flatMap((next) => {
      if ('wait' in next) {
        now += next.wait;
        return [];
      }
      const assembly = assembler.accept(next);
      return assembly.kind === 'complete' ? assembly.bits.length : assembly.kind;
    });
  }
  const B = { channel: 'B' };
  const others = Array.from({ length: 16 }, (_, index) =>
    part(1, 2, { sequenceId: `other ${index}` }),
  );

  it.each<[string, Parameters<typeof join>[0], unknown[]]>([
    ['a whole one', [part(1, 1, { fillBits: 2 })], [4]],
    [
      'whose last part alone is filled up',
      [part(1, 3, { fillBits: 4 }), part(2, 3), part(3, 3, { fillBits: 2 })],
      ['pending', 'pending', 16],
    ],
    [
      'of two channels at once, and a whole one between',
      [part(1, 2), part(1, 2, B), part(1, 1), part(2, 2), part(2, 2, B)],
      ['pending', 'pending', 6, 12, 12],
    ],
    ['without its first part', [part(2, 2)], ['dropped']],
    [
      'with a part twice',
      [part(1, 3), part(2, 3), part(2, 3), part(3, 3)],
      ['pending', 'pending', 'dropped', 'dropped'],
    ],
    ['of another length', [part(1, 2), part(2, 3)], ['pending', 'dropped']],
    [
      'begun anew',
      [part(1, 2), part(1, 2, { payload: 'www' }), part(2, 2)],
      ['pending', 'pending', 24],
    ],
    ['within 30 seconds', [part(1, 2), { wait: 30_000 }, part(2, 2)], ['pending', 12]],
    ['later', [part(1, 2), { wait: 30_001 }, part(2, 2)], ['pending', 'dropped']],
    [
      'begun before the clock was set back',
      [part(1, 2), { wait: -3_600_000 }, part(2, 2)],
      ['pending', 'dropped'],
    ],
    [
      'that 16 others followed',
      [part(1, 2), ...others, part(2, 2)],
      [...Array(17).fill('pending'), 'dropped'],
    ],
  ])('%s', (_, parts, outcomes) => {
    expect(join(parts)).toEqual(outcomes);
  });
});
