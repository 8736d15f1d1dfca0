import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createAlarmSpeaker } from './alarm-speaker.ts';

/** An output that notes what it is given to play. */
function output() {
  const beeps: [hz: number, startMs: number, lengthMs: number][] = [];
  const node = { connect: (next: unknown) => next };
  const context = {
    state: 'running',
    currentTime: 0,
    destination: node,
    close: async () => {},
    createGain: () => ({
      ...node,
      gain: { setValueAtTime() {}, linearRampToValueAtTime() {} },
    }),
    createOscillator() {
      const frequency = { value: 0 };
      let start = 0;
      return {
        ...node,
        frequency,
        type: '',
        start(at: number) {
          start = at;
        },
        stop: (at: number) =>
          beeps.push([frequency.value, Math.round(start * 1000), Math.round((at - start) * 1000)]),
      };
    },
  };
  return { beeps, context: context as unknown as AudioContext };
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('beeps three times every two seconds for an approach, until it is to be silent', () => {
  const { beeps, context } = output();
  const speaker = createAlarmSpeaker(() => context);
  speaker.play('approach');
  speaker.play('approach');
  expect(beeps).toEqual([20, 230, 440].map((start) => [1760, start, 130]));
  vi.advanceTimersByTime(4000);
  expect(beeps).toHaveLength(9);
  speaker.play('distress');
  expect(beeps.slice(9).map(([hz]) => hz)).toEqual([1200, 800, 1200, 800, 1200, 800]);
  speaker.play(null);
  vi.advanceTimersByTime(10_000);
  expect(beeps).toHaveLength(15);
});

it('closes the output after the last beep, and opens another one for the next alarm', () => {
  const { context } = output();
  const close = vi.spyOn(context, 'close');
  const open = vi.fn(() => context);
  const speaker = createAlarmSpeaker(open);
  speaker.play('distress');
  speaker.play(null);
  vi.advanceTimersByTime(1500);
  expect(close).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(close).toHaveBeenCalledTimes(1);
  speaker.play('lost');
  vi.advanceTimersByTime(10_000);
  expect([open.mock.calls.length, close.mock.calls.length]).toEqual([2, 1]);
});

it('tries again with the next beep when there is no sound to be had', () => {
  const failed = vi.spyOn(console, 'error').mockImplementation(() => {});
  const open = vi.fn(() => {
    throw new Error('no device');
  });
  createAlarmSpeaker(open).play('lost');
  vi.advanceTimersByTime(4000);
  expect([open.mock.calls.length, failed.mock.calls.length]).toEqual([2, 2]);
  failed.mockRestore();
});
