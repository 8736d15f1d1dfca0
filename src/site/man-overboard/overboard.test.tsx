// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { fixedReading, trialPosition } from '../position/position-reading.fixture.ts';
import { BoatPositionProvider } from '../position/use-boat-position.ts';
import { MobButton } from './MobButton.tsx';
import { MobCard } from './MobCard.tsx';

// React warns about updates made through act() unless this flag is set on the global object.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * Months count from zero in Date.UTC, so 5 is June: noon UTC on the first.
 */
const START = Date.UTC(2027, 5, 1, 12);
let root: Root;
let boat: ReturnType<typeof trialPosition>;

/**
 * Mounts into a fresh element with whatever boat and sessionStorage hold by then, so close()
 * followed by open() plays a reload of the page.
 */
const open = () => {
  root = createRoot(document.body.appendChild(document.createElement('div')));
  act(() =>
    root.render(
      <BoatPositionProvider value={boat.position}>
        <MobButton />
        <MobCard />
      </BoatPositionProvider>,
    ),
  );
};
const close = () => {
  act(() => root.unmount());
  document.body.replaceChildren();
};

// The order matters: the clock is faked before anything reads the time or starts a timer, and the
// stored mark is gone before the components look for it.
beforeEach(() => {
  vi.useFakeTimers({ now: START });
  sessionStorage.clear();
  boat = trialPosition(fixedReading({ at: START }));
  open();
});
// Unmounting comes first, while the fake clock that the components' timers belong to is still in
// place.
afterEach(() => {
  close();
  vi.useRealTimers();
});

const part = (name: string) => document.querySelector<HTMLElement>(`[data-testid="chart.${name}"]`);
const value = (name: string) => part(name)?.querySelector('.mirl-readout-value')?.textContent;
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));
/**
 * The hold itself moves the clock. A mark made by press(1000) at START therefore carries START + 1
 * s, and every further press adds its own length to the elapsed time.
 */
function press(ms: number): void {
  const point = (type: string) =>
    act(
      () =>
        void part('mob')?.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1 })),
    );
  point('pointerdown');
  pass(ms);
  point('pointerup');
}
/**
 * Takes the first button whose text matches, and does nothing if there is none; a wrong name shows
 * only in the expectation that follows.
 */
const click = (name: RegExp) =>
  act(() =>
    [...document.querySelectorAll('button')].find((it) => name.test(it.textContent))?.click(),
  );

it('marks the place after a second, and leads back to it across a reload', () => {
  press(900);
  expect(part('mobCard')).toBeNull();
  press(1000);
  // East by 0.01° is 0.6 minutes of longitude, about 0.60 NM near the equator, so the mark now
  // lies due west.
  const sailed = fixedReading({ longitude: 0.01, at: Date.now() });
  act(() => boat.set(sailed));
  expect([value('mobBearing'), value('mobRange')]).toEqual(['270°T', '0.60NM']);
  // One mark at a time: a second hold would move it away from the person.
  press(1000);
  // The second hold took 1 s, and these 57 s make 58. The last fix was set in the same instant as
  // the mark was made, so both are 58 s old after the reload.
  pass(57_000);
  close();
  open();
  expect(value('mobElapsed')).toBe('0:58');
  expect(part('mobStopped')?.textContent).toBe(
    'BEARING AND RANGE STOPPED · LAST POSITION 58 s AGO',
  );
});

it('says at once what was marked, and that the boat may have been elsewhere', () => {
  const said = () => document.querySelector('[role="status"]')?.textContent;
  expect(said()).toBe('');
  // The fix dates from START; 61 s of waiting and the 1 s hold make it 62 s old when the mark is
  // made.
  pass(61_000);
  press(1000);
  const limits = () =>
    [...document.querySelectorAll('[data-testid="chart.mobLimit"]')].map((it) => it.textContent);
  expect(limits()).toEqual(['MARK FROM A FIX 62 S OLD']);
  const first = said();
  expect(first).toMatch(/^MAN OVERBOARD\. .* MARK FROM A FIX 62 S OLD\.$/);
  pass(5000);
  // The status text must not count along with the card, or a screen reader would speak it again at
  // each change.
  expect(said()).toBe(first);
  click(/^CLEAR MARK$/);
  // The button that confirms is the last one in the document; click() would stop at the first
  // match.
  act(() => [...document.querySelectorAll('button')].at(-1)?.click());
  expect(said()).toBe('');
});

it('leads nowhere from where the boat no longer is', () => {
  press(1000);
  pass(16_000);
  const stopped = () => [value('mobBearing'), value('mobRange'), part('mobStopped')?.textContent];
  // The reading is marked stale, and its fix from START is 1 + 16 = 17 s old.
  act(() => boat.set(fixedReading({ at: START }, { stale: true })));
  expect(stopped()).toEqual(['—', '—', 'BEARING AND RANGE STOPPED · LAST POSITION 17 s AGO']);
  // This reading is fresh but too inaccurate to measure from, which gives another reason than an
  // old one does.
  const tooWide = { quality: { tier: 'unusable', accuracyM: 900 } } as const;
  act(() => boat.set(fixedReading({ at: Date.now() }, tooWide)));
  expect(stopped()).toEqual(['—', '—', 'NO BEARING OR RANGE YET · NO POSITION FOR THIS TAB']);
});

it('advises to hold until that has been done', () => {
  const isAdvising = () => document.querySelector<HTMLElement>('.mirl-tip')?.dataset.open;
  act(() => part('mob')?.focus());
  expect(isAdvising()).toBe('true');
  press(1000);
  expect(isAdvising()).toBe('false');
});

