import { expect, it } from 'vitest';
import { SCENARIOS, type Scenario } from '../services/instruments/scenarios.ts';
import { createLogJudge } from './log-judge.ts';

const MIDNIGHT = 24 * 3600;

/** What is made of each line heard in these seconds, in a word. The 50th begins a day. */
function judged({ heard }: Scenario, from: number, to: number): string[] {
  const judge = createLogJudge();
  const seconds = Array.from({ length: to - from }, (_, index) => from + index);
  return seconds
    .flatMap((second) => heard(second, new Date((MIDNIGHT - 50 + second) * 1000)))
    .map((line) => {
      const judgement = judge(line);
      if (judgement.kind === 'fix') return judgement.gate.kind;
      return judgement.kind === 'ais' ? judgement.outcome.kind : judgement.kind;
    })
    .filter((word) => word !== 'pending');
}

it.each([
  {
    what: 'a GPS that jumps',
    words: judged(SCENARIOS.jump, 48, 54),
    are: ['accepted', 'accepted', 'quarantined', 'quarantined', 'reacquired', 'accepted'],
  },
  {
    what: 'a simulated position',
    words: judged(SCENARIOS.simulated, 0, 2),
    are: ['noFix', 'noFix'],
  },
  {
    what: 'a bus',
    words: judged(SCENARIOS.bus, 49, 52),
    are: ['accepted', 'accepted', 'accepted'],
  },
  {
    what: 'an own AIS report, and the same over the air',
    words: judged(SCENARIOS.ownreport, 5, 6),
    are: ['accepted', 'ownShip', 'report'],
  },
])('$what', ({ words, are }) => {
  expect(words).toEqual(are);
});

it.each([
  ['$GPRMC,120000.00,A*00', 'badChecksum'],
  ['@81F801FF03#00', 'malformed'],
  ['a note of the skipper', 'notASentence'],
])('refuses %s', (line, reason) => {
  expect(createLogJudge()(line)).toEqual({ kind: 'refused', reason });
});
