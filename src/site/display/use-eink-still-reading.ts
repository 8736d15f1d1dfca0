import type { Map as RendererMap } from 'maplibre-gl';
import { useLayoutEffect, useRef } from 'react';
import { type DrawnReading, ownShipRedrawNeeded } from './still-reading.ts';

/** The reading that the boat is drawn from: on electronic paper it stays until it is plainly out of date. */
export function useEinkStillReading<Reading extends DrawnReading>(
  reading: Reading,
  map: RendererMap | null,
  isStill: boolean,
): Reading {
  const drawn = useRef(reading);
  const isKept =
    isStill &&
    map !== null &&
    !ownShipRedrawNeeded(drawn.current, reading, (at) => map.project(at));
  const shown = isKept ? drawn.current : reading;
  useLayoutEffect(() => {
    drawn.current = shown;
  });
  return shown;
}
