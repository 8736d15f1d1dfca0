import type { Map as RendererMap } from 'maplibre-gl';
import { type RefObject, useCallback, useMemo, useState } from 'react';
import type { LatLon } from '../../lib/geodesy.ts';
import { createValueStore } from '../../lib/value-store.ts';
import type { PickCamera } from '../chart-frame/chart-screen.ts';
import { coveredBy } from '../chart-frame/covered-by.ts';
import type { CanvasView } from '../map/canvas/ChartCanvas.tsx';
import { cameraOffsetForInsets, type MapCamera } from '../map/canvas/map-camera.ts';
import { placeUnder } from '../map/overlays/map-point.ts';
import type { ChartUrlBinding } from './address/use-chart-url-binding.ts';

/** How far from the chart's own middle that of the part in sight may be, as a part of the width. */
const MOST_ASIDE = 0.375;

/** Where the chart looks, and the way to make it look elsewhere. */
export function useChartView(surface: RefObject<HTMLElement | null>, binding: ChartUrlBinding) {
  const [following] = useState(() => createValueStore(false));
  const [map, setMap] = useState<RendererMap | null>(null);
  const [handle, setHandle] = useState<MapCamera | null>(null);
  const { onViewChange: writeAddress, viewEpoch, initialView } = binding;
  const [seen, setSeen] = useState<SeenView | null>(null);

  const onViewChange = useCallback(
    (view: CanvasView) => {
      const { lat, lng: lon } = view.center;
      setSeen((before) => {
        const kept = before?.center;
        const center = kept?.lat === lat && kept.lon === lon ? kept : { lat, lon };
        return { viewEpoch, center, zoom: view.zoom };
      });
      writeAddress(view);
    },
    [writeAddress, viewEpoch],
  );
  const camera = useMemo<PickCamera>(
    () => ({
      flyTo({ lat, lon }, toZoom) {
        following.set(false);
        afterLayout(() => handle?.flyTo([lon, lat], toZoom, coveredBy(surface.current)));
      },
      fitBounds(bounds, maxZoom) {
        following.set(false);
        afterLayout(() => handle?.fitBounds(bounds, maxZoom, coveredBy(surface.current)));
      },
      middle() {
        if (!map) return null;
        const { clientWidth, clientHeight } = map.getContainer();
        const under = (right: number, down: number) =>
          placeUnder(map, { x: clientWidth / 2 + right, y: clientHeight / 2 + down });
        const [right, down] = cameraOffsetForInsets(coveredBy(surface.current)) ?? [0, 0];
        // What a panel leaves of a phone lies under the controls, and beside a small globe is no place.
        const isInSight = Math.abs(right) <= MOST_ASIDE * clientWidth;
        const at = (isInSight && under(right, down)) || under(0, 0);
        return at && { lat: at.latitude, lon: at.longitude };
      },
    }),
    [map, handle, surface, following],
  );
  return {
    map,
    center: seen?.center ?? null,
    camera,
    following,
    /** The chart may be made anew while the user looks at it, for one drawn from elsewhere. */
    startAt: seen?.viewEpoch === viewEpoch ? asStart(seen) : initialView,
    canvasProps: { onMapReady: setMap, onCamera: setHandle, onViewChange },
  };
}

interface SeenView {
  viewEpoch: number;
  center: LatLon;
  zoom: number;
}

const asStart = ({ center: { lat, lon }, zoom }: SeenView): ChartUrlBinding['initialView'] => ({
  center: [lon, lat],
  zoom,
});

/** A panel that opens or makes room with the same press has its place by then. */
const afterLayout = (move: () => void) => void requestAnimationFrame(move);
