// @vitest-environment happy-dom
import { act, type ReactNode, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { RetainScopeProvider, useEscapeHandler, useRetainScope } from './escape-stack.tsx';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let root: Root;
let closed: string[];

// Each test starts with an empty log and a root of its own.
beforeEach(() => {
  closed = [];
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
// The stack of handlers belongs to the module and outlives a test; unmounting takes the entries
// out, so that none left over can take the next test's key.
afterEach(() => act(() => root.unmount()));

/** Closes itself on Escape. */
function Overlay({ name, starts = true }: { name: string; starts?: boolean }) {
  // A closed overlay stays mounted, so its entry keeps its place in the stack and is merely
  // inactive.
  const [isOpen, setOpen] = useState(starts);
  useEscapeHandler(isOpen, () => {
    closed.push(name);
    setOpen(false);
  });
  return (
    <button type="button" id={name} onClick={() => setOpen(true)}>
      {name}
    </button>
  );
}

/**
 * Gives up the key while something inside holds it. It only logs and never closes, so it is ready
 * again as soon as it is released.
 */
function Panel({ children }: { children: ReactNode }) {
  const { scope, descendantActive } = useRetainScope();
  useEscapeHandler(!descendantActive, () => closed.push('panel'));
  return <RetainScopeProvider scope={scope}>{children}</RetainScopeProvider>;
}

/** Whether somebody has taken the key. */
function pressEscape(): boolean {
  // Without cancelable, preventDefault would have no effect and defaultPrevented would stay false
  // even when a handler ran.
  const press = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
  act(() => void document.body.dispatchEvent(press));
  return press.defaultPrevented;
}

it('closes one overlay a press, the one mounted last first, and then leaves the key alone', () => {
  act(() =>
    root.render(
      <>
        <Overlay name="early" starts={false} />
        <Overlay name="late" />
      </>,
    ),
  );
  // Opening "early" after "late" does not move it up: the order is that of mounting, so "late"
  // still goes first.
  act(() => document.getElementById('early')?.click());
  expect([pressEscape(), pressEscape(), pressEscape()]).toEqual([true, true, false]);
  expect(closed).toEqual(['late', 'early']);
});

// Effects run in children before parents, so the panels enter the stack after the popover and
// would win by order alone. The popover's retain reaches both scopes and silences them. Once it
// closes, the inner panel is active and retains the outer one, which is why the second press logs
// a single 'panel'.
it('leaves a panel open while a popover in it takes the key, however deep', () => {
  act(() =>
    root.render(
      <Panel>
        <Panel>
          <Overlay name="popover" />
        </Panel>
      </Panel>,
    ),
  );
  pressEscape();
  expect(closed).toEqual(['popover']);
  pressEscape();
  expect(closed).toEqual(['popover', 'panel']);
});

it('ignores a press that a listener of the window has taken', () => {
  act(() => root.render(<Overlay name="card" />));
  const take = (event: Event) => event.preventDefault();
  // The window comes before the document in the capture phase, so this listener has prevented the
  // event by the time the stack sees it.
  window.addEventListener('keydown', take, true);
  pressEscape();
  window.removeEventListener('keydown', take, true);
  expect(closed).toEqual([]);
});
