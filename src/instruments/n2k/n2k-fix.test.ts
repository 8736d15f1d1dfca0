import { describe, expect, it } from 'vitest';
import { createOwnShipReader } from '../feeds/n2k-readers.ts';
import { messageLine, type N2kMessage } from './frame.ts';
import { N2kFixAssembler } from './n2k-fix.ts';
import { n2kMessage } from './n2k-message.fixture.ts';

const HERE = { latitude: 52.1, longitude: -4.2 };
const START = 1_000_000;

const rapid = (source = 5, place = HERE) => n2kMessage(129025, place, { source });
const gnss = (values: Parameters<typeof n2kMessage<129029>>[1] = {}, source = 5) =>
  n2kMessage(129029, { ...HERE, method: 1, hdop: 0.9, numberOfSvs: 8, ...values }, { source });
const motion = (values: Parameters<typeof n2kMessage<129026>>[1] = {}, source = 5) =>
  n2kMessage(129026, { cogReference: 0, cog: Math.PI / 2, sog: 3, ...values }, { source });
const noise = (values: Parameters<typeof n2kMessage<129542>>[1] = {}, source = 5) =>
  n2kMessage(129542, { stdOfLatError: 3, stdOfLonError: 4, ...values }, { source });

function assemble() {
  const clock = { now: START };
  const assembler = new N2kFixAssembler({ now: () => clock.now });
  return {
    clock,
    assembler,
    /** What the last of the messages gives, each at its time after the start. */
    hear(...messages: (readonly [ms: number, message: N2kMessage])[]) {
      const outcomes = messages.map(([ms, message]) => {
        clock.now = START + ms;
        return assembler.accept(message);
      });
      return outcomes.at(-1);
    },
  };
}

/** A fix with these values. */
const fixWith = (values: object) => ({ kind: 'fix', sample: expect.objectContaining(values) });

