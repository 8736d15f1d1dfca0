// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { FixSample } from '../../instruments/position-fix/fix-sample.ts';
import { fixedReading, trialPosition } from '../position/position-reading.fixture.ts';
import { BoatPositionProvider } from '../position/use-boat-position.ts';
import { NavigateDock } from './NavigateDock.tsx';
import { crossTrackSpoken, crossTrackText, formatTimeToGo } from './navigate-words.ts';
import { Navigator } from './navigator.ts';
import { trialPlaces } from './saved-places.fixture.ts';
import { NavigatorProvider } from './use-navigator.ts';

// React looks for this global before it lets act() flush updates without a warning.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * Date.UTC counts months from 0, so the 5 means June.
 */
const START = Date.UTC(2027, 5, 1, 12);
/**
 * One degree of latitude is about 60 nautical miles, hence the 60 nm and 000°T expected below for
 * a boat on the equator due south of it.
 */
const BUOY = { id: 'buoy', name: 'Fairway Buoy', lat: 1, lon: 0 };

let root: Root;
let boat: ReturnType<typeof trialPosition>;
let navigator: Navigator;
let places: ReturnType<typeof trialPlaces>;

// The clock is faked before anything reads it, so the first fix is zero seconds old. The navigator
// and the provider share one position store, which is why a single boat.set reaches both.
beforeEach(() => {
  vi.useFakeTimers({ now: START });
  boat = trialPosition(fixedReading({ courseDegreesTrue: 0, at: START }));
  places = trialPlaces();
  navigator = new Navigator({ position: boat.position, places, isHidden: () => false });
  navigator.start();
  root = createRoot(document.body.appendChild(document.createElement('div')));
  act(() =>
    root.render(
      <BoatPositionProvider value={boat.position}>
        <NavigatorProvider value={navigator}>
          <NavigateDock />
        </NavigatorProvider>
      </BoatPositionProvider>,
    ),
  );
});
// Unmounts while the page still has its elements, so that effects clean up before the body is
// emptied and the real clock returns.
afterEach(() => {
  act(() => root.unmount());
  document.body.replaceChildren();
  vi.useRealTimers();
});

const text = () => document.body.textContent;
/**
 * Undefined when the readout isn't on the page, which differs from the dash of a readout without a
 * value.
 */
const value = (name: string) =>
  document.querySelector(`[data-testid="chart.${name}"] .mirl-readout-value`)?.textContent;
/**
 * Compares the whole text or label, since 'STOP' must not hit 'STOP NAVIGATING'. A button that
 * isn't found is passed over silently, so the expectation after a press has to notice it.
 */
const press = (name: string) =>
  act(() =>
    [...document.querySelectorAll('button')]
      .find((button) => button.textContent === name || button.getAttribute('aria-label') === name)
      ?.click(),
  );
/**
 * Moves the clock on before each fix, so every sample is stamped with the current second. The
 * extra fields go into each of them.
 */
function sail(seconds: number, fix: Partial<FixSample> = {}): void {
  for (let second = 0; second < seconds; second += 1) {
    act(() => vi.advanceTimersByTime(1000));
    act(() => boat.set(fixedReading({ courseDegreesTrue: 0, at: Date.now(), ...fix })));
  }
}

