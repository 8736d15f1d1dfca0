/*
 * Draws region outlines as an SVG over the map and turns clicks on the map into picks. React
 * renders a group of three empty paths for each drawing; paint then writes the path texts straight
 * into the DOM, without a render. Rendering, painting and picking share one ordered array, so a
 * group's position is its drawing's index, and the outline drawn on top is the one tried first for
 * a click.
 */
import type { MapMouseEvent, Map as RendererMap } from 'maplibre-gl';
import { useCallback, useEffect, useEffectEvent, useMemo, useRef } from 'react';
import { screenView } from '../../../lib/map/screen-view.ts';
import { useMapMoves } from '../../map/overlays/use-map-moves.ts';
import './outline-layer.css';
import { inDrawOrder, type OutlineDrawing, pickOutline } from './outline-drawing.ts';
import { outlinePaths } from './outline-paths.ts';

/** The published outlines of regions over the chart. A click on one that may be picked picks it. */
export function OfflineOutlineLayer({
  map,
  drawings,
  pickMap = null,
  onPick,
}: {
  map: RendererMap | null;
  drawings: readonly OutlineDrawing[];
  /**
   * Null turns picking off while the outlines are still drawn.
   */
  pickMap?: RendererMap | null;
  onPick?(pickId: string): void;
}) {
  const surface = useRef<SVGSVGElement>(null);
  // SVG paints later siblings over earlier ones, so the selected and focused outlines have to come
  // last.
  const ordered = useMemo(() => inDrawOrder(drawings), [drawings]);
  const draw = useCallback(
    (chart: RendererMap) => {
      if (surface.current) paint(surface.current, chart, ordered);
    },
    [ordered],
  );
  useMapMoves(map, draw);
  usePicking(pickMap, ordered, onPick);
  if (!map || ordered.length === 0) return null;
  return (
    <svg
      ref={surface}
      className="mirl-offline-outline-layer"
      aria-hidden="true"
      focusable="false"
      data-testid="chart.offlineOutlines"
    >
      {ordered.map(({ outline, held, focused, selected, pickable }) => (
        <g
          key={outline.region}
          className="mirl-offline-outline"
          data-region={outline.region}
          data-held={held}
          data-focused={focused}
          data-selected={selected}
          data-pickable={pickable}
          data-tier={outline.tier}
        >
          <path className="mirl-offline-outline-extent" />
          <path className="mirl-offline-outline-fill" />
          <path className="mirl-offline-outline-edge" />
        </g>
      ))}
    </svg>
  );
}

/** Runs with every movement of the map, so only the paths' texts are written anew. */
function paint(
  surface: SVGSVGElement,
  map: RendererMap,
  drawings: readonly OutlineDrawing[],
): void {
  const view = screenView(map);
  const zoom = map.getZoom();
  for (const [index, { outline }] of drawings.entries()) {
    // Relies on the order of the groups and of the three paths in the markup above; reorder one
    // and the other must follow.
    const [extent, fill, edge] = surface.children[index]?.children ?? [];
    const paths = outlinePaths(view, zoom, outline);
    // An outline without an extent gets an empty path, which also wipes one drawn earlier in this
    // group.
    extent?.setAttribute('d', outline.extent ? outlinePaths(view, zoom, outline.extent).fill : '');
    fill?.setAttribute('d', paths.fill);
    edge?.setAttribute('d', paths.stroke);
  }
}

function usePicking(
  map: RendererMap | null,
  ordered: readonly OutlineDrawing[],
  onPick?: (pickId: string) => void,
): void {
  // Only whether a handler exists matters to the effect, so a new onPick on each render doesn't
  // subscribe again.
  const picks = onPick !== undefined;
  const onClick = useEffectEvent(({ lngLat, originalEvent }: MapMouseEvent) => {
    // Past the antimeridian the map reports longitudes beyond 180; wrapping turns 190 into -170,
    // the range outlines are tested in.
    const { lng, lat } = lngLat.wrap();
    const picked = pickOutline(ordered, lng, lat);
    if (!picked) return;
    // The open panel would take it for a click beside it, and close.
    originalEvent.preventDefault();
    onPick?.(picked.pickId);
  });
  useEffect(() => {
    if (!map || !picks) return;
    const pick = (event: MapMouseEvent) => onClick(event);
    map.on('click', pick);
    return () => void map.off('click', pick);
  }, [map, picks]);
}
