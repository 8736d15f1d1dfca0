import { useEffect } from 'react';
import { readAwakeBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { useAisSight } from './ais-context.tsx';
import type { AisSight } from './ais-lookout.ts';

/** Whether somebody relies on the collision alarms now. */
export const useNeededWatch = (): boolean => useAisSight(isWatchNeeded, false);

const TELL_EVERY_MS = 60_000;

/** The application keeps its computer awake for as long as it hears of this. */
export function useAwakeForWatch(isNeeded: boolean): void {
  useEffect(() => {
    const bridge = isNeeded ? readAwakeBridge() : null;
    if (!bridge) return;
    void bridge.watch();
    const timer = setInterval(() => void bridge.watch(), TELL_EVERY_MS);
    return () => clearInterval(timer);
  }, [isNeeded]);
}

/** Under way, or while a vessel comes near, whether or not that was acknowledged. */
export function isWatchNeeded({ watch, alerts, isUnderWay }: AisSight): boolean {
  if (!watch || watch.state === 'layerHidden') return false;
  return isUnderWay || alerts.alerts.some((it) => it.kind === 'approach' && it.clearSince === null);
}