describe('a full position', () => {
  it('makes a fix with the motion and noise of its moment', () => {
    const { hear, assembler } = assemble();
    const outcome = hear(
      [0, gnss()],
      [0, motion({ sid: 7, sog: 5 })],
      [0, noise({ sid: 7 })],
      [10, motion({ sid: 8 })],
      [10, noise({ sid: 8, stdOfLatError: 30 })],
      [20, gnss({ sid: 7 })],
    );
    expect(outcome).toEqual({
      kind: 'fix',
      sample: {
        latitude: expect.closeTo(52.1, 9),
        longitude: expect.closeTo(-4.2, 9),
        accuracyM: 10,
        speedMps: 5,
        courseDegreesTrue: expect.closeTo(90, 1),
        at: START + 20,
      },
    });
    expect(assembler.lastCycle).toEqual({
      outcome: 'fix',
      source: 5,
      method: 1,
      hdop: expect.closeTo(0.9),
      satellites: 8,
      satellitesDisregarded: false,
      position: '129029',
      speed: '129026',
      course: '129026',
      courseNotRead: null,
      accuracy: '129542',
      refusal: null,
    });
  });

  it('knows speed and course also while those come less often', () => {
    const { hear } = assemble();
    const outcome = hear([0, motion()], [10, gnss()], [1010, gnss()], [2010, gnss()]);
    expect(outcome).toEqual(fixWith({ speedMps: 3 }));
  });

  const graded = { accuracyM: null, unstated: { tier: 'ordinary', basis: 'HDOP 0.9 · 8 SV' } };

  it.each([
    ['motion of another moment', [motion({ sid: 6 })], gnss({ sid: 7 }), { speedMps: 3 }],
    ['noise of another moment', [noise({ sid: 6 })], gnss({ sid: 7 }), graded],
    ['noise of any moment', [noise()], gnss({ sid: 7 }), { accuracyM: 10 }],
    ['noise, of no moment itself', [noise({ sid: 6 })], gnss(), { accuracyM: 10 }],
    ['noise of nothing', [noise({ stdOfLatError: 0, stdOfLonError: 0 })], gnss(), graded],
    ['a course by the compass', [motion({ cogReference: 1 })], gnss(), { courseDegreesTrue: null }],
    [
      'a course beyond a turn',
      [motion({ cog: 6.5 })],
      gnss(),
      { courseDegreesTrue: expect.closeTo(12.42, 2) },
    ],
    ['no method', [], gnss({ method: undefined }), { speedMps: null, courseDegreesTrue: null }],
    [
      'no satellites, which its HDOP belies',
      [],
      gnss({ numberOfSvs: 0, hdop: 1.2 }),
      { unstated: { tier: 'ordinary', basis: 'HDOP 1.2 · 0 SV AS SENT · NOT USED' } },
    ],
    [
      'no satellites at all',
      [],
      gnss({ numberOfSvs: 0, hdop: -1 }),
      { unstated: { tier: 'unusable', basis: 'NO HDOP · 0 SV' } },
    ],
  ])('with %s', (_, before, position, values) => {
    const { hear } = assemble();
    expect(hear(...[...before, position].map((message) => [0, message] as const))).toEqual(
      fixWith(values),
    );
  });

  it.each([
    [0, { kind: 'noFix' }, null],
    [6, { kind: 'noFix', said: 'estimated' }, 'estimated'],
    [7, { kind: 'noFix', said: 'manual' }, 'manual'],
    [8, { kind: 'noFix', said: 'simulated' }, 'simulated'],
  ])('of method %i is no fix', (method, outcome, said) => {
    const { hear, assembler } = assemble();
    expect(hear([0, gnss({ method })])).toEqual(outcome);
    expect(assembler.lastCycle).toMatchObject({
      outcome: 'noFix',
      position: null,
      refusal: { method, said },
    });
  });

  it('after a pause has nothing of what was said before it', () => {
    const { hear } = assemble();
    hear([0, gnss()], [1, motion()], [1, noise()]);
    expect(hear([3002, gnss()])).toEqual(fixWith({ speedMps: null, accuracyM: null }));
  });

  it('that is none leaves the last cycle, also after the connection was lost', () => {
    const { hear, assembler } = assemble();
    hear([0, gnss()]);
    const { lastCycle } = assembler;
    expect(hear([1000, gnss({ latitude: 91 })])).toEqual({ kind: 'pending' });
    assembler.reset();
    expect(assembler.pinned).toBeNull();
    expect(assembler.lastCycle).toBe(lastCycle);
  });
});

describe('rapid positions', () => {
  /** When fixes come of a position every 100 ms. */
  function fixTimes(toMs: number, hear: ReturnType<typeof assemble>['hear']) {
    const times: number[] = [];
    for (let ms = 0; ms <= toMs; ms += 100) {
      if (hear([ms, rapid()])?.kind === 'fix') times.push(ms);
    }
    return times;
  }

  it('alone make a fix a second, after two', () => {
    const { hear, assembler } = assemble();
    expect(fixTimes(4500, hear)).toEqual([2000, 3000, 4000]);
    expect(hear([5000, motion()], [5000, rapid()])).toEqual(
      fixWith({ speedMps: 3, accuracyM: null, unstated: { tier: 'degraded', basis: 'NO HDOP' } }),
    );
    expect(assembler.lastCycle).toMatchObject({
      position: '129025',
      speed: '129026',
      method: null,
    });
  });

  it('go on when the clock is set back an hour', () => {
    const { hear } = assemble();
    hear([0, rapid()]);
    expect(hear([2000 - 3_600_000, rapid()])).toEqual({ kind: 'pending' });
    expect(hear([4000 - 3_600_000, rapid()])?.kind).toBe('fix');
    expect(hear([4100 - 7_200_000, rapid()])?.kind).toBe('pending');
    expect(hear([5100 - 7_200_000, rapid()])?.kind).toBe('fix');
  });

  it('of a device that was off wait for its first full one, which may say that they are old', () => {
    const { hear } = assemble();
    hear([0, gnss()]);
    expect(hear([60_000, rapid()])).toEqual({ kind: 'pending' });
    expect(hear([60_900, rapid()], [61_000, gnss({ method: 0 })])).toEqual({ kind: 'noFix' });
  });

  it('beside full ones make none', () => {
    const { hear } = assemble();
    expect(hear([0, rapid()], [1500, gnss()])?.kind).toBe('fix');
    expect(fixTimes(3900, hear)).toEqual([]);
  });

  it.each([
    ['time goes on', 0],
    ['the clock is set back an hour', -3_600_000],
  ])('take over from full ones that have ended, while %s', (_, back) => {
    const { hear, assembler } = assemble();
    hear([0, gnss()]);
    expect(hear([back, rapid()], [back + 3900, rapid()])?.kind).toBe('pending');
    expect(hear([back + 4001, rapid()])?.kind).toBe('fix');
    expect(hear([back + 4900, rapid()])?.kind).toBe('pending');
    expect(hear([back + 5001, rapid()])?.kind).toBe('fix');
    // The full ones are back.
    expect(hear([back + 5500, gnss()])).toEqual(fixWith({ unstated: expect.anything() }));
    expect(hear([back + 7000, rapid()])?.kind).toBe('pending');
    expect(assembler.lastCycle).toMatchObject({ position: '129029' });
  });
});

