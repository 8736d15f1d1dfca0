import { useEffect, useRef, useState } from 'react';
import { ignoreWakingPresses } from './waking-press.ts';

const REVEAL_MS = 10_000;
const INPUTS = ['pointermove', 'pointerdown', 'wheel', 'keydown', 'touchstart', 'focusin'];

/** Something that is null while it is not there. */
export interface Watched {
  get(): unknown;
  subscribe(listener: () => void): () => void;
}

/**
 * Whether the controls that fade at night are in sight: for a while after the last input, and for as
 * long as there is a holder.
 */
export function useRevealed(isNight: boolean, holder: Watched): boolean {
  const [isRevealed, setRevealed] = useState(false);
  const reveal = useRef<Reveal | null>(null);
  useEffect(() => {
    if (!isNight) return;
    const running = new Reveal(setRevealed);
    reveal.current = running;
    // Before the touch counts: it asks what was to be seen until then.
    const endIgnoring = ignoreWakingPresses(() => running.isShown);
    const touch = () => running.touch();
    for (const input of INPUTS) {
      window.addEventListener(input, touch, { capture: true, passive: true });
    }
    return () => {
      for (const input of INPUTS) window.removeEventListener(input, touch, true);
      endIgnoring();
      running.end();
      reveal.current = null;
    };
  }, [isNight]);
  useEffect(() => {
    if (!isNight) return;
    const hold = () => reveal.current?.hold(holder.get() !== null);
    hold();
    return holder.subscribe(hold);
  }, [isNight, holder]);
  return isNight && isRevealed;
}

class Reveal {
  readonly #show: (isRevealed: boolean) => void;
  #lastInput = 0;
  #isHeld = false;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(show: (isRevealed: boolean) => void) {
    this.#show = show;
  }

  get isShown(): boolean {
    return this.#timer !== undefined;
  }

  /** Comes with every move of a pointer: a timer that runs is left to run. */
  touch(): void {
    this.#lastInput = Date.now();
    if (this.#timer !== undefined) return;
    this.#show(true);
    this.#wait(REVEAL_MS);
  }

  hold(isHeld: boolean): void {
    const hasChanged = isHeld !== this.#isHeld;
    this.#isHeld = isHeld;
    if (hasChanged) this.touch();
  }

  end(): void {
    clearTimeout(this.#timer);
    this.#show(false);
  }

  #wait(ms: number): void {
    this.#timer = setTimeout(() => {
      const rest = this.#lastInput + REVEAL_MS - Date.now();
      if (this.#isHeld) return this.#wait(REVEAL_MS);
      if (rest > 0) return this.#wait(rest);
      this.#timer = undefined;
      this.#show(false);
    }, ms);
  }
}
