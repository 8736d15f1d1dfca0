import {
  type MouseEvent as MousePress,
  type PointerEvent as PointerPress,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import {
  type PointerRegime,
  PRESS_TIMINGS,
  pointerDistance,
  pointerRegimeOf,
} from './pointer-tuning.ts';
import { capture } from './use-pointer-drag.ts';

export type HoldCancelReason = 'blurred' | 'moved' | 'released' | 'cancelled';

export interface PressAndHoldOptions {
  durationMs: number;
  onComplete(): void;
  onCancel?(reason: HoldCancelReason): void;
  disabled?: boolean;
  /** How far the pointer may stray, in CSS pixels. */
  tolerance?: Readonly<Record<PointerRegime, number>>;
}

interface Hold {
  pointerId: number;
  x: number;
  y: number;
  /** When the finger came down, though the page may have been too busy to hear of it at once. */
  startedAt: number;
  end(): void;
}

/** A press that counts only when it lasts, with its progress for the eye. */
export function usePressAndHold(options: PressAndHoldOptions) {
  const latest = useRef(options);
  useLayoutEffect(() => {
    latest.current = options;
  });
  const hold = useRef<Hold | null>(null);
  const [progress, setProgress] = useState<number | null>(null);
  const [toleranceNow, setToleranceNow] = useState<number | null>(null);
  useEffect(() => () => hold.current?.end(), []);

  const { tolerance = PRESS_TIMINGS.moveTolerance } = options;
  const cancel = (reason: HoldCancelReason) => {
    hold.current?.end();
    latest.current.onCancel?.(reason);
  };
  const complete = () => {
    hold.current?.end();
    latest.current.onComplete();
  };
  /** What ends a hold that has lasted long enough comes too late. */
  const endBy = (event: PointerPress<Element>, reason: HoldCancelReason) => {
    if (hold.current?.pointerId !== event.pointerId) return;
    if (timeOf(event) - hold.current.startedAt >= latest.current.durationMs) complete();
    else cancel(reason);
  };

  const onPointerDown = (press: PointerPress<Element>) => {
    const { disabled, durationMs } = latest.current;
    if (disabled || press.button !== 0 || hold.current) return;
    const { pointerId, currentTarget: element, clientX: x, clientY: y } = press;
    capture(element, pointerId);
    const startedAt = timeOf(press);
    const timer = setTimeout(complete, startedAt + durationMs - performance.now());
    let frame = requestAnimationFrame(function show() {
      const part = Math.min(1, (performance.now() - startedAt) / durationMs);
      setProgress(part);
      if (part < 1) frame = requestAnimationFrame(show);
    });
    const onBlur = () => cancel('blurred');
    window.addEventListener('blur', onBlur);
    hold.current = {
      pointerId,
      x,
      y,
      startedAt,
      end() {
        hold.current = null;
        clearTimeout(timer);
        cancelAnimationFrame(frame);
        window.removeEventListener('blur', onBlur);
        if (element.hasPointerCapture(pointerId)) element.releasePointerCapture(pointerId);
        setProgress(null);
        setToleranceNow(null);
      },
    };
    setProgress(0);
    setToleranceNow(tolerance[pointerRegimeOf(press)]);
  };

  return {
    holding: progress !== null,
    progress: progress ?? 0,
    toleranceNow,
    handlers: {
      onPointerDown,
      onPointerMove(move: PointerPress<Element>) {
        const held = hold.current;
        if (held?.pointerId !== move.pointerId) return;
        const strayed = pointerDistance(held, { x: move.clientX, y: move.clientY });
        if (strayed > tolerance[pointerRegimeOf(move)]) endBy(move, 'moved');
      },
      onPointerUp: (up: PointerPress<Element>) => endBy(up, 'released'),
      onPointerCancel: (lost: PointerPress<Element>) => endBy(lost, 'cancelled'),
      /** A long touch must not open the system's menu over the hold. */
      onContextMenu(event: MousePress) {
        if (hold.current) event.preventDefault();
      },
    },
  };
}

/** On the clock of `performance.now()`. */
const timeOf = ({ timeStamp }: PointerPress<Element>): number => {
  const now = performance.now();
  return timeStamp > 0 && timeStamp < now ? timeStamp : now;
};

/** The hold of the man-overboard button: long enough to be meant, and forgiving of a wet, shaking hand. */
export const useMobHold = (onComplete: () => void, { disabled = false } = {}) =>
  usePressAndHold({
    durationMs: PRESS_TIMINGS.mobMs,
    tolerance: PRESS_TIMINGS.mobMoveTolerance,
    onComplete,
    disabled,
  });
