/*
 * Drives a PageWatchdog through simulated minutes and checks the log words that come out. A Trial
 * keeps a made-up clock: each simulated second first delivers the heartbeats that are due and then
 * ticks, and whatever the describe functions put into words is kept together with its second. The
 * tests change the conditions, the clock or the moment of getting stuck between two runs, and the
 * same trial goes on from where it stood. No real time passes.
 */
import { describe, expect, it } from 'vitest';
import { describeBeat, describeEnd, describeWatch, PageWatchdog } from './page-watchdog.ts';

const OPEN = { shown: true, minimised: false, debugger: false };

/** A page that began to load at 0 and beats every 2.5 s until `stuckAt`; the clock ticks each second. */
class Trial {
  readonly watchdog = new PageWatchdog();
  readonly said: string[] = [];
  now = 0;
  conditions = OPEN;
  stuckAt = Number.POSITIVE_INFINITY;
  /**
   * When the next heartbeat is due. It stays put while the page is stuck, so raising stuckAt later
   * would deliver the missed beats in one go.
   */
  #beatAt = 0;

  constructor() {
    this.watchdog.loadStarted(0);
  }

  run(seconds: number): this {
    for (let count = 0; count < seconds; count += 1) {
      this.now += 1000;
      // Beats come before the tick of the same second, so a beat due at exactly this moment
      // counts. The beat at stuckAt itself is still sent: with 100_000 the silence starts at 100
      // s.
      for (; this.#beatAt <= Math.min(this.now, this.stuckAt); this.#beatAt += 2500)
        this.beat(this.#beatAt);
      const step = this.watchdog.tick(this.now, this.conditions);
      this.#say(step.kind === 'end' ? describeEnd(step) : describeWatch(step, '/app/chart'));
    }
    return this;
  }

  beat(at: number) {
    const heard = this.watchdog.beat(at);
    if (heard) this.#say(describeBeat(heard, '/app/chart'));
  }

  #say(words: string | null) {
    if (words !== null) this.said.push(`${this.now / 1000}: ${words}`);
  }
}

/**
 * The beat of moment 0 is delivered in the first simulated second, hence the 1 in front of a gap
 * of 0.0 s.
 */
const FIRST = '1: watching /app/chart — first heartbeat 0.0 s after it began loading';
const ended = (limit: number, who: string) =>
  expect.stringMatching(new RegExp(`has not answered for .* \\(limit ${limit}\\.0 s; ${who}\\)$`));

it('leaves a page alone that beats', () => {
  expect(new Trial().run(600).said).toEqual([FIRST]);
});

describe('a page that is stuck', () => {
  // Runs to 99 s, lets the test interfere, and goes on to 179 s. The last beat falls at 100 s,
  // after the boot window of 90 s. The first words are cut off, since they are those of the first
  // heartbeat.
  const stuck = (act: (trial: Trial) => void = () => {}) => {
    const trial = new Trial();
    trial.stuckAt = 100_000;
    trial.run(99);
    act(trial);
    return trial.run(80).said.slice(1);
  };
  const other = "still no word of the page's end 10.0 s after ending it — trying the other way";

  it('is ended after 15 s, and once more the other way', () => {
    expect(stuck()).toEqual([
      "115: the chart's page has not answered for 15.0 s (limit 15.0 s; nobody at the window)",
      `125: ${other}`,
    ]);
  });

  // Input counts from 30 s before the last beat: that beat is at 100 s, so 71 s is inside and 69 s
  // is not. Waiting chosen at 99 s lasts 45 s, which gives 144.
  it('gets 45 s while somebody is there, or has chosen to wait', () => {
    expect(stuck(({ watchdog }) => watchdog.input(71_000))[0]).toEqual(
      ended(45, 'somebody at the window'),
    );
    expect(stuck(({ watchdog }) => watchdog.input(69_000))[0]).toEqual(
      ended(15, 'nobody at the window'),
    );
    expect(stuck(({ watchdog }) => watchdog.readerWaited(99_000))[0]).toMatch(/^144: /);
  });

  // A beat at 10 s and a limit of 60 s give an end at 70 s, still inside the boot window. Waking
  // at 99 s opens a new window until 189 s, so the silence from 100 s gets the same limit.
  it('gets a minute while it starts, and after the machine woke', () => {
    const trial = new Trial();
    trial.stuckAt = 10_000;
    expect(trial.run(70).said[1]).toEqual(ended(60, 'nobody at the window; booting'));
    const woken = stuck(({ watchdog }) => {
      watchdog.suspend(98_000);
      watchdog.wake(99_000);
    });
    expect(woken[0]).toEqual(ended(60, 'nobody at the window; booting'));
  });

  it('says so when it lives on', () => {
    const trial = new Trial();
    trial.stuckAt = 100_000;
    trial.run(120).beat(120_000);
    expect(trial.said.at(-1)).toBe(
      '120: the page answered again 20.0 s after it was ended — the ending did not land',
    );
    // No more beats are due by themselves; the one at 126 s is sent by hand, 6 s after the last
    // and so past the 5 s that are worth a word.
    trial.stuckAt = 0;
    trial.run(6).beat(126_000);
    expect(trial.said.at(-1)).toBe('126: the page answered after 6.0 s of silence');
  });
});

it('never ends a page that never beat', () => {
  const trial = new Trial();
  trial.stuckAt = -1;
  expect(trial.run(600).said).toEqual([
    '90: no heartbeat from /app/chart 90.0 s after it began loading — not watching it',
  ]);
});

// Sleep is assumed over 60 s after 110 s, hence the change of reason at 170. Only the return to
// plain view at 181 restarts the clock for good, and the 9 s after it are too short for an end.
it('judges nothing while nobody can see the page or the machine sleeps', () => {
  const trial = new Trial();
  trial.run(100).stuckAt = 0;
  trial.conditions = { ...OPEN, shown: false };
  trial.run(10).watchdog.suspend(110_000);
  // No word of its waking ever comes.
  trial.run(65).conditions = { ...OPEN, minimised: true };
  trial.run(5).conditions = OPEN;
  trial.run(10);
  expect(trial.said.slice(1)).toEqual([
    '101: paused — the window is hidden',
    '111: paused — the system is going to sleep',
    '170: paused — the window is hidden',
    '176: paused — the window is minimised',
    '181: watching again (the window is minimised no longer) — the clock restarts',
  ]);
});

it('blames no page for the core’s own delay', () => {
  const trial = new Trial();
  trial.run(100).stuckAt = 0;
  trial.now += 30_000;
  trial.run(1);
  expect(trial.said.at(-1)).toBe(
    '131: the shell itself was held up for 31.0 s — the clock restarts',
  );
  // The clock restarted at 131 s, so 14 s more stay just below the limit of 15 s and add no words.
  expect(trial.run(14).said).toHaveLength(2);
});
