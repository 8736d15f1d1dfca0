/*
 * Drives the clock with two hand-made sources, the device's time and the ticks, which can be moved
 * apart at will. The table takes one clock through a series of steps and compares what it tells
 * after each. The last test covers a clock that resumes from a stored time and lead.
 */
import { expect, it } from 'vitest';
import { RecordingClock } from './recording-clock.ts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const START = Date.UTC(2027, 0, 1);

/** Each step: what passed, and by how much somebody set the device's clock meanwhile. */
it.each<{ told: string; steps: [passed: number, set: number][]; times: number[] }>([
  {
    told: 'a clock that nobody touches',
    steps: [
      [5, 0],
      [5, 0],
    ],
    times: [5, 10],
  },
  {
    told: 'a clock set back by an hour',
    steps: [
      [5, -HOUR],
      [5, 0],
    ],
    times: [5, 10],
  },
  {
    told: 'a clock set back and put right',
    steps: [
      [5, -HOUR],
      [5, HOUR],
      [5, 0],
    ],
    times: [5, 10, 15],
  },
  { told: 'a device that slept', steps: [[5, HOUR]], times: [HOUR + 5] },
  {
    told: 'a device that slept with a wrong clock',
    steps: [
      [5, -HOUR],
      [5, 10 * MINUTE],
    ],
    times: [5, 10 * MINUTE + 10],
  },
])('goes on with $told', ({ steps, times }) => {
  // Ticks begin at an odd figure because their differences alone may count.
  const clock = { device: START, ticks: 7.25 };
  const clocks = { now: () => clock.device, ticks: () => clock.ticks };
  const recording = new RecordingClock(clocks);
  const told = steps.map(([passed, set]) => {
    // Setting the clock moves the device's time but not the ticks; that is how a sleep looks too.
    clock.device += passed + set;
    clock.ticks += passed;
    return recording.now() - START;
  });
  expect(told).toEqual(times);
});

it('goes on after a reload, and gives each fix the time at which it came', () => {
  const device = START - HOUR;
  const clocks = { now: () => device, ticks: () => 0 };
  const reloaded = new RecordingClock(clocks);
  reloaded.goOn(START - 30_000, HOUR);
  // The lead of an hour puts now at START, so a fix from two seconds ago belongs at START - 2,000.
  expect(reloaded.timeOf(device - 2_000)).toBe(START - 2_000);
  // The clock was set back while no page was there.
  const later = new RecordingClock(clocks);
  // The device is an hour behind the time to resume from, so the clock holds START and takes that
  // hour as its lead.
  later.goOn(START, 0);
  expect([later.now(), later.aheadMs]).toEqual([START, HOUR]);
});