describe('a message without a place', () => {
  const filled = (message: N2kMessage) => ({ ...message, data: message.data.map(() => 0xff) });

  it.each([
    ['a rapid one that says so', n2kMessage(129025, {}, { source: 5 })],
    ['a rapid one filled with ones', filled(rapid())],
    ['a rapid one beyond the Earth', rapid(5, { latitude: 91, longitude: 0 })],
    ['a full one that says so', gnss({ latitude: undefined, longitude: undefined })],
    ['a full one filled with ones', filled(gnss())],
    ['a full one beyond the Earth', gnss({ latitude: 91 })],
  ])('makes no fix: %s', (_, message) => {
    const { hear } = assemble();
    expect(hear([0, rapid()], [3000, message])).toEqual({ kind: 'pending' });
    expect(hear([3100, gnss()])?.kind).toBe('fix');
  });
});

describe('rapid positions that are all empty', () => {
  const empty = n2kMessage(129025, {}, { source: 5 });
  /** What comes of one every 100 ms, each change once. */
  function hearEmpty(
    { hear }: ReturnType<typeof assemble>,
    [fromMs, toMs]: [number, number],
    beside: (ms: number) => N2kMessage[] = () => [],
  ) {
    const told: [number, string][] = [];
    for (let ms = fromMs; ms <= toMs; ms += 100) {
      for (const message of [empty, ...beside(ms)]) {
        const kind = hear([ms, message])!.kind;
        if (kind !== 'pending' && kind !== told.at(-1)?.[1]) told.push([ms, kind]);
      }
    }
    return told;
  }

  it('say after four seconds that there is no fix, until one comes', () => {
    const trial = assemble();
    expect(hearEmpty(trial, [0, 9000])).toEqual([[4000, 'noFix']]);
    expect(trial.assembler.lastCycle).toMatchObject({ outcome: 'noFix', source: 5, refusal: null });
    expect(trial.hear([9100, rapid()], [11_100, rapid()])?.kind).toBe('fix');
    expect(hearEmpty(trial, [11_200, 16_000])).toEqual([[15_200, 'noFix']]);
  });

  it('say so no oftener than a fix would come', () => {
    const { hear } = assemble();
    const times: number[] = [];
    for (let ms = 0; ms <= 6500; ms += 100) if (hear([ms, empty])?.kind === 'noFix') times.push(ms);
    expect(times).toEqual([4000, 5000, 6000]);
  });

  it.each<[string, (ms: number) => N2kMessage[]]>([
    ['the device’s own full ones', (ms) => (ms % 1000 === 0 ? [gnss()] : [])],
    ['another device’s full ones', (ms) => (ms % 1000 === 0 ? [gnss({}, 9)] : [])],
    ['another device’s rapid ones', () => [rapid(9)]],
  ])('say nothing beside %s', (_, beside) => {
    expect(hearEmpty(assemble(), [0, 9000], beside).map(([, kind]) => kind)).toEqual(['fix']);
  });
});

