import { describe, expect, it } from 'vitest';
import { NmeaFixAssembler } from './nmea-fix.ts';

const NOW = Date.parse('2027-06-01T08:00:00Z');
const HERE = '5400.000,N,01000.000,E';

const rmc = ({
  time = '080000',
  status = 'A',
  place = HERE,
  motion = '10.0,084.4',
  mode = 'A',
} = {}) => `$GPRMC,${time},${status},${place},${motion},010627,,,${mode}`;
const gga = ({ place = HERE, quality = '1', satellites = '08', hdop = '0.9' } = {}) =>
  `$GPGGA,080000,${place},${quality},${satellites},${hdop},12.0,M,40.0,M,,`;
const GST = '$GPGST,080000,2.1,,,,3.0,4.0,5.0';
const VTG = '$GPVTG,120.0,T,,M,005.0,N,,K';

const assembler = () => new NmeaFixAssembler({ now: () => NOW });

/** What each line gives: "." for nothing yet, else where the position came from. */
function hear(reader: NmeaFixAssembler, lines: readonly string[]): string[] {
  return lines.map((line) => {
    const { kind } = reader.accept(line);
    return kind === 'pending' ? '.' : (reader.lastCycle?.position ?? kind);
  });
}

describe('a cycle', () => {
  it('ends with its RMC and takes accuracy, speed and course from the sentences around it', () => {
    const reader = assembler();
    expect(hear(reader, [gga(), GST, VTG])).toEqual(['.', '.', '.']);
    expect(reader.accept(rmc())).toEqual({
      kind: 'fix',
      sample: {
        latitude: 54,
        longitude: 10,
        accuracyM: 10,
        speedMps: expect.closeTo(5.1444, 4),
        courseDegreesTrue: 84.4,
        at: NOW,
      },
    });
    expect(reader.lastCycle).toMatchObject({
      position: 'RMC',
      speed: 'RMC',
      accuracy: 'GST',
      gga: { talker: 'GP' },
    });

    reader.accept(VTG);
    expect(reader.accept(rmc({ motion: ',' }))).toMatchObject({
      sample: {
        accuracyM: null,
        speedMps: expect.closeTo(2.572, 3),
        courseDegreesTrue: 120,
        unstated: { tier: 'ordinary', basis: 'HDOP 0.9 · 8 SV' },
      },
    });
  });

  it.each([
    { receiver: 'RMC alone', lines: [rmc(), rmc()], fixes: ['RMC', 'RMC'] },
    { receiver: 'GGA alone', lines: [gga(), gga(), gga()], fixes: ['.', 'GGA', 'GGA'] },
    { receiver: 'both', lines: [gga(), rmc(), gga(), rmc()], fixes: ['.', 'RMC', '.', 'RMC'] },
    {
      receiver: 'a late RMC',
      lines: [gga(), gga(), rmc(), gga()],
      fixes: ['.', 'GGA', 'RMC', '.'],
    },
    {
      receiver: 'half a position in each',
      lines: [gga(), rmc({ place: '5400.000,N,,' })],
      fixes: ['.', 'RMC+GGA'],
    },
    { receiver: 'no position', lines: [rmc({ place: ',,,' })], fixes: ['.'] },
    {
      receiver: 'the maker’s own sentences',
      lines: ['$PGRMC,A,218.8,6378137.000,298.257223563', '$PGGGA,1', '$PGRMC,A'],
      fixes: ['.', '.', '.'],
    },
    { receiver: 'damaged lines', lines: [`${rmc()}*00`, 'noise'], fixes: ['.', '.'] },
  ])('of a receiver with $receiver', ({ lines, fixes }) => {
    expect(hear(assembler(), lines)).toEqual(fixes);
  });

  it('uses a GGA for three fixes at most', () => {
    const reader = assembler();
    reader.accept(gga());
    const bases = [1, 2, 3, 4].map(() => {
      const outcome = reader.accept(rmc());
      return outcome.kind === 'fix' && outcome.sample.unstated?.basis;
    });
    expect(bases).toEqual([...Array(3).fill('HDOP 0.9 · 8 SV'), 'NO HDOP']);
  });
});

it('tells of each moment once, where a GPS and an AIS unit under its talker both do', () => {
  const ais = (time: string, place = '5400.005,N,01000.000,E') => rmc({ time, place });
  const lines = [rmc(), ais('080000.00'), rmc({ time: '080001' }), ais('080000.00')];
  const reader = assembler();
  expect(hear(reader, lines)).toEqual(['RMC', '.', 'RMC', '.']);
  // One that is elsewhere must be told, so that the boat is held.
  expect(hear(reader, [ais('080001.00', '5410.000,N,01000.000,E')])).toEqual(['RMC']);
});

