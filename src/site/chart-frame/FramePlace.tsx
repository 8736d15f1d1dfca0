import { type ReactNode, useCallback, useSyncExternalStore } from 'react';
import { createPortal } from 'react-dom';
import { createValueStore } from '../../lib/value-store.ts';

/** Over the chart but below its frame, the rail on the leading side, and above the small print. */
export type FramePlaceName = 'map' | 'rail' | 'recording';

const places = createValueStore<Partial<Record<FramePlaceName, HTMLElement | null>>>({});

/** An empty place of the frame. What fills it may come later, and moves nothing else. */
export function FramePlace({ name }: { name: FramePlaceName }) {
  const register = useCallback(
    (element: HTMLElement | null) => places.set({ ...places.get(), [name]: element }),
    [name],
  );
  return <div ref={register} className="mirl-place" data-place={name} />;
}

/** Draws its children at that place of the frame, wherever they belong among the components. */
export function AtFramePlace({ name, children }: { name: FramePlaceName; children: ReactNode }) {
  const element = useSyncExternalStore(places.subscribe, () => places.get()[name]);
  return element ? createPortal(children, element) : null;
}
