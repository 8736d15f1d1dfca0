import type { LngLatBoundsLike, Map as RendererMap } from 'maplibre-gl';
import { createContext, useContext } from 'react';
import type { LatLon } from '../../lib/geodesy.ts';
import type { ValueStore } from '../../lib/value-store.ts';
import type { ChartView } from '../addresses/chart-address.ts';
import type { ChartCanvasState } from '../map/canvas/ChartCanvas.tsx';
import { neededContext } from '../ui/needed-context.ts';
import type { ChartContext } from './chart-context.ts';
import type { OpenPanel } from './panels/use-open-panel.ts';

/** Moves the chart to what the user has picked: clear of an open panel, and no longer with the boat. */
export interface PickCamera {
  flyTo(point: LatLon, zoom: number): void;
  fitBounds(bounds: LngLatBoundsLike, maxZoom: number): void;
  /** The middle of what an open panel leaves in sight; null until there is a chart. */
  middle(): LatLon | null;
}

/** What every part of the chart screen may rely on. It doesn't change as the chart moves. */
export interface ChartScreen {
  userId: string;
  region: string;
  /** Null until the chart can be drawn on. */
  map: RendererMap | null;
  /** The chart is complete for the first time, and has left the browser time to spare. */
  isIdle: boolean;
  camera: PickCamera;
  /** Whether the user wants the chart to stay with the boat. */
  following: ValueStore<boolean>;
  panels: OpenPanel;
  /** Opens the form that writes to the maker, with what it is about. */
  report(context: ChartContext | null): void;
  goToPage(path: string): void;
  /** The address of a view for others; what it points to is marked on this chart as well. */
  shareLink(view: ChartView): string;
}

/** What the chart shows now. Whoever asks for it is drawn anew after every move. */
export interface ChartPicture {
  canvas: ChartCanvasState | null;
  center: LatLon | null;
}

const PictureContext = createContext<ChartPicture>({ canvas: null, center: null });

export const ChartPictureProvider = PictureContext.Provider;

export const useChartPicture = (): ChartPicture => useContext(PictureContext);

export const [ChartScreenProvider, useChartScreen] = neededContext<ChartScreen>(
  'Only parts of the chart screen can ask for it',
);
