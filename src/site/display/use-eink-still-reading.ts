import type { Map as RendererMap } from 'maplibre-gl';
import { useState } from 'react';
import { type DrawnReading, ownShipRedrawNeeded } from './still-reading.ts';

/** The reading that the boat is drawn from: on electronic paper it stays until it is plainly out of date. */
export function useEinkStillReading<Reading extends DrawnReading>(
  reading: Reading,
  map: RendererMap | null,
  isStill: boolean,
): Reading {
  const [drawn, setDrawn] = useState<Reading | null>(null);
  const isKept =
    isStill &&
    map !== null &&
    drawn !== null &&
    !ownShipRedrawNeeded(drawn, reading, (at) => map.project(at));
  const shown = isKept ? drawn : reading;
  const next = isStill ? shown : null;
  if (next !== drawn) setDrawn(next);
  return shown;
}
