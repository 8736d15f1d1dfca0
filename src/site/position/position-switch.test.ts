// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { PositionSwitch } from './position-switch.ts';
import type { PositionLaunch } from './sources/position-source.ts';

const KEY = 'zavo.position.ownPosition';
const permission = (answer: 'granted' | 'prompt'): PositionLaunch => ({
  kind: 'permission',
  query: async () => answer,
});

beforeEach(() => localStorage.clear());

function makeSwitch(launch: PositionLaunch) {
  const position = { start: vi.fn(), stop: vi.fn() };
  return { position, power: new PositionSwitch(position, launch) };
}

it.each<{ launch: PositionLaunch; stored: string | null; starts: boolean }>([
  { launch: { kind: 'feed' }, stored: 'off', starts: true },
  { launch: { kind: 'remembered' }, stored: 'on', starts: true },
  { launch: { kind: 'remembered' }, stored: null, starts: false },
  { launch: permission('granted'), stored: null, starts: true },
  { launch: permission('granted'), stored: 'off', starts: false },
  { launch: permission('prompt'), stored: 'on', starts: false },
  { launch: { kind: 'press' }, stored: 'on', starts: false },
])('starts by itself by "$launch.kind" after "$stored": $starts', async (trial) => {
  if (trial.stored) localStorage.setItem(KEY, trial.stored);
  const { position, power } = makeSwitch(trial.launch);
  await power.launch();
  expect(position.start).toHaveBeenCalledTimes(trial.starts ? 1 : 0);
});

it('remembers what the user chose, and lets an answer that comes late change nothing', async () => {
  const { position, power } = makeSwitch(permission('granted'));
  const launching = power.launch();
  power.turnOff();
  await launching;
  expect(position.start).not.toHaveBeenCalled();
  expect(localStorage.getItem(KEY)).toBe('off');
  power.turnOn();
  expect(position.start).toHaveBeenCalledTimes(1);
  expect(localStorage.getItem(KEY)).toBe('on');
});

it.each<{ launch: PositionLaunch; chosen: string | null; stops: number }>([
  { launch: { kind: 'press' }, chosen: 'on', stops: 0 },
  { launch: { kind: 'press' }, chosen: null, stops: 1 },
  { launch: permission('granted'), chosen: null, stops: 0 },
  { launch: permission('granted'), chosen: 'off', stops: 1 },
])('after a purpose that came before its start, "$chosen" stops it $stops times', async (trial) => {
  if (trial.chosen) localStorage.setItem(KEY, trial.chosen);
  const { position, power } = makeSwitch(trial.launch);
  void power.launch();
  const giveBack = power.borrow();
  position.stop.mockClear();
  await giveBack();
  expect(position.stop).toHaveBeenCalledTimes(trial.stops);
});

it('has no off for a feed', () => {
  const { position, power } = makeSwitch({ kind: 'feed' });
  power.turnOff();
  expect([position.stop.mock.calls.length, localStorage.getItem(KEY)]).toEqual([0, null]);
});