it('is a time alone without a position, and goes only after a question', () => {
  act(() =>
    boat.set(fixedReading({}, { sample: null, quality: null, state: { kind: 'waiting' } })),
  );
  press(1000);
  expect(part('mobCard')?.textContent).toContain('NO POSITION WAS AVAILABLE');
  expect(part('mobStopped')?.textContent).toContain('THIS MARK HAS NO POSITION');
  click(/^CLEAR MARK$/);
  click(/^KEEP THE MARK$/);
  expect(part('mobCard')).not.toBeNull();
  click(/^CLEAR MARK$/);
  act(() => [...document.querySelectorAll('button')].at(-1)?.click());
  // The stored entry has to go as well, or a reload would bring the mark back.
  expect([part('mobCard'), sessionStorage.getItem('veverer.mob.mark')]).toEqual([null, null]);
});

it.each([
  ['no position', fixedReading({}, { sample: null, quality: null, state: { kind: 'waiting' } })],
  ['the last one of this morning', fixedReading({ longitude: 0.2, at: START - 7_200_000 })],
  ['a phone below deck', fixedReading({ longitude: 0.2, at: START, accuracyM: 900 })],
])('marks the place when it is held again after there was %s', (_, before) => {
  // Mark at 1 s, second hold done at 42 s: 41 s elapsed. The good fix at longitude 0 comes at 42 s
  // and is taken by the next hold, hence 41 s later than the fall. The last hold, at 0.01, must
  // leave that place alone, which the range of 0.60 NM proves.
  act(() => boat.set(before));
  press(1000);
  pass(40_000);
  press(1000);
  expect(value('mobElapsed')).toBe('0:41');
  for (const longitude of [0, 0.01]) {
    act(() => boat.set(fixedReading({ longitude, at: Date.now() })));
    press(1000);
  }
  expect(value('mobRange')).toBe('0.60NM');
  // The time of the fall stays, and whoever comes on deck reads that the boat had sailed on.
  expect(value('mobElapsed')).toBe('0:43');
  expect(part('mobLimit')?.textContent).toBe('MARK FROM A FIX 41 S LATER');
});

const BEFORE = {
  'an old position': fixedReading({ longitude: 0.2, at: START - 600_000 }),
  none: fixedReading({}, { sample: null, quality: null, state: { kind: 'acquiring' } }),
  'too few satellites': fixedReading(
    { longitude: 0.2, at: START, accuracyM: null },
    { quality: { tier: 'unusable', accuracyM: null } },
  ),
};
it.each([
  ['an old position', 3, 5, null],
  ['an old position', 3, 40, null],
  ['none', 3, 5, null],
  ['too few satellites', 3, 5, null],
  ['none', 20, 40, 'MARK FROM A FIX 20 S LATER'],
] as const)('marks where the boat is when a device with %s knows after %i s to ±%i m', (...row) => {
  // No second hold here: the mark has to correct itself as readings arrive. The first, at
  // longitude 0, gives the place, and the next, at 0.01, must not move it. Each is followed by 1
  // s, so 3 s of waiting ends at 0:05 and 20 s at 0:22.
  const [before, seconds, accuracyM, limit] = row;
  act(() => boat.set(BEFORE[before]));
  press(1000);
  pass(seconds * 1000);
  for (const longitude of [0, 0.01]) {
    act(() => boat.set(fixedReading({ longitude, at: Date.now(), accuracyM })));
    pass(1000);
  }
  expect(value('mobRange')).toBe('0.60NM');
  expect(value('mobElapsed')).toBe(`0:${String(seconds + 2).padStart(2, '0')}`);
  expect(part('mobLimit')?.textContent ?? null).toBe(limit);
});

it('does not look as if it marked anything when it is held long after a wide mark was made', () => {
  act(() => boat.set(fixedReading({ at: START, accuracyM: 900 })));
  press(1000);
  const said = () => document.querySelector('[role="status"]')?.textContent;
  const first = said();
  pass(600_000);
  press(1000);
  expect(said()).toBe(first);
});

it("marks a fall though yesterday's false alarm was never cleared", () => {
  press(1000);
  // Setting the time fires no timers, so the minute after it lets the components tick on the new
  // day. The hold must then start a new mark at the boat instead of improving the old one.
  vi.setSystemTime(START + 24 * 3_600_000);
  pass(60_000);
  act(() => boat.set(fixedReading({ longitude: 0.01, at: Date.now() })));
  press(1000);
  expect([value('mobElapsed'), value('mobRange')]).toEqual(['0:00', '0M']);
});

it('asks first when it is pressed by a key', () => {
  // Browsers report a click made from the keyboard with a detail of 0.
  act(() => part('mob')?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 0 })));
  expect(part('mobCard')).toBeNull();
  const question = document.querySelector('[role="alertdialog"]')?.getAttribute('aria-describedby');
  expect(document.getElementById(question ?? '')?.textContent).toMatch(/^MARK MAN OVERBOARD AT/);
  click(/^MARK$/);
  expect(part('mobCard')).not.toBeNull();
});

it('counts on when the clock is set back', () => {
  press(1000);
  pass(120_000);
  vi.setSystemTime(START - 3_600_000);
  // One tick at a time, so that each is rendered and the jump is noticed between two of them. From
  // 2:00, five ticks give 2:05, or 2:04 when the tick with the jump in it is lost.
  for (let second = 0; second < 5; second += 1) pass(1000);
  expect(value('mobElapsed')).toMatch(/^2:0[45]$/);
});
