import {
  type PointerEvent as PointerPress,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import type { ScreenPoint } from '../../lib/map/screen-view.ts';
import { DRAG_TUNING, pointerDistance } from './pointer-tuning.ts';

/** The way from where the pointer went down, in CSS pixels. */
export interface DragDelta {
  dx: number;
  dy: number;
}

export interface PointerDragOptions {
  thresholdPx?: number;
  disabled?: boolean;
  /** What lies on the chart stays where it is while two fingers move that. */
  isOnChart?: boolean;
  onStart?(origin: ScreenPoint): void;
  onMove?(delta: DragDelta, point: ScreenPoint): void;
  onEnd?(delta: DragDelta, point: ScreenPoint): void;
  /** The pointer has been taken for something else: nothing was put anywhere. */
  onCancel?(): void;
  /** Let go before the press became a drag. */
  onTap?(point: ScreenPoint): void;
}

const STILL: DragDelta = { dx: 0, dy: 0 };

const pointOf = ({ clientX, clientY }: { clientX: number; clientY: number }): ScreenPoint => ({
  x: clientX,
  y: clientY,
});

/** Drags whatever carries the handlers, once the pointer has gone far enough to mean it. */
export function usePointerDrag(options: PointerDragOptions) {
  const latest = useRef(options);
  useLayoutEffect(() => {
    latest.current = options;
  });
  const [delta, setDelta] = useState<DragDelta | null>(null);
  const stop = useRef(() => {});
  useEffect(() => () => stop.current(), []);

  const onPointerDown = (press: PointerPress<Element>) => {
    if (latest.current.disabled || press.button !== 0) return;
    stop.current();
    const { pointerId, currentTarget: element } = press;
    const origin = pointOf(press);
    const deltaTo = ({ x, y }: ScreenPoint): DragDelta => ({ dx: x - origin.x, dy: y - origin.y });
    const { thresholdPx = DRAG_TUNING.thresholdPx } = latest.current;
    const listeners = new AbortController();
    let isStarted = false;

    stop.current = () => {
      listeners.abort();
      if (element.hasPointerCapture(pointerId)) element.releasePointerCapture(pointerId);
      setDelta(null);
      stop.current = () => {};
    };
    const listen = (
      type: 'pointermove' | 'pointerup' | 'pointercancel',
      act: (at: ScreenPoint) => void,
    ) =>
      window.addEventListener(
        type,
        (event) => {
          if (event.pointerId === pointerId) act(pointOf(event));
        },
        { signal: listeners.signal, passive: true },
      );

    listen('pointermove', (point) => {
      if (!isStarted) {
        if (pointerDistance(origin, point) < thresholdPx) return;
        isStarted = true;
        capture(element, pointerId);
        latest.current.onStart?.(origin);
      }
      setDelta(deltaTo(point));
      latest.current.onMove?.(deltaTo(point), point);
    });
    listen('pointerup', (point) => {
      stop.current();
      if (isStarted) latest.current.onEnd?.(deltaTo(point), point);
      else latest.current.onTap?.(point);
    });
    const cancel = () => {
      stop.current();
      latest.current.onCancel?.();
    };
    listen('pointercancel', cancel);
    if (!latest.current.isOnChart) return;
    const { signal } = listeners;
    // This very press comes here, too: it may be the second finger.
    window.addEventListener('pointerdown', ({ isPrimary }) => !isPrimary && cancel(), { signal });
  };

  return { dragging: delta !== null, delta: delta ?? STILL, handlers: { onPointerDown } };
}

/** Without the capture a drag goes on, but ends nowhere outside the window. */
export function capture(element: Element, pointerId: number): void {
  try {
    element.setPointerCapture(pointerId);
  } catch {
    // The pointer has been lifted already and can't be captured.
  }
}
