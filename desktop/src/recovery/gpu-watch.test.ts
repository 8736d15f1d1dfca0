/*
 * Checks the graphics watch with made-up times: when it offers or restarts, which marks permit an
 * automatic restart, and which words survive a relaunch.
 */
import { expect, it } from 'vitest';
import { autoRestartAllowed, GpuWatch, readRestartMark, relaunchOptions } from './gpu-watch.ts';

const MINUTE = 60_000;

it('offers a restart when WebGL is lost, and restarts at the next death', () => {
  const watch = new GpuWatch();
  watch.observe('enabled_on');
  const died = (minute: number, webgl: string | undefined) => {
    const { recent, total, offerRestart, restartNow } = watch.record(minute * MINUTE, webgl);
    return [recent, total, offerRestart ? 'offer' : restartNow ? 'restart' : 'nothing'];
  };
  expect(died(0, 'enabled')).toEqual([1, 1, 'nothing']);
  expect(died(10, 'disabled_off')).toEqual([2, 2, 'offer']);
  // The death at minute 0 is now exactly 15 minutes old and no longer recent, which leaves 2 of 3.
  // An undefined status counts as lost too.
  expect(died(15, undefined)).toEqual([2, 3, 'restart']);
  expect(died(16, 'disabled_off')).toEqual([3, 4, 'nothing']);
});

it('leaves a machine alone on which WebGL never worked', () => {
  const watch = new GpuWatch();
  watch.observe('disabled_off');
  for (const minute of [1, 2, 3])
    expect(watch.record(minute, 'disabled_off')).toMatchObject({
      offerRestart: false,
      restartNow: false,
    });
});

// Seen from minute 29, a mark at 0 is too fresh, while one at minus 1 is exactly 30 minutes old. A
// mark in the future or an unreadable one doesn't forbid the restart.
it.each([
  [null, true],
  ['{"at":0}', false],
  [`{"at":${-MINUTE}}`, true],
  [`{"at":${2 * 30 * MINUTE}}`, true],
  ['{"at":"0"}', true],
  ['{"at', true],
])('with the mark %s it may restart by itself after 29 minutes: %s', (mark, allowed) => {
  expect(autoRestartAllowed(readRestartMark(mark), 29 * MINUTE)).toBe(allowed);
});

it('starts again with its switches alone', () => {
  const words = ['--user-data-dir=X', '/home/ann/trip.gpx', 'dudariva://chart'];
  const switches = { arguments: ['--user-data-dir=X'] };
  const program = '/a.AppImage';
  expect(relaunchOptions(false, words, program)).toEqual(switches);
  expect(relaunchOptions(true, words, undefined)).toEqual(switches);
  expect(relaunchOptions(true, words, program)).toEqual({ ...switches, program });
});
