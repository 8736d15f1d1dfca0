import { useEffect } from 'react';
import type { ChartCanvasState } from '../map/canvas/ChartCanvas.tsx';

/** Carries what the canvas says of itself to the screen around it. */
export function ChartStateProbe({
  state,
  onState,
}: {
  state: ChartCanvasState;
  onState(state: ChartCanvasState | null): void;
}): null {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the record is new with each drawing, its values aren't
  useEffect(() => onState(state), [onState, ...Object.values(state)]);
  useEffect(() => () => onState(null), [onState]);
  return null;
}

/** Reports whether it is mounted. */
export function PresenceSignal({ onPresence }: { onPresence(present: boolean): void }): null {
  useEffect(() => {
    onPresence(true);
    return () => onPresence(false);
  }, [onPresence]);
  return null;
}
