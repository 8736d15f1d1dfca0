import { useCallback } from 'react';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { useMediaQuery } from './use-media-query.ts';

/** Whether nothing may glide or fade: the system asks for it, or the screen is electronic paper. */
export function useReducedMotion(): boolean {
  const [einkMode] = usePreference(PREFERENCES.einkMode);
  const isAskedFor = useMediaQuery('(prefers-reduced-motion: reduce)', true);
  return einkMode !== 'off' || isAskedFor;
}

/** Brings the length of a movement to 0 while motion is reduced. */
export function useMotionDuration(): (ms: number) => number {
  const isReduced = useReducedMotion();
  return useCallback((ms) => (isReduced ? 0 : ms), [isReduced]);
}
