// @vitest-environment happy-dom
import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { writePreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePointerDrag } from './use-pointer-drag.ts';
import { useMobHold, usePressAndHold } from './use-press-and-hold.ts';
import { useMotionDuration } from './use-reduced-motion.ts';
import { useScrubSlider } from './use-scrub-slider.ts';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let root: Root;
/**
 * What the handlers heard, in order; every component below writes to this one list, which starts
 * empty for each test.
 */
let calls: unknown[];

beforeEach(() => {
  vi.useFakeTimers();
  calls = [];
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => {
  // Unmounted while the timers are still fake, so that any cleanup of the hooks meets the timers
  // they were started with.
  act(() => root.unmount());
  vi.useRealTimers();
  document.body.replaceChildren();
});

const show = (content: ReactNode) => act(() => root.render(content));
/**
 * Looked up at each use, as every test renders its own target.
 */
const target = () => document.querySelector('#target') as HTMLElement;

type Step = [type: string, x: number, init?: PointerEventInit];
/**
 * Plays pointer events on the target in the order given. A step's own init is spread last and so
 * overrides the defaults: ['move', 40, { pointerId: 2 }] is a pointermove at x = 40 by a second
 * pointer.
 */
function point(...steps: Step[]): void {
  for (const [type, clientX, init] of steps) {
    // It has to bubble, because React listens at the root's container and not at the element.
    const event = new PointerEvent(`pointer${type}`, {
      bubbles: true,
      clientX,
      pointerId: 1,
      pointerType: 'mouse',
      ...init,
    });
    // One act for each event, so that what an event changes is rendered before the next one comes.
    // `void` drops the boolean that dispatchEvent returns.
    act(() => void target().dispatchEvent(event));
  }
}

describe('a drag', () => {
  const Dragged = () => {
    const { handlers } = usePointerDrag({
      onStart: ({ x }) => calls.push(['start', x]),
      onMove: ({ dx }) => calls.push(['move', dx]),
      onEnd: ({ dx }) => calls.push(['end', dx]),
      onTap: ({ x }) => calls.push(['tap', x]),
    });
    return <div id="target" {...handlers} />;
  };

  // The threshold is 12 px: 11 still ends as a tap. At 12 the start is told with the place where
  // the pointer went down, 0, and the same event counts as the first move. Moves of another
  // pointer are passed over, so the first one still taps. The right button and a cancelled press
  // report nothing, not even an end.
  it.each<{ name: string; steps: Step[]; heard: unknown[] }>([
    {
      name: 'short of the threshold',
      steps: [
        ['down', 0],
        ['move', 11],
        ['up', 11],
      ],
      heard: [['tap', 11]],
    },
    {
      name: 'from the threshold on',
      steps: [
        ['down', 0],
        ['move', 12],
        ['move', 30],
        ['up', 30],
      ],
      heard: [
        ['start', 0],
        ['move', 12],
        ['move', 30],
        ['end', 30],
      ],
    },
    {
      name: 'by another finger',
      steps: [
        ['down', 0],
        ['move', 40, { pointerId: 2 }],
        ['up', 0],
      ],
      heard: [['tap', 0]],
    },
    {
      name: 'with the right button',
      steps: [
        ['down', 0, { button: 2 }],
        ['move', 40],
        ['up', 40],
      ],
      heard: [],
    },
    {
      name: 'taken by the system',
      steps: [
        ['down', 0],
        ['cancel', 0],
        ['move', 40],
      ],
      heard: [],
    },
  ])('$name', ({ steps, heard }) => {
    show(<Dragged />);
    point(...steps);
    expect(calls).toEqual(heard);
  });
});

describe('a hold', () => {
  const Held = () => {
    const { handlers } = usePressAndHold({
      durationMs: 500,
      onComplete: () => calls.push('complete'),
      onCancel: (reason) => calls.push(reason),
    });
    return <div id="target" {...handlers} />;
  };
  // No duration is given here: useMobHold brings its own time and tolerance.
  const MobButton = () => <div id="target" {...useMobHold(() => calls.push('mob')).handlers} />;
  const touch = { pointerType: 'touch' };

  // The same 12 px are within the 16 that a mouse may move and beyond the 10 for a finger, so only
  // the finger's hold is broken off.
  it.each<{ name: string; steps: Step[]; heard: unknown[] }>([
    {
      name: 'kept',
      steps: [
        ['down', 0],
        ['move', 12],
      ],
      heard: ['complete'],
    },
    {
      name: 'of a finger that strays',
      steps: [
        ['down', 0, touch],
        ['move', 12, touch],
      ],
      heard: ['moved'],
    },
    {
      name: 'let go',
      steps: [
        ['down', 0],
        ['up', 0],
      ],
      heard: ['released'],
    },
    { name: 'with the right button', steps: [['down', 0, { button: 2 }]], heard: [] },
  ])('$name', ({ steps, heard }) => {
    show(<Held />);
    point(...steps);
    // For a hold that has already ended, this shows that no completion follows.
    act(() => vi.advanceTimersByTime(500));
    // Letting go after the end must add nothing: neither a completed hold nor a broken one reports
    // a second time.
    point(['up', 0]);
    expect(calls).toEqual(heard);
  });

  it('counts from when the finger came down, though the page was busy', () => {
    show(<Held />);
    // The timer of a page that is stuck doesn't run, and its events come together at the end.
    const now = vi.spyOn(performance, 'now').mockReturnValue(1700);
    // Object.entries keeps the order of the keys, so down comes before up. By their own time
    // stamps they are 1500 - 1000 = 500 ms apart, just the duration asked for, and the fake timers
    // are never moved on.
    for (const [type, timeStamp] of Object.entries({ pointerdown: 1000, pointerup: 1500 })) {
      const event = new PointerEvent(type, { bubbles: true, pointerId: 1 });
      // An event's timeStamp can't be set by its constructor or by assignment; an own property
      // hides the inherited getter.
      Object.defineProperty(event, 'timeStamp', { value: timeStamp });
      act(() => void target().dispatchEvent(event));
    }
    now.mockRestore();
    expect(calls).toEqual(['complete']);
  });

  it('ends when the window loses the focus', () => {
    show(<Held />);
    point(['down', 0]);
    act(() => void window.dispatchEvent(new Event('blur')));
    // The full time passes after the blur, and still only the blur is heard.
    act(() => vi.advanceTimersByTime(500));
    expect(calls).toEqual(['blurred']);
  });

  it('forgives a shaking hand on the man-overboard button', () => {
    show(<MobButton />);
    // 39 px is just under the 40 that mobMoveTolerance grants a finger, and far over the 10 of an
    // ordinary hold.
    point(['down', 0, touch], ['move', 39, touch]);
    act(() => vi.advanceTimersByTime(1000));
    expect(calls).toEqual(['mob']);
  });
});

it('scrubs by keys from the middle, within the ends', () => {
  const Strip = ({ count }: { count: number }) => {
    const { trackProps } = useScrubSlider({
      count,
      describe: (index) => `${index} h`,
      onScrub: (index) => calls.push(index),
    });
    return <div id="target" {...trackProps} />;
  };
  const press = (key: string) =>
    act(() => void target().dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })));
  show(<Strip count={24} />);
  for (const key of ['ArrowRight', 'PageUp', 'End', 'ArrowUp', 'Home', 'Escape']) press(key);
  // Six keys, five calls: ArrowUp at the last index, 23, changes nothing and isn't reported.
  // PageUp goes two further, from 12 to 14, and Escape hands over null instead of an index.
  expect(calls).toEqual([12, 14, 23, 0, null]);
  // A finger reads by a tap, and scrolls while it moves.
  target().getBoundingClientRect = () => new DOMRect(100, 0, 230, 40);
  // x = 150 is 50 px into a track that starts at 100 and is 230 wide, a little over a fifth of the
  // way, which comes to index 5 of 0 to 23.
  const at = { clientX: 150, bubbles: true };
  act(() => {
    target().dispatchEvent(new PointerEvent('pointermove', { ...at, pointerType: 'touch' }));
    target().dispatchEvent(new MouseEvent('click', at));
  });
  // The first five entries are those of the keys. A single one after them means that the click was
  // read and the finger's move wasn't.
  expect(calls.slice(5)).toEqual([5]);
});

it('moves nothing on electronic paper', () => {
  const Duration = () => <div id="target">{useMotionDuration()(300)}</div>;
  show(<Duration />);
  expect(target().textContent).toBe('300');
  // In act, because the mounted component has to render again when the preference changes.
  act(() => writePreference(PREFERENCES.einkMode, 'mono'));
  expect(target().textContent).toBe('0');
  // The preference is not part of the component and would outlast it.
  act(() => writePreference(PREFERENCES.einkMode, 'off'));
});
