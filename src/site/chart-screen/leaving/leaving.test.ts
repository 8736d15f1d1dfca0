// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import {
  answerStep,
  holdChart,
  leaveChart,
  noteAddress,
  putOff,
  stepAsked,
} from './leave-chart.ts';
import { endsAsleep, lossesByLeaving } from './leaving-words.ts';

let release = () => {};
afterEach(() => release());

const CHART = '/app/chart?c=1,2';

function openChart(losses: readonly string[]) {
  history.replaceState({ idx: 3 }, '', CHART);
  noteAddress();
  const left = vi.fn();
  release = holdChart(
    () => losses,
    (path) => leaveChart(() => left(path)),
  );
  return left;
}

function press(address: string): boolean {
  const link = document.createElement('a');
  link.href = address;
  document.body.append(link);
  return link.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
}

it('asks once before a link leads away from what stands, and not for the chart itself', () => {
  const left = openChart(['Something ends.']);
  expect([press(CHART), stepAsked.get()]).toEqual([true, null]);
  expect(press('/account#garage')).toBe(false);
  answerStep(false);
  expect(left).not.toHaveBeenCalled();
  press('/account#garage');
  answerStep(true);
  expect(left.mock.calls).toEqual([['/account#garage']]);
});

it('puts off what would take the chart away until it is left', async () => {
  const end = vi.fn();
  openChart([]);
  expect(putOff(end)).toBe(false);
  openChart(['Something ends.']);
  expect(putOff(end)).toBe(true);
  release();
  openChart(['Something ends.']);
  await Promise.resolve();
  expect(end).not.toHaveBeenCalled();
  release();
  await Promise.resolve();
  expect(end).toHaveBeenCalledOnce();
});

it('lets everybody go while nothing stands', () => {
  const left = openChart([]);
  leaveChart(left);
  expect([left.mock.calls.length, press('/account')]).toEqual([1, true]);
});

it('puts the chart back when the browser steps away from it, and tells nobody until the answer', () => {
  openChart(['Something ends.']);
  const router = vi.fn();
  addEventListener('popstate', router);
  const back = vi.spyOn(history, 'back').mockReturnValue();
  history.replaceState({ idx: 2 }, '', '/account');
  dispatchEvent(new PopStateEvent('popstate', { state: { idx: 2 } }));
  expect([location.pathname, history.state, router.mock.calls.length]).toEqual([
    '/app/chart',
    { idx: 3 },
    0,
  ]);
  answerStep(true);
  expect(back).toHaveBeenCalledOnce();
  dispatchEvent(new PopStateEvent('popstate', { state: { idx: 2 } }));
  expect(router).toHaveBeenCalledOnce();
});

const nothing = {
  alarms: 0,
  isWatched: false,
  isOverboard: false,
  isNavigating: false,
  isRecording: false,
  isTyping: false,
};

it.each([
  ['a watch for collisions', 'isWatched', true],
  ['a person overboard', 'isOverboard', true],
  ['the way to a mark', 'isNavigating', true],
  ['a passage that is recorded', 'isRecording', true],
  ['a form', 'isTyping', false],
])('knows whether a sleeping computer would end %s', (_, part, isEnded) => {
  expect(endsAsleep({ ...nothing, [part]: true })).toBe(isEnded);
});

it('names what is given up, the gravest first, and alarms once', () => {
  expect(lossesByLeaving(nothing)).toEqual([]);
  const all = {
    isWatched: true,
    isOverboard: true,
    isNavigating: true,
    isRecording: true,
    isTyping: true,
  };
  const losses = lossesByLeaving({ ...all, alarms: 3 });
  expect(losses).toHaveLength(5);
  expect(losses[1]).toMatch(/^3 alarms are unanswered/);
  expect(lossesByLeaving({ ...all, alarms: 0 })[1]).toMatch(/^Collision alarms are off/);
});