it('grades a fix without GGA as degraded', () => {
  const unstated = { tier: 'degraded', basis: 'NO HDOP' };
  expect(assembler().accept(rmc())).toMatchObject({ sample: { accuracyM: null, unstated } });
});

it('believes the HDOP of a receiver that always counts 0 satellites', () => {
  const reader = assembler();
  reader.accept(gga({ satellites: '00', quality: '2' }));
  const unstated = { tier: 'ordinary', basis: 'HDOP 0.9 · 0 SV AS SENT · NOT USED' };
  expect(reader.accept(rmc())).toMatchObject({ sample: { unstated } });
});

it.each([['$GPGST,080000,,,,,3.0,,5.0'], ['$GPGST,080000,,,,,0.0,0.0,0.0']])(
  'takes no accuracy from %s',
  (gst) => {
    const reader = assembler();
    reader.accept(gst);
    expect(reader.accept(rmc())).toMatchObject({ kind: 'fix', sample: { accuracyM: null } });
  },
);

describe('a position that is no fix', () => {
  it.each([
    { lines: [rmc({ status: 'V' })], said: undefined, by: 'RMC', stated: 'V' },
    { lines: [rmc({ mode: 'E' })], said: 'estimated', by: 'RMC', stated: 'E' },
    { lines: [rmc({ status: 'V', mode: 'S' })], said: 'simulated', by: 'RMC', stated: 'S' },
    { lines: [rmc({ mode: 'N' })], said: undefined, by: 'RMC', stated: 'N' },
    { lines: [gga({ quality: '0' }), rmc()], said: undefined, by: 'GGA', stated: '0' },
    { lines: [gga({ quality: '6' }), rmc()], said: 'estimated', by: 'GGA', stated: '6' },
    {
      lines: [gga({ quality: '7' }), rmc({ status: 'V' })],
      said: 'manual',
      by: 'GGA',
      stated: '7',
    },
  ])('as $by states $stated', ({ lines, said, by, stated }) => {
    const reader = assembler();
    const outcome = lines.map((line) => reader.accept(line)).at(-1);
    expect(outcome).toStrictEqual(said ? { kind: 'noFix', said } : { kind: 'noFix' });
    expect(reader.lastCycle).toMatchObject({
      outcome: 'noFix',
      refusedBy: by,
      refusal: { stated },
    });
  });
});

it.each([
  { talker: 'its own', silent: ['$AIRMC,,V,,,,,,,,,,N'], sends: [gga(), GST, rmc()] },
  { talker: 'the GPS’s', silent: ['$GPRMC,,V,,,,,,,,,,N'], sends: [rmc(), gga(), GST] },
  {
    talker: 'the GPS’s, with a GGA',
    silent: ['$GPGGA,,,,,,0,,,,,,,,', '$GPRMC,,V,,,,,,,,,,N'],
    sends: [rmc(), gga(), GST],
  },
])('keeps the fix of a GPS beside a unit without an aerial, under $talker talker', (line) => {
  let now = NOW;
  const reader = new NmeaFixAssembler({ now: () => now });
  const pass = (ms: number, ...lines: string[]) => {
    now += ms;
    return lines.map((text) => reader.accept(text)).filter(({ kind }) => kind !== 'pending');
  };
  pass(0, ...line.sends);
  // The two clocks drift past each other: now and then one speaks twice between two words of the other.
  for (const ms of [500, 999, 1000, 1]) {
    expect(pass(1000 - ms, ...line.sends)).toMatchObject([
      { kind: 'fix', sample: { accuracyM: 10 } },
    ]);
    expect(pass(ms, ...line.silent)).toEqual([]);
  }
  expect(pass(999, ...line.silent)).toEqual([]);
  expect(pass(1, ...line.sends)).toMatchObject([{ kind: 'fix' }]);
  // The cable of the GPS is pulled.
  expect(pass(1000, ...line.silent)).toEqual([]);
  const told = [1, 2, 3, 4].flatMap(() => pass(1000, ...line.silent));
  expect(told.at(-1)).toEqual({ kind: 'noFix' });
});

/** Every order of four sentences. */
const orders = (lines: readonly string[]): string[][] =>
  lines.length === 0
    ? [[]]
    : lines.flatMap((line) =>
        orders(lines.filter((other) => other !== line)).map((rest) => [line, ...rest]),
      );

