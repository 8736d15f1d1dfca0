import { expect, it } from 'vitest';
import type { Display } from '../../shell/shell.ts';
import { describeDisplays, einkDisplayCandidates } from './eink-displays.ts';
import {
  type FullScreenInput,
  INITIAL_FULL_SCREEN,
  stepFullScreen,
  type WindowFacts,
} from './full-screen.ts';

const NIGHT: FullScreenInput = { kind: 'night', redNight: true, follow: true };
const DAY: FullScreenInput = { kind: 'night', redNight: false, follow: true };

/** A window that does what it is told at once, unless it is slow. */
function play(
  inputs: readonly (FullScreenInput | 'person enters')[],
  start: Partial<WindowFacts>,
  slow = false,
) {
  let state = INITIAL_FULL_SCREEN;
  const facts = { fullScreen: false, maximized: false, shown: true, ...start };
  const done: string[] = [];
  const run = (input: FullScreenInput) => {
    const [next, effects] = stepFullScreen(state, input, { ...facts });
    state = next;
    for (const effect of effects) {
      done.push(effect.kind === 'maximize' ? 'maximize' : effect.on ? 'enter' : 'leave');
      if (effect.kind === 'set' && !slow) move(effect.on);
    }
  };
  const move = (on: boolean) => {
    Object.assign(facts, { fullScreen: on, maximized: false });
    run({ kind: on ? 'entered' : 'left' });
  };
  for (const input of inputs) input === 'person enters' ? move(true) : run(input);
  return done;
}

it.each([
  [
    'takes a maximised window and puts it back',
    [NIGHT, DAY],
    { maximized: true },
    ['enter', 'leave', 'maximize'],
  ],
  ['leaves a window of ordinary size as it was', [NIGHT, NIGHT, DAY], {}, ['enter', 'leave']],
  ['keeps a full screen that a person chose', ['person enters', NIGHT, DAY], {}, []],
  ['leaves a minimised window alone, also later', [NIGHT, NIGHT], { shown: false }, []],
  [
    'is left when the page asks, and not entered again',
    [NIGHT, { kind: 'exit' }, NIGHT],
    {},
    ['enter', 'leave'],
  ],
] as [string, (FullScreenInput | 'person enters')[], Partial<WindowFacts>, string[]][])(
  'red night %s',
  (_, inputs, start, done) => {
    expect(play(inputs, start)).toEqual(done);
  },
);

it('is over at once when red night ends before the window was there', () => {
  expect(play([NIGHT, DAY], {}, true)).toEqual(['enter', 'leave']);
});

it.each([
  ['BOOX Mira Pro', false, 'BOOX Mira Pro'],
  ['Dasung 253', false, 'Dasung 253'],
  ['my E-Paper', false, 'my E-Paper'],
  ['Miracast', false, null],
  ['admira', false, null],
  [' ', true, 'unnamed display'],
])('a display called "%s" (monochrome: %s) may be e-paper: %s', (label, monochrome, found) => {
  const display: Display = {
    id: '7',
    label,
    size: { width: 1872, height: 1404 },
    scaleFactor: 1.5,
    monochrome,
    displayFrequency: 60,
    colorDepth: 24,
    depthPerComponent: 8,
  };
  expect(einkDisplayCandidates([display])).toEqual(
    found === null ? [] : [{ label: found, monochrome }],
  );
  expect(describeDisplays([display])).toEqual([
    `id=7 label="${label}" 1872x1404@1.5x 60Hz colorDepth=24 depthPerComponent=8 monochrome=${monochrome} eink-candidate=${found !== null}`,
  ]);
});
