import type { ContextMenuItem } from '../chart-frame/context-menu/menu-highlight.ts';
import { usableFix } from '../position/position-reading.ts';
import { useBoatPosition } from '../position/use-boat-position.ts';
import { useMeasure } from './measure-context.tsx';
import { measureMenuItems } from './measure-menu.ts';

/** The items for measuring in the menu of a point on the chart; null for a point that is no place. */
export function useMeasureMenu(): (
  target: { lat: number; lon: number } | null,
) => ContextMenuItem[] {
  const measure = useMeasure();
  const position = useBoatPosition();
  return (target) =>
    measureMenuItems({
      ...measure,
      target: target && { latitude: target.lat, longitude: target.lon },
      boat() {
        const reading = position.get();
        const isLocating = reading.state.kind !== 'idle';
        return { fix: usableFix(reading), isLocating, now: Date.now() };
      },
    });
}
