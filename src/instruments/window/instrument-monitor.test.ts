import { describe, expect, it } from 'vitest';
import { head, motion, vdmSentences } from '../ais/ais-message.fixture.ts';
import { SILENT_AFTER_MS } from '../silent-after.ts';
import { InstrumentMonitor } from './instrument-monitor.ts';

const SILENT_S = SILENT_AFTER_MS / 1000;

const START = Date.parse('2027-06-01T08:00:00Z');
const RMC = '$GPRMC,080000,A,5400.000,N,01000.000,E,5.0,90.0,010627,,,A';
const POSITION = vdmSentences([...head(1), [0, 12], ...motion(), [0, 40]]);
const STATION = vdmSentences([...head(4), [0, 130]]);

function monitor(maxRows?: number) {
  const clock = { now: START };
  const watched = new InstrumentMonitor({ now: () => clock.now, maxRows });
  return {
    watched,
    clock,
    /** Hears lines at a second after the start. */
    hear(second: number, ...lines: string[]) {
      clock.now = START + second * 1000;
      watched.accept(lines);
    },
    at(second: number) {
      clock.now = START + second * 1000;
      return watched.snapshot();
    },
  };
}

it.each([
  { line: RMC, talker: 'GP RMC', reading: { kind: 'RMC' }, verdict: 'read' },
  {
    line: '$HCHDG,229.8,,,1.3,E',
    talker: 'HC HDG',
    reading: { kind: 'heading' },
    verdict: 'heading',
  },
  {
    line: '$IIMWV,57.5,R,13.0,N,A',
    talker: 'II other',
    reading: { kind: 'notRead', family: 'other' },
    verdict: 'notRead',
  },
  {
    line: '$GPGLL,5400.000,N,01000.000,E,080000,A',
    talker: 'GP GLL',
    reading: { kind: 'notRead', family: 'other' },
    verdict: 'notRead',
  },
  {
    line: '$PGRME,15.0,M,45.0,M,25.0,M',
    talker: 'PGRM other',
    reading: { kind: 'notRead', family: 'proprietary' },
    verdict: 'notRead',
  },
  {
    line: ' !AIABK,1,A,5,1,0',
    talker: 'AI other',
    reading: { kind: 'notRead', family: 'ais' },
    verdict: 'notRead',
  },
  {
    line: POSITION[0]!,
    talker: 'AI VDM',
    reading: { kind: 'ais', outcome: { kind: 'position' } },
    verdict: 'ais',
  },
  {
    line: '!AIVDM,2,1,3,A,1,0',
    talker: 'AI VDM',
    reading: { kind: 'ais', outcome: { kind: 'fragment' } },
    verdict: 'ais',
  },
  {
    line: '!AIVDM,2,2,3,A,1,0',
    talker: 'AI VDM',
    reading: { kind: 'ais', outcome: { kind: 'unusable' } },
    verdict: 'notRead',
  },
  {
    line: STATION[0]!,
    talker: 'AI VDM',
    reading: { kind: 'ais', outcome: { kind: 'unread', messageType: 4 } },
    verdict: 'notRead',
  },
  {
    line: '!AIVDO,1,1,,,1,0',
    talker: 'AI VDO',
    reading: { kind: 'ais', outcome: { kind: 'ownShip' } },
    verdict: 'notRead',
  },
  {
    line: '$PSRF103,00',
    talker: null,
    reading: { kind: 'refused', reason: 'badAddress' },
    verdict: 'refused',
  },
])('makes "$verdict" of $line', ({ line, talker, reading, verdict }) => {
  const { watched } = monitor();
  watched.accept([line]);
  const { rows, talkers, totals, sentencesPerSecond, lastLineAt } = watched.snapshot();
  expect(rows).toMatchObject([{ seq: 1, raw: line, reading }]);
  expect(totals).toMatchObject({ [verdict]: 1 });
  expect(lastLineAt).toBe(START);
  expect(sentencesPerSecond).toBe(talker ? 1 : 0);
  const counted = talkers.map(({ talker: letters, formatters, other }) =>
    [letters, formatters[0]?.formatter ?? (other && 'other')].join(' '),
  );
  expect(counted).toEqual(talker ? [talker] : []);
});

it('keeps the last fix cycle, the latest rows and every count through a lost connection', () => {
  const { watched, hear, at } = monitor(2);
  hear(0, '$GPGST,080000,2.1,,,,3.0,4.0,5.0');
  watched.connectionLost();
  hear(1, RMC, 'noise');
  const { rows, rowsDropped, cycle, talkers } = at(2);
  expect(rows.map(({ seq }) => seq)).toEqual([2, 3]);
  expect(rowsDropped).toBe(1);
  expect(cycle).toMatchObject({
    at: START + 1000,
    record: { outcome: 'fix', gst: null },
    sample: { latitude: 54, at: START + 1000 },
  });
  expect(talkers).toMatchObject([
    { talker: 'GP', count: 2, formatters: [{ formatter: 'GST' }, { formatter: 'RMC' }] },
  ]);
  for (const second of [2, 3]) hear(second, RMC.replace(',A,', ',V,'));
  expect(at(3).cycle).toMatchObject({ record: { outcome: 'noFix' }, sample: null });

  watched.reset();
  expect(at(4)).toMatchObject({ since: START + 3000, rows: [], rowsDropped: 0, talkers: [] });
  expect(at(4)).toMatchObject({ cycle: null, lastLineAt: null, talkersNotListed: 0 });
});

describe('the talkers', () => {
  const letters = [...'ABCDEFGHIJKLMNOQRSTUVWXYZ'];
  const many = letters.flatMap((a) => letters.map((b) => a + b));
  const speak = (talkers: readonly string[]) => talkers.map((talker) => `$${talker}DPT,5.0,0.0`);

  it('are present until they are silent, and forgotten after five minutes', () => {
    const { hear, at } = monitor();
    hear(0, ...speak(['SD']));
    expect(at(SILENT_S)).toMatchObject({ talkersPresent: 1, talkersNotListed: 0 });
    expect(at(SILENT_S + 0.001)).toMatchObject({ talkersPresent: 0, talkers: [{ talker: 'SD' }] });
    expect(at(301)).toMatchObject({ talkers: [], talkersNotListed: 1, morePresent: false });
  });

  it('are 64 at most, of which the quietest goes', () => {
    const { hear, at } = monitor();
    hear(0, ...speak(many.slice(0, 64)));
    hear(1, ...speak(many.slice(0, 1)), ...speak(many.slice(64, 65)));
    const { talkers, talkersNotListed, morePresent } = at(2);
    expect(talkers.map(({ talker }) => talker)).toEqual([many[0], ...many.slice(2, 65)]);
    expect(talkersNotListed).toBe(1);
    expect(morePresent).toBe(true);
    expect(at(SILENT_S + 0.5).morePresent).toBe(false);
  });

  it('stay when the clock is set back, and are counted on', () => {
    const { hear, at } = monitor();
    for (let second = 0; second < 20; second += 1) hear(second, ...speak(['SD']));
    expect(at(-3600)).toMatchObject({
      since: START - 3_600_000,
      talkersPresent: 1,
      lastLineAt: START - 3_600_000,
    });
    for (let second = 0; second < 10; second += 1) hear(second - 3600, ...speak(['SD']));
    const { talkers, sentencesPerSecond } = at(-3590);
    expect(sentencesPerSecond).toBeCloseTo(1, 0);
    expect(talkers).toMatchObject([{ count: 30, formatters: [{ formatter: 'DPT', count: 30 }] }]);
  });
});
