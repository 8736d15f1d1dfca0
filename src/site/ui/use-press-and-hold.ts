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
  const cancel = (reason: HoldCancelReason, pointerId = hold.current?.pointerId) => {
    if (!hold.current || hold.current.pointerId !== pointerId) return;
    hold.current.end();
    latest.current.onCancel?.(reason);
  };

  const onPointerDown = (press: PointerPress<Element>) => {
    const { disabled, durationMs } = latest.current;
    if (disabled || press.button !== 0 || hold.current) return;
    const { pointerId, currentTarget: element, clientX: x, clientY: y } = press;
    capture(element, pointerId);
    const startedAt = performance.now();
    const timer = setTimeout(() => {
      hold.current?.end();
      latest.current.onComplete();
    }, durationMs);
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
        if (strayed > tolerance[pointerRegimeOf(move)]) cancel('moved');
      },
      onPointerUp: (up: PointerPress<Element>) => cancel('released', up.pointerId),
      onPointerCancel: (lost: PointerPress<Element>) => cancel('cancelled', lost.pointerId),
      /** A long touch must not open the system's menu over the hold. */
      onContextMenu(event: MousePress) {
        if (hold.current) event.preventDefault();
      },
    },
  };
}

/** The hold of the man-overboard button: long enough to be meant, and forgiving of a wet, shaking hand. */
export const useMobHold = (onComplete: () => void, { disabled = false } = {}) =>
  usePressAndHold({
    durationMs: PRESS_TIMINGS.mobMs,
    tolerance: PRESS_TIMINGS.mobMoveTolerance,
    onComplete,
    disabled,
  });
