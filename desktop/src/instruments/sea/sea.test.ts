import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { goAboard } from './aboard.fixture.ts';
import { Helmsman, LIMITS } from './helmsman.fixture.ts';
import { fitOut } from './lines.fixture.ts';
import { Dice, makeWorld, STEP_SECONDS, VOYAGE_SECONDS } from './world.fixture.ts';

/**
 * A sea whose truth is known. Chance makes up a boat, a dozen vessels and the boat's instruments; each
 * second, what her helmsman reads is compared with what is true.
 *
 *     SEEDS=1-2000 npx vitest run desktop/src/instruments/sea     sails two thousand of them
 *     SEEDS=38 npx vitest run desktop/src/instruments/sea         one, and tells what its instruments said
 */
const [first = 0, last = first] = (process.env.SEEDS ?? '12-24').split('-').map(Number);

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

/** The first thing that was wrong, and when; null after a good voyage. */
async function sail(seed: number): Promise<string | null> {
  const dice = new Dice(seed);
  const world = makeWorld(dice);
  const { lines, reports } = fitOut(dice, world);
  const aboard = await goAboard(lines);
  aboard.lookout.setTerms({ isLayerShown: true, ownMmsi: null, limits: LIMITS });
  const helmsman = new Helmsman(world, lines, reports, aboard);
  const story: string[] = [];
  try {
    for (let second = 0; second < VOYAGE_SECONDS; second += STEP_SECONDS) {
      story.push(...aboard.speak(second, new Date(START + second * 1000)));
      vi.advanceTimersByTime(STEP_SECONDS * 1000);
      for (let turn = 0; turn < 8; turn += 1) await Promise.resolve();
      if (second % 1 !== 0 || second < FIRST_LOOK_SECONDS) continue;
      const [wrong] = helmsman.look(second + STEP_SECONDS);
      if (wrong) {
        if (first === last) console.log(story.slice(-STORY_STEPS * lines.length).join('\n'));
        return `seed ${seed}, second ${second}: ${wrong}`;
      }
    }
    return null;
  } finally {
    aboard.leave();
  }
}

it('shows the helmsman what is true, or nothing', async () => {
  const wrong: string[] = [];
  for (let seed = first; seed <= last; seed += 1) {
    const found = await sail(seed);
    if (found) wrong.push(found);
  }
  expect(wrong).toEqual([]);
});