describe('several sources', () => {
  it('are not mixed; another takes over when the one in use is silent', () => {
    const { hear, assembler } = assemble();
    hear([0, gnss()]);
    expect(hear([1000, gnss({}, 9)])).toEqual({ kind: 'pending' });
    expect(hear([1000, motion({}, 9)], [4000, rapid()], [4000, gnss({}, 9)])?.kind).toBe('pending');
    expect(assembler).toMatchObject({ pinned: 5, otherPositionSources: [9] });
    expect(hear([4001, gnss({}, 9)])).toEqual(fixWith({ speedMps: null }));
    expect(assembler).toMatchObject({ pinned: 9, otherPositionSources: [5] });
  });

  it('wait as long when the clock is set back an hour', () => {
    const { hear } = assemble();
    hear([0, gnss()]);
    const then = -3_600_000;
    expect(hear([then, gnss({}, 9)], [then + 3900, gnss({}, 9)])?.kind).toBe('pending');
    expect(hear([then + 4001, gnss({}, 9)])?.kind).toBe('fix');
  });

  it('one with full positions takes over at once from one without', () => {
    const { hear, assembler } = assemble();
    hear([0, rapid()], [3000, rapid()]);
    expect(hear([3001, rapid(9)])?.kind).toBe('pending');
    expect(hear([3002, gnss({}, 9)])?.kind).toBe('fix');
    expect(assembler.pinned).toBe(9);
  });

  it('one with poor satellites gives way to one with a good fix, and keeps its grade to itself', () => {
    const { hear, assembler } = assemble();
    const both = (ms: number) =>
      [
        [ms, gnss({ hdop: 25 })],
        [ms, rapid(9)],
        [ms, gnss({}, 9)],
      ] as const;
    expect(hear([0, gnss({ hdop: 25 })])?.kind).toBe('fix');
    const ordinary = { unstated: { tier: 'ordinary', basis: 'HDOP 0.9 · 8 SV' } };
    for (const ms of [0, 1000, 2000, 3000]) expect(hear(...both(ms))).toEqual(fixWith(ordinary));
    expect(assembler).toMatchObject({ pinned: 9, otherPositionSources: [5] });
  });

  it('without any fix say so, also when the first sends empty positions', () => {
    const { hear } = assemble();
    const empty = n2kMessage(129025, {}, { source: 5 });
    expect(hear([0, empty], [1, gnss({ method: 0 }, 9)])).toEqual({ kind: 'noFix' });
    expect(hear([100, empty], [1000, gnss({ method: 0 }, 9)])).toEqual({ kind: 'noFix' });
  });

  it('lend the first fix what they sent before it, sixteen of them', () => {
    const sources = Array.from({ length: 17 }, (_, index) => index + 1);
    const early = sources.map((source) => [0, motion({ sid: 1, sog: source }, source)] as const);
    expect(assemble().hear(...early, [0, gnss({ sid: 2 }, 16)])).toEqual(fixWith({ speedMps: 16 }));
    // What the last one sent was not kept: another lends.
    expect(assemble().hear(...early, [0, gnss({}, 17)])).toEqual(fixWith({ speedMps: 1 }));
  });
});

it('grades rapid positions anew when the connection was lost', () => {
  const { hear, assembler } = assemble();
  hear([0, gnss({ hdop: 25 })]);
  assembler.reset();
  hear([100, rapid()]);
  const unstated = { tier: 'degraded', basis: 'NO HDOP' };
  expect(hear([2100, rapid()])).toEqual(fixWith({ unstated }));
});

it('reads the lines of a feed, until its connection is lost', () => {
  const reader = createOwnShipReader({ now: () => START });
  const accept = (message: N2kMessage) => reader.accept(messageLine(message)!).kind;
  expect([accept(motion()), reader.accept('$GPRMC,1').kind, accept(gnss())]).toEqual([
    'pending',
    'pending',
    'fix',
  ]);
  expect(accept(gnss({}, 9))).toBe('pending');
  reader.reset();
  expect(accept(gnss({}, 9))).toBe('fix');
  expect(reader.lastCycle?.source).toBe(9);
  expect(reader.counters).toMatchObject({ frames: 5, malformed: 1, messages: 4 });
});
