import { member } from '../members.ts';

/** How long symbols take to appear, in milliseconds. */
export function setFadeDuration(map: object, ms: number): void {
  if (typeof member(map, '_fadeDuration') === 'number') Reflect.set(map, '_fadeDuration', ms);
}

/** How far a finger may slip before a tap becomes a pan, in pixels; null for the renderer's own. */
export function setTouchPanTolerance(map: object, pixels: number | null): void {
  const touchPan = member(member(map, 'dragPan'), '_touchPan');
  const own = member(map, '_clickTolerance');
  if (typeof touchPan !== 'object' || touchPan === null || typeof own !== 'number') return;
  if (typeof member(touchPan, '_clickTolerance') !== 'number') return;
  Reflect.set(touchPan, '_clickTolerance', pixels ?? own);
}