describe('on the way to a mark', () => {
  beforeEach(() => act(() => navigator.goToMark(BUOY)));

  it('measures the speed first, and doubts the time when the boat goes elsewhere', () => {
    expect([value('btw'), value('dtw'), value('ttw')]).toEqual(['000°T', '60 nm', '—']);
    expect(text()).toContain('Measuring speed…');
    sail(20);
    // About 111 km in 617 minutes, which is a speed of roughly 3 m/s.
    expect(value('ttw')).toBe('10h 17m');
    expect(text()).not.toContain('Measuring speed…');
    // The mark bears 000°, so 46° is one degree past the limit of 45°. The estimate stays and only
    // the note changes.
    sail(1, { courseDegreesTrue: 46 });
    expect([value('ttw'), text()]).toEqual([
      '10h 17m',
      expect.stringContaining('Not making toward the waypoint — TTW assumes you are.'),
    ]);
  });

  it('lays the line anew from where she is, on the same leg', () => {
    // At the equator 0.01° of longitude is 0.6 nautical miles. The line runs north, so a boat to
    // the east is on its right.
    sail(1, { longitude: 0.01 });
    expect(value('xte')).toBe('0.60 nm R');
    press('Re-drop the course line from here');
    expect(value('xte')).toBe('0 m');
    // An old position is no place to begin a line.
    act(() => vi.advanceTimersByTime(31_000));
    expect([value('btw'), value('xte')]).toEqual(['—', '—']);
    expect(text()).toContain('BEARING AND RANGE STOPPED · LAST POSITION 31 s AGO');
    expect(text()).not.toContain('RE-DROP');
    // Nor is one after which fixes have stopped arriving.
    const stale = fixedReading({ at: Date.now() - 7000 }, { stale: true });
    // This fix is only 7 s old, but it is flagged stale, and that stops the figures too.
    act(() => boat.set(stale));
    expect([value('btw'), value('dtw')]).toEqual(['—', '—']);
    expect(text()).toContain('BEARING AND RANGE STOPPED · LAST POSITION 7 s AGO');
  });

  it('steps aside on demand, and every new leg opens it', () => {
    press('Collapse the navigate panel');
    // The pattern is tied to the start only, because the chip's label goes on with how to reopen
    // the panel.
    expect(document.querySelector('button')?.getAttribute('aria-label')).toMatch(
      /^Navigating to Fairway Buoy\. Bearing 000°T, distance 60 nm\. Measuring speed…/,
    );
    sail(1);
    act(() => navigator.goToPoint({ latitude: 0.1, longitude: 0 }));
    expect(text()).toContain('STOP NAVIGATING');
  });

  it('stops after a question, which goes with its leg', () => {
    press('STOP NAVIGATING');
    expect(text()).toContain('The mark stays in your waypoints.');
    press('KEEP GOING');
    // Declining puts the keyboard focus back on the button that asked.
    expect(document.activeElement?.textContent).toBe('STOP NAVIGATING');
    press('STOP NAVIGATING');
    sail(1);
    act(() => navigator.goToPoint({ latitude: 0.1, longitude: 0 }));
    // A question left open would otherwise end a leg it was never asked about.
    expect(text()).not.toContain('KEEP GOING');
    press('STOP NAVIGATING');
    expect(text()).toContain('This point was never saved.');
    press('STOP');
    expect([navigator.leg.get(), text()]).toEqual([null, '']);
  });

  it('says what has become of the mark, and leads along a route', () => {
    // Both the place and the name change, and only the move is reported.
    act(() => places.marks.set([{ ...BUOY, lat: 1.1, name: 'Outer Buoy' }]));
    expect(text()).toContain('This mark has been moved since you chose it.');
    const island = { id: 'island', name: 'Island', lat: 2, lon: 0 };
    act(() => places.marks.set([BUOY, island]));
    act(() => places.routes.set([{ id: 'r', name: 'Round', waypointIds: ['buoy', 'island'] }]));
    act(() => navigator.route.start('r'));
    expect(text()).toContain('LEG 1/2');
    // The first leg has no mark before it, so its path begins with "Here".
    expect(text()).toContain('Round Here → Fairway Buoy');
    // There is nothing before the first leg, so the press leaves it at 1/2.
    press('PREVIOUS LEG');
    expect(text()).toContain('LEG 1/2');
    press('Skip to the next leg');
    expect(text()).toContain('LEG 2/2');
    expect(text()).toContain('END ROUTE');
  });
});

// The rows sit at the edges between units, and the last two have no time to show.
it.each([
  [0.4, '1s'],
  [59.5, '1m'],
  [3600, '1h'],
  [3660, '1h 1m'],
  [86_400, '1d'],
  [90_060, '1d 1h'],
  [-1, '—'],
  [Number.POSITIVE_INFINITY, '—'],
])('%d seconds to go are written %s', (seconds, written) => {
  expect(formatTimeToGo(seconds)).toBe(written);
});

// 1.9 and 2 are both written as 2 m, but only the second is far enough off the line to have a
// side.
it.each([
  [1.9, '2 m', 'Cross-track error 2 m, on the intended track'],
  [2, '2 m R', 'Cross-track error 2 m, right of the intended track'],
  [-120, '120 m L', 'Cross-track error 120 m, left of the intended track'],
  [null, '—', 'Cross-track error unknown'],
])('%s metres off the line are written %s', (metres, written, spoken) => {
  expect(crossTrackText(metres, 'metric')).toBe(written);
  expect(crossTrackSpoken(metres, 'metric')).toBe(spoken);
});
