// @vitest-environment happy-dom
import { act, useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, it } from 'vitest';
import { Question } from './Question.tsx';

// React's act() warns unless the environment declares that it is meant for it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * Plays both ways of asking. When isReplaced is true the Delete button unmounts while the question
 * is open, and a new element appears afterwards; only the asker ref leads to that one, since the
 * element focused before is no longer connected.
 */
function Panel({ isReplaced }: { isReplaced: boolean }) {
  const [isAsking, setAsking] = useState(false);
  const asker = useRef<HTMLButtonElement>(null);
  const keep = () => setAsking(false);
  return (
    <>
      {!(isAsking && isReplaced) && (
        <button ref={asker} type="button" onClick={() => setAsking(true)}>
          Delete
        </button>
      )}
      {isAsking && (
        <Question
          title="Delete this passage?"
          keep="Keep"
          act="Yes"
          onKeep={keep}
          onAct={keep}
          asker={isReplaced ? asker : undefined}
        />
      )}
    </>
  );
}

// The next case looks up the first button of the document and must not find the one left by the
// last case.
afterEach(() => {
  document.body.innerHTML = '';
});

const focused = () => document.activeElement?.textContent;

it.each([false, true])(
  'has the focus on the safe answer, and Escape takes it back to who asked (replaced: %s)',
  async (isReplaced) => {
    const root = createRoot(document.body.appendChild(document.createElement('div')));
    await act(async () => root.render(<Panel isReplaced={isReplaced} />));
    const asker = document.querySelector('button')!;
    // A scripted click() does not move the focus, and Question remembers whatever is focused at
    // its first render.
    asker.focus();
    await act(async () => asker.click());
    expect(focused()).toBe('Keep');

    const press = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
    await act(async () => document.activeElement!.dispatchEvent(press));
    expect(document.querySelector('[role="group"]')).toBeNull();
    expect(focused()).toBe('Delete');
  },
);
