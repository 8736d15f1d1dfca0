import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Dice } from '../../../../src/lib/dice.fixture.ts';
import { goAboard } from './aboard.fixture.ts';
import { Helmsman } from './helmsman.fixture.ts';
import { fitOut, OWN_STATION } from './lines.fixture.ts';
import { LIMITS } from './meetings.fixture.ts';
import { openPageAboard, serverAboard } from './signalk.fixture.ts';
import { makeWorld, STEP_SECONDS, VOYAGE_SECONDS, type World } from './world.fixture.ts';

/**
 * A sea whose truth is known. Chance makes up a boat, a dozen vessels and the boat's instruments; each
 * second, what her helmsman reads is compared with what is true.
 *
 *     SEEDS=1-2000 npx vitest run desktop/src/instruments/sea     sails two thousand of them
 *     SEEDS=38 npx vitest run desktop/src/instruments/sea         one, and tells what its instruments said
 */
const [first = 0, last = first] = (process.env.SEEDS ?? '30-45').split('-').map(Number);

const START = Date.UTC(2027, 5, 1, 12);
/** A boat gets under way, and a helmsman finds his glasses. */
const FIRST_LOOK_SECONDS = 20;
const STORY_STEPS = 12;

beforeEach(() => {
  vi.useFakeTimers({ now: START });
});
afterEach(() => {
  vi.useRealTimers();
});

interface Aboard {
  helmsman: Helmsman;
  /** Lets the instruments speak for one step; answers what they said. */
  speak(second: number, utc: Date): string[];
  leave(): void;
}

async function withInstruments(dice: Dice, world: World): Promise<Aboard> {
  const { lines, reports, isPinned } = fitOut(dice, world);
  const aboard = await goAboard(lines, isPinned);
  aboard.lookout.setTerms({ isLayerShown: true, ownMmsi: OWN_STATION.mmsi, limits: LIMITS });
  return { ...aboard, helmsman: new Helmsman(world, lines, reports, aboard) };
}

async function withServer(dice: Dice, world: World): Promise<Aboard> {
  const server = serverAboard(dice, world);
  const aboard = openPageAboard(server);
  return { ...aboard, helmsman: new Helmsman(world, [server], new Map(), aboard) };
}

/** The computer's clock is set back, by the network or by somebody who is not sure of the time. */
function clockOf(dice: Dice, { blackout }: World): (second: number) => void {
  const setBackBy = new Map<number, number>();
  let at = dice.hits(0.3) ? dice.whole(0, 120) : VOYAGE_SECONDS;
  for (; at < VOYAGE_SECONDS; at += dice.whole(30, 120))
    setBackBy.set(at, dice.pick([3600, dice.whole(2, 60), dice.whole(2, 60)]));
  // After a while without a word, the last one is that of this moment again.
  const pause = dice.whole(5, 60);
  if (blackout && dice.hits(0.5)) setBackBy.set(blackout.from + pause, pause);
  return (second) => vi.setSystemTime(Date.now() - (setBackBy.get(second) ?? 0) * 1000);
}

/** The first thing that was wrong, and when; null after a good voyage. */
async function sail(seed: number, goAboard: typeof withServer): Promise<string | null> {
  const dice = new Dice(seed);
  const world = makeWorld(dice);
  const { helmsman, speak, leave } = await goAboard(dice, world);
  const setClock = clockOf(dice, world);
  // Somebody closes the lid: nothing runs, and the world goes on.
  const sleepsAt = dice.hits(0.2) ? dice.whole(30, VOYAGE_SECONDS) : null;
  const sleepsFor = dice.whole(5, 100);
  const story: string[][] = [];
  try {
    for (let second = 0; second < VOYAGE_SECONDS; second += STEP_SECONDS) {
      if (second === sleepsAt) {
        second += sleepsFor;
        vi.setSystemTime(Date.now() + sleepsFor * 1000);
        helmsman.wake(second);
      } else setClock(second);
      story.push(speak(second, new Date(START + second * 1000)));
      vi.advanceTimersByTime(STEP_SECONDS * 1000);
      for (let turn = 0; turn < 8; turn += 1) await Promise.resolve();
      if (second % 1 !== 0 || second < FIRST_LOOK_SECONDS) continue;
      const [wrong] = helmsman.look(second + STEP_SECONDS);
      if (wrong) {
        if (first === last) console.log(story.slice(-STORY_STEPS).flat().join('\n'));
        return `seed ${seed}, second ${second}: ${wrong}`;
      }
    }
    return null;
  } finally {
    leave();
  }
}

it.each([
  ['the instruments that the application reads', withInstruments],
  ['a Signal K server', withServer],
])(
  'shows the helmsman what is true, or nothing, with %s',
  async (_, goAboard) => {
    const wrong: string[] = [];
    for (let seed = first; seed <= last; seed += 1) {
      const found = await sail(seed, goAboard);
      if (found) wrong.push(found);
    }
    expect(wrong).toEqual([]);
  },
  (last - first + 1) * 10_000,
);
