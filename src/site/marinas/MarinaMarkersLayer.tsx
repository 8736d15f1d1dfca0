import type { Map as RendererMap } from 'maplibre-gl';
import { useCallback, useEffect, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { haversineMetres, positionOf } from '../../lib/geodesy.ts';
import { Marker } from '../../lib/map/renderer.ts';
import { type ScreenPoint, type ScreenView, screenView } from '../../lib/map/screen-view.ts';
import type { ChartedPoi } from '../backend/transports/poi-answer.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useMapMoves } from '../map/overlays/use-map-moves.ts';
import { useViewMode } from '../own-ship/view-mode.ts';
import { Icon } from '../ui/icons/Icon.tsx';
import { clearanceTest } from './covered-clearance.ts';
import styles from './MarinaMarkersLayer.module.css';
import { MARINA_WORDS } from './marina-words.ts';
import { useMarinas } from './marinas-context.tsx';

/** From deck, names farther off would stand in each other's way. */
const SEEN_FROM_DECK_M = 2_000;

/** Where the chart writes the names of harbour facilities itself; not at every zoom, nor in every detail. */
const CHARTED_NAMES = 's52-HRBFAC-label';

/** The charted marinas, each to be pressed for what is charted there. */
export function MarinaMarkersLayer({ onPress }: { onPress(at: ScreenPoint): void }) {
  const { map } = useChartScreen();
  const { pois } = useMarinas();
  const { isHorizon } = useViewMode();
  const [elements] = useState(() => new Map<string, HTMLElement>());
  const hideUnseen = useCallback(
    (chart: RendererMap) => {
      const view = screenView(chart);
      const { lat: latitude, lng: longitude } = chart.getCenter();
      const isNamedByChart = chart.getLayer(CHARTED_NAMES)?.isHidden(chart.getZoom()) === false;
      const reach = isHorizon ? SEEN_FROM_DECK_M : Number.POSITIVE_INFINITY;
      for (const { id, lat, lon } of pois) {
        const place = positionOf({ lat, lon });
        const isNear = haversineMetres({ latitude, longitude }, place) <= reach;
        const element = elements.get(id);
        // A marker beyond the edge could take the keyboard's focus and pull the chart aside.
        if (!element) continue;
        element.hidden = !isNear || !isInView(view, view.point(place));
        element.toggleAttribute('data-named', isNamedByChart);
      }
    },
    [pois, isHorizon, elements],
  );
  useMapMoves(map, hideUnseen);
  useEffect(() => {
    if (!map) return;
    // Another detail may have taken the chart's own names away, or brought them back.
    const look = () => hideUnseen(map);
    map.on('idle', look);
    return () => {
      map.off('idle', look);
    };
  }, [map, hideUnseen]);
  useRoomForClearances(map, pois, elements);
  return (
    map &&
    pois.map((poi) => (
      <MarinaMarker key={poi.id} map={map} poi={poi} elements={elements} onPress={onPress} />
    ))
  );
}

/** Takes signs off the chart while they lie over a clearance. */
function useRoomForClearances(
  map: RendererMap | null,
  pois: readonly ChartedPoi[],
  elements: ReadonlyMap<string, HTMLElement>,
): void {
  useEffect(() => {
    if (!map) return;
    const look = () => {
      const coversClearance = clearanceTest(map);
      for (const { id, lat, lon } of pois) {
        const element = elements.get(id);
        if (!element || element.hidden) continue;
        element.toggleAttribute('data-gives-way', coversClearance(map.project([lon, lat])));
      }
    };
    look();
    // The chart has found places for its words by then.
    map.on('idle', look);
    return () => {
      map.off('idle', look);
    };
  }, [map, pois, elements]);
}

const isInView = ({ width, height }: ScreenView, at: ScreenPoint | null): boolean =>
  at !== null && at.x >= 0 && at.x <= width && at.y >= 0 && at.y <= height;

/** The renderer's own markers hide behind land and the globe. */
function MarinaMarker({
  map,
  poi: { id, lat, lon, name },
  elements,
  onPress,
}: {
  map: RendererMap;
  poi: ChartedPoi;
  elements: Map<string, HTMLElement>;
  onPress(at: ScreenPoint): void;
}) {
  const [element] = useState(() => document.createElement('div'));
  useLayoutEffect(() => {
    const marker = new Marker({ element, className: styles.marker, opacityWhenCovered: '0' });
    marker.setLngLat([lon, lat]).addTo(map);
    elements.set(id, element);
    return () => {
      marker.remove();
      elements.delete(id);
    };
  }, [map, element, elements, id, lat, lon]);
  return createPortal(
    <>
      <button
        type="button"
        aria-label={name ?? MARINA_WORDS.unnamed}
        data-testid="chart.marina"
        onClick={() => onPress(map.project([lon, lat]))}
      >
        <Icon name="sailboat" size={14} />
      </button>
      {name && <span aria-hidden="true">{name}</span>}
    </>,
    element,
  );
}
