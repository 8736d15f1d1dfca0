import { describe, expect, it } from 'vitest';
import { readSentence } from '../nmea/sentences.ts';
import { BitReader, readVdm } from './ais-armour.ts';
import { armour, type Bits, head, motion } from './ais-message.fixture.ts';
import { decodeAisMessage } from './ais-messages.ts';

function decode(fields: readonly Bits[]) {
  const { payload, fillBits } = armour(fields);
  const result = decodeAisMessage(new BitReader(payload, fillBits));
  return result.ok ? result.report : result.reason;
}

const MMSI = 244_000_001;
const classA = (values?: Parameters<typeof motion>[0], type = 1): Bits[] => [
  ...head(type),
  [15, 4],
  [0, 8],
  ...motion(values),
  [0, 40],
];
const classB = (values?: Parameters<typeof motion>[0], type = 18): Bits[] => [
  ...head(type),
  [0, 8],
  ...motion(values),
];
const staticA = (name: string, callSign: string, type: number): Bits[] => [
  ...head(5),
  [0, 32],
  [callSign, 42],
  [name, 120],
  [type, 8],
  [0, 184],
];

it('reads a sentence as a transponder sent it', () => {
  const read = readSentence('!AIVDM,1,1,,B,B52MJh00<vg97vN>vVQ=;whP0000,0*12');
  const fragment = read.ok ? readVdm(read.sentence) : null;
  expect(decodeAisMessage(new BitReader(fragment?.payload ?? '', fragment?.fillBits))).toEqual({
    ok: true,
    report: {
      kind: 'position',
      mmsi: 338_123_456,
      vesselClass: 'B',
      latitude: -12.345,
      longitude: -70.6543,
      sogKnots: 5.1,
      cogDegreesTrue: 123.4,
      accuracyFlag: true,
      navigationalStatus: null,
      name: null,
      shipType: null,
    },
  });
});

describe('vessels', () => {
  const position = {
    kind: 'position',
    mmsi: MMSI,
    latitude: 52.1,
    longitude: 4.2,
    sogKnots: 12.3,
    cogDegreesTrue: 359.9,
    accuracyFlag: true,
    name: null,
    shipType: null,
  };
  const A = { vesselClass: 'A', navigationalStatus: 15 };
  const B = { vesselClass: 'B', navigationalStatus: null };
  const statics = { kind: 'static', mmsi: MMSI, name: null, callSign: null, shipType: null };

  it.each<[string, Bits[], object]>([
    ['of class A', classA(), { ...position, ...A }],
    ['of class A, asked for', classA({}, 3), { ...position, ...A }],
    ['without speed', classA({ sog: 1023 }), { ...position, ...A, sogKnots: null }],
    ['at full speed', classA({ sog: 1022 }), { ...position, ...A, sogKnots: 102.2 }],
    ['without course', classA({ cog: 3600 }), { ...position, ...A, cogDegreesTrue: null }],
    ['of class B', [...classB(), [0, 44]], { ...position, ...B }],
    [
      'of class B, at length',
      [...classB({}, 19), [0, 19], ['SEA WIND', 120], [37, 8], [0, 41]],
      { ...position, ...B, name: 'SEA WIND', shipType: 37 },
    ],
    [
      'and their names',
      staticA('  PÅ VEI? 7@@X', 'LA1', 70),
      { ...statics, vesselClass: 'A', name: 'PE VEI? 7', callSign: 'LA1', shipType: 70 },
    ],
    ['that tell nothing', staticA('', ' ', 0), { ...statics, vesselClass: 'A' }],
    [
      'of class B, their name, cut off',
      [...head(24), [0, 2], ['SEA WINDS', 56]],
      { ...statics, vesselClass: 'B', name: 'SEA WINDS' },
    ],
    [
      'of class B, the rest',
      [...head(24), [1, 2], [36, 8], [0, 42], ['PB2', 42]],
      { ...statics, vesselClass: 'B', callSign: 'PB2', shipType: 36 },
    ],
  ])('%s', (_, fields, report) => {
    expect(decode(fields)).toEqual(report);
  });
});

describe('aids to navigation', () => {
  const aid = (type: number, name: string, { second = 10, off = 1, more = '' } = {}): Bits[] => [
    ...head(21, 992_440_001),
    [type, 5],
    [name, 120],
    ...motion().slice(1, 4),
    [0, 34],
    [second, 6],
    [off, 1],
    [0, 9],
    [1, 1],
    [0, 2],
    [more, more.length * 6],
  ];

  it.each([
    { what: 'a beacon', fields: aid(19, 'MOLE'), name: 'MOLE', offPosition: null },
    { what: 'a buoy off its place', fields: aid(20, 'NORTH'), name: 'NORTH', offPosition: true },
    { what: 'a buoy in place', fields: aid(30, '', { off: 0 }), name: null, offPosition: false },
    {
      what: 'a buoy that does not know',
      fields: aid(25, 'NORTH', { second: 60 }),
      name: 'NORTH',
      offPosition: null,
    },
  ])('$what', ({ fields, name, offPosition }) => {
    expect(decode(fields)).toMatchObject({
      kind: 'aton',
      mmsi: 992_440_001,
      latitude: 52.1,
      accuracyFlag: true,
      virtual: true,
      name,
      offPosition,
    });
  });

  it.each([
    ['GREAT NORTHERN ROCKS', ' EAST', 'GREAT NORTHERN ROCKS EAST'],
    ['THE NORTHERN ROCKS, ', 'EAST', 'THE NORTHERN ROCKS, EAST'],
    ['AHAAHA ROCKS NORTH', '>S+>N', 'AHAAHA ROCKS NORTH'],
    ['AHAAHA ROCKS NORTH  ', '>S+>N', 'AHAAHA ROCKS NORTH'],
    ['', '>S+>N', null],
  ])('the name %j with %j after the message is %j', (name, more, whole) => {
    expect(decode(aid(1, name, { more }))).toMatchObject({ name: whole });
  });
});

describe('messages without a report', () => {
  const malformed = (messageType: number | null) => ({ kind: 'malformed', messageType });
  const noPosition = { kind: 'noPosition', mmsi: MMSI };
  const cut = (fields: Bits[], bits: number): Bits[] => [...fields.slice(0, -1), [0, bits]];

  it.each<[string, Bits[], object]>([
    ['five bits', [[0, 5]], malformed(null)],
    [
      'no sender',
      [
        [1, 6],
        [0, 14],
      ],
      malformed(1),
    ],
    ['a type that is not read', [...head(27), [0, 58]], { kind: 'unread', messageType: 27 }],
    ['a class A report cut by a bit', cut(classA(), 39), malformed(1)],
    ['a static report cut by a bit', cut(staticA('', '', 0), 183), malformed(5)],
    ['a third part', [...head(24), [2, 2], [0, 128]], malformed(24)],
    ['a second part cut by a bit', [...head(24), [1, 2], [0, 91]], malformed(24)],
    ['no longitude', classA({ longitude: 181 }), noPosition],
    ['no latitude', [...classB({ latitude: 91 }), [0, 44]], noPosition],
  ])('%s', (_, fields, reason) => {
    expect(decode(fields)).toMatchObject(reason);
  });
});
