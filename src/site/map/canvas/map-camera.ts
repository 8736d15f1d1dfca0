import type { LngLatBoundsLike, LngLatLike, PaddingOptions, Map as RendererMap } from 'maplibre-gl';

/** What lies over the map, in pixels. */
export interface PanelInsets {
  leadingInset?: number;
  trailingInset?: number;
  /** On a phone, of a panel that has made room for the chart. */
  bottomInset?: number;
}

/** Moves the chart so that what is asked for lies clear of an open side panel. */
export interface MapCamera {
  flyTo(center: LngLatLike, zoom: number, insets?: PanelInsets): void;
  fitBounds(bounds: LngLatBoundsLike, maxZoom: number, insets?: PanelInsets): void;
}

const MARGIN_PX = 64;
/** The least that a panel leaves open of the map. */
const LEAST_OPEN_PX = 40;

export function mapCamera(map: RendererMap): MapCamera {
  return {
    flyTo(center, zoom, insets) {
      const offset = cameraOffsetForInsets(insets);
      map.flyTo({ center, zoom, essential: true, ...(offset && { offset }) });
    },
    fitBounds(bounds, maxZoom, insets) {
      const padding = fitPaddingForInsets(insets, map.getContainer().clientWidth);
      map.fitBounds(bounds, { maxZoom, padding, essential: true });
    },
  };
}

export function cameraOffsetForInsets(insets?: PanelInsets): [number, number] | null {
  const beside = usable(insets?.trailingInset) - usable(insets?.leadingInset);
  const below = usable(insets?.bottomInset);
  return beside || below ? [0 - beside / 2, 0 - below / 2] : null;
}

export function fitPaddingForInsets(
  insets: PanelInsets | undefined,
  width: number,
): PaddingOptions {
  const room = usable(width);
  const [before, after] = [usable(insets?.leadingInset), usable(insets?.trailingInset)];
  const covered = room ? Math.min(before + after, Math.max(0, room - LEAST_OPEN_PX)) : 0;
  const side = covered
    ? Math.min(MARGIN_PX, Math.max(0, Math.floor((room - covered - LEAST_OPEN_PX) / 2)))
    : MARGIN_PX;
  const bottom = MARGIN_PX + usable(insets?.bottomInset);
  const [left, right] = before > after ? [side + covered, side] : [side, side + covered];
  return { top: MARGIN_PX, bottom, left, right };
}

const usable = (length: number | undefined): number =>
  length !== undefined && Number.isFinite(length) && length > 0 ? length : 0;