describe.each([
  ['GP', 'GP'],
  ['GP', 'AI'],
  ['GN', 'GP'],
  ['II', 'GP'],
])('a receiver with a fix that speaks as %s, beside one as %s', (good, other) => {
  const as = (talker: string, lines: string[]) =>
    lines.map((line) => line.replace('$GP', `$${talker}`));
  const AWAY = '5400.050,N,01000.000,E';

  it.each([
    ['without an aerial', ['$GPRMC,080000,V,,,,,,,010627,,,N', '$GPGGA,080000,,,,,0,00,,,,,,,']],
    ['with a last known place', [rmc({ status: 'V' }), gga({ quality: '0' })]],
    ['with poor satellites', [rmc({ place: AWAY }), gga({ place: AWAY, hdop: '25' })]],
  ])('%s, has a fix each second in every order of their sentences', (_, bad) => {
    for (const lines of orders([...as(good, [rmc(), gga()]), ...as(other, bad)])) {
      for (const spacing of [0, 100, 250]) {
        let now = NOW;
        const reader = new NmeaFixAssembler({ now: () => now });
        for (let second = 0; second < 12; second += 1) {
          const outcomes = lines.map((line, index) => {
            now = NOW + second * 1000 + index * spacing;
            return reader.accept(line);
          });
          const heard = outcomes.filter(({ kind }) => kind !== 'pending');
          if (second === 0) continue;
          const fix = {
            latitude: 54,
            speedMps: expect.any(Number),
            unstated: { tier: 'ordinary' },
          };
          expect
            .soft(heard, `${lines.join(' ')} ${spacing} ${second}`)
            .toMatchObject([{ sample: fix }]);
        }
      }
    }
  });
});

it('takes nothing from before a lost connection into a new fix', () => {
  const reader = assembler();
  hear(reader, [gga(), rmc(), gga({ place: '5500.000,N,01100.000,E' }), GST]);
  reader.flush();
  expect(hear(reader, [rmc({ place: ',,,' })])).toEqual(['.']);
  expect(reader.accept(rmc())).toMatchObject({
    sample: { accuracyM: null, unstated: { basis: 'NO HDOP' } },
  });
  reader.flush();
  expect(hear(reader, [gga()])).toEqual(['GGA']);
});

it.each(['GP', 'GN'])(
  'takes no accuracy from a poor receiver beside a good one, as %s',
  (talker) => {
    const reader = assembler();
    const place = '5400.003,N,01000.000,E';
    const wide = '$GPGST,080000,90,,,,80.0,80.0,5.0';
    const poor = [gga({ place, hdop: '25' }), wide, rmc({ place })];
    const burst = [gga(), rmc(), ...poor.map((line) => line.replace('GP', talker))];
    hear(reader, burst);
    for (let second = 0; second < 4; second += 1) {
      expect(hear(reader, burst)).toEqual(['.', 'RMC', '.', '.', '.']);
      expect(reader.lastCycle?.accuracy).toBeNull();
    }
  },
);

it('makes the first fix after a pause of what is said now', () => {
  let now = NOW;
  const reader = new NmeaFixAssembler({ now: () => now });
  hear(reader, [gga({ hdop: '25' }), rmc(), VTG, GST]);
  now += 3001;
  const basis = { tier: 'degraded', basis: 'NO HDOP' };
  const nothing = { speedMps: null, courseDegreesTrue: null, accuracyM: null, unstated: basis };
  expect(reader.accept(rmc({ motion: ',' }))).toMatchObject({ sample: nothing });
});

it('keeps a GPS that sends no RMC beside a unit whose RMC and GGA say that it has no aerial', () => {
  let now = NOW;
  const reader = new NmeaFixAssembler({ now: () => now });
  const silent = ['$GNRMC,080000,V,,,,,,,010627,,,N', '$GNGGA,080000,,,,,0,00,,,,,,,'];
  hear(reader, silent);
  for (let second = 1; second < 9; second += 1) {
    now += 1000;
    // A second GPS without a VTG takes nothing away.
    const heard = hear(reader, [VTG, gga(), ...silent, gga()]);
    expect(heard).toEqual(['.', 'GGA', '.', '.', 'GGA']);
    expect(reader.lastCycle).toMatchObject({ speed: 'VTG', course: 'VTG' });
  }
});

it('takes what a receiver doesn’t say itself from the others on its line', () => {
  const reader = assembler();
  const plotter = rmc({ motion: ',' }).replace('GP', 'II');
  hear(reader, [gga({ hdop: '25' }), plotter]);
  // No word of the sky is better than that of another receiver with a poor view of it.
  expect(reader.accept(plotter)).toMatchObject({ sample: { unstated: { basis: 'NO HDOP' } } });
  hear(reader, [gga(), gga(), VTG.replace('GP', 'VD')]);
  expect(reader.accept(plotter)).toMatchObject({
    sample: { courseDegreesTrue: 120, unstated: { basis: 'HDOP 0.9 · 8 SV' } },
  });
  expect(reader.lastCycle).toMatchObject({ speed: 'VTG', lent: { vtg: { talker: 'VD' } } });
});
