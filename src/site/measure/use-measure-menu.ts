import { type LatLon, positionOf } from '../../lib/geodesy.ts';
import type { ContextMenuItem } from '../chart-frame/context-menu/menu-highlight.ts';
import { usableFix } from '../position/position-reading.ts';
import { useBoatPosition } from '../position/use-boat-position.ts';
import { useMeasure } from './measure-context.tsx';
import { measureMenuItems } from './measure-menu.ts';

/** The items for measuring in the menu of a point on the chart; null for a point that is no place. */
export function useMeasureMenu(): (target: LatLon | null) => ContextMenuItem[] {
  const measure = useMeasure();
  const position = useBoatPosition();
  return (target) =>
    measureMenuItems({
      ...measure,
      target: target && positionOf(target),
      boat() {
        const reading = position.get();
        const isLocating = reading.state.kind !== 'idle';
        return { fix: usableFix(reading), isLocating, now: Date.now() };
      },
    });
}
