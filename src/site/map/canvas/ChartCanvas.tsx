/*
 * Draws the chart for a region and reports its state to the owner. A token comes first: while it
 * is awaited the chart is prepared, if it is refused an error card takes the place of the map, and
 * once it is granted useChartMap builds the map in the container element. Mode, band and colour
 * table are held here and flow through the settings into the map, while the map's own state flows
 * back into the controls, the footer and the owner's callbacks.
 */
import 'maplibre-gl/dist/maplibre-gl.css';
import type { Map as RendererMap } from 'maplibre-gl';
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { TileProgress } from '../../../lib/map/tile-progress.ts';
import { createValueStore } from '../../../lib/value-store.ts';
import {
  type ColourTableName,
  S52_COLOUR_TABLES,
} from '../../../portrayal/catalogue/colour-tables.ts';
import { bandsForZoom, type ChartBand } from '../../../portrayal/style/chart-bands.ts';
import type { TileAccessError, TileTokenProvider } from '../../tiles/mirl-tile-token.ts';
import { classes } from '../../ui/classes.ts';
import { loadedQuietly } from '../../ui/loaded-later.tsx';
import styles from './ChartCanvas.module.css';
import { RefreshGlyph } from './canvas-glyphs.tsx';
import type { CanvasView, ChartCanvasState } from './canvas-state.ts';
import { prepareChart } from './chart-layers.ts';
import { type ChartMapState, DEFAULT_VIEW } from './chart-map.ts';
import type { ChartSettings, MapMode } from './chart-settings.ts';
import { type MapCamera, mapCamera } from './map-camera.ts';
import { LoadingTiles, MintErrorCard, NoGraphics } from './own-controls/CanvasNotices.tsx';
import { offerTraceRun } from './staging-trace.ts';
import { useChartMap } from './use-chart-map.ts';
import { type ChosenSettings, useChartSettings } from './use-chart-settings.ts';
import { useTileAccess } from './use-tile-access.ts';

export type { CanvasView, ChartCanvasState } from './canvas-state.ts';

const CanvasControls = loadedQuietly(() =>
  import('./own-controls/CanvasControls.tsx').then((module) => module.CanvasControls),
);

export interface ChartCanvasProps extends ChosenSettings {
  tokenProvider: TileTokenProvider;
  /** The tile set of the charts. */
  region: string;
  /** The first view; its centre and zoom count only together. */
  initialView?: {
    mode?: MapMode;
    band?: ChartBand;
    center?: [longitude: number, latitude: number];
    zoom?: number;
  };
  palette?: ColourTableName;
  header?: ReactNode;
  /** "bare" leaves all controls to the owner. */
  chrome?: 'platform' | 'bare';
  footer?(state: ChartCanvasState): ReactNode;
  renderMintError?(error: TileAccessError, retry: () => void): ReactNode;
  /**
   * Called once when the map is ready, then after each movement and each change of mode, band or
   * colour table.
   */
  onViewChange?(view: CanvasView): void;
  onPaletteChange?(palette: ColourTableName): void;
  /**
   * Gets null when the map goes; the owner must let go of it then.
   */
  onMapReady?(map: RendererMap | null): void;
  onCamera?(camera: MapCamera | null): void;
  /** When this number changes, the map is built anew, with fresh access and the same view. */
  rebuildEpoch?: number;
}

/**
 * The page has three themes for six colour tables, so the e-ink tables borrow the nearest one. The
 * Record type makes the compiler ask for a theme when a table is added.
 */
const PAGE_THEMES: Readonly<Record<ColourTableName, string>> = {
  DAY: 'chart-day',
  DUSK: 'chart-dusk',
  NIGHT: 'chart-night',
  EINK_COLOR: 'chart-day',
  EINK_MONO: 'chart-day',
  EINK_NIGHT: 'chart-night',
};

/** The official chart on the screen. */
export function ChartCanvas(props: ChartCanvasProps) {
  const {
    tokenProvider,
    region,
    initialView,
    palette,
    header,
    chrome = 'platform',
    footer,
    renderMintError,
    onViewChange,
    onPaletteChange,
    onMapReady,
    onCamera,
    rebuildEpoch = 0,
  } = props;
  // Mode and band take the owner's wish at the first render only; a later initialView doesn't
  // change them. The palette below does follow its property.
  const [mode, setMode] = useState<MapMode>(initialView?.mode ?? 'continuous');
  const [band, setBand] = useState<ChartBand>(initialView?.band ?? 'Coastal');
  const [colorTable, setColorTable] = useFollowingState(palette ?? 'DAY');
  // Made once and kept for the life of the component. Progress goes into this store and not into
  // state here, so setting it doesn't by itself render the whole canvas.
  const [tiles] = useState(() => createValueStore<TileProgress | null>(null));
  const { access, retry } = useTileAccess(tokenProvider, region, rebuildEpoch);
  const settings = useChartSettings(props, { mapMode: mode, band, colourTable: colorTable });
  usePreparation(access.kind === 'minting', settings, region);
  const container = useRef<HTMLDivElement>(null);
  const { chart, state, canDraw } = useChartMap({
    container,
    access,
    provider: tokenProvider,
    region,
    settings,
    initialView: firstView(initialView),
    hasControls: chrome === 'platform',
    onTileProgress: tiles.set,
  });
  const isReady = state?.ready ?? false;
  // Null until access is granted and the chart is ready, and null again when either ends. The
  // effects below depend on it, so their clean-up runs at that moment.
  const map = access.kind === 'minted' && isReady && chart ? chart.map : null;

  // Before the effect that removes the map: its owner still has things to take off it.
  useLayoutEffect(() => {
    if (!map || !onMapReady) return;
    onMapReady(map);
    return () => onMapReady(null);
  }, [map, onMapReady]);
  useLayoutEffect(() => {
    if (!onCamera) return;
    // Without a map this passes null on, so the owner hears of the absence from the start.
    onCamera(map && mapCamera(map));
    return () => onCamera(null);
  }, [map, onCamera]);
  useEffect(() => {
    if (!map) return;
    return offerTraceRun(map, (nextMode, nextBand) => {
      setMode(nextMode);
      if (nextBand) setBand(nextBand);
    });
  }, [map]);
  // Runs on mount too, so the owner learns the first colour table without a change. A new callback
  // also gets the current one.
  useEffect(() => onPaletteChange?.(colorTable), [colorTable, onPaletteChange]);
  useEffect(() => {
    if (!map || !onViewChange) return;
    const report = () => {
      const { lng, lat } = map.getCenter();
      onViewChange({ center: { lng, lat }, zoom: map.getZoom(), mode, band, colorTable });
    };
    // The map may not move for a long time, so the present view is reported without waiting for a
    // moveend.
    report();
    map.on('moveend', report);
    return () => void map.off('moveend', report);
  }, [map, onViewChange, mode, band, colorTable]);

  // Controls of one's own are as dark as the chart; an owner's follow the page.
  const look = classes(
    styles.canvas,
    chrome === 'platform' && `theme-standard ${PAGE_THEMES[colorTable]}`,
  );
  // This return has to stay below all the hooks, which React needs in the same order at every
  // render.
  if (access.kind === 'refused') {
    return (
      <div className={look}>
        {header}
        {renderMintError?.(access.error, retry) ?? (
          <MintErrorCard error={access.error} region={region} onRetry={retry} />
        )}
      </div>
    );
  }

  const zoom = state?.zoom ?? initialView?.zoom ?? DEFAULT_VIEW.zoom;
  // Before the map has a state, the settings and the first view stand in for it. The band is the
  // chosen one in 'chart' mode; otherwise it is the first that belongs to the zoom, and the chosen
  // one only if the zoom has none.
  const canvasState: ChartCanvasState = {
    bootStep: bootStep(access.kind === 'minted', state),
    depthUnits: state?.depthUnits ?? settings.depthUnits,
    band: mode === 'chart' ? band : (bandsForZoom(zoom)[0] ?? band),
    zoom,
    mode,
    ready: isReady,
    canDraw,
    symbolFamily: state?.symbolFamily ?? settings.symbolFamily,
    symbolFamilyPending: state?.symbolFamilyPending ?? false,
    symbolFamilyError: state?.symbolFamilyError ?? null,
    tiles,
    symbolRetheme: state?.symbolRetheme ?? null,
    symbolRethemeError: state?.symbolRethemeError ?? null,
  };
  return (
    <div className={look}>
      {header}
      <div className={styles.mapArea}>
        {/* The ground of the first picture, so that it comes without a flash. */}
        <div
          ref={container}
          className={styles.map}
          style={{ background: S52_COLOUR_TABLES[colorTable].NODTA }}
          data-testid="chart.mapContainer"
        />
        {chrome === 'platform' && (
          <CanvasControls
            map={map}
            region={region}
            state={canvasState}
            colorTable={colorTable}
            isLocked={state?.lockedBounds != null}
            underlays={settings}
            onMode={setMode}
            onBand={setBand}
            onColorTable={setColorTable}
          />
        )}
        {state?.movedOut && (
          <button type="button" className={styles.refresh} onClick={() => chart?.lockToView()}>
            <RefreshGlyph />
            Refresh chart in this area
          </button>
        )}
        {footer && <div className={styles.footer}>{footer(canvasState)}</div>}
        {!canDraw && <NoGraphics />}
        {chrome === 'platform' && !isReady && canDraw && <LoadingTiles />}
      </div>
    </div>
  );
}

export default ChartCanvas;

/** Prepares what the chart needs while the page waits for a token. */
function usePreparation(isWaiting: boolean, settings: ChartSettings, region: string): void {
  useEffect(() => {
    if (!isWaiting) return;
    // Put off to a task of its own, so that it doesn't hold up the effects of this render. If the
    // wait ends or the settings change before it starts, it is cancelled.
    const timer = setTimeout(() => prepareChart(settings, region));
    return () => clearTimeout(timer);
  }, [isWaiting, settings, region]);
}

/** State of one's own that takes up each new value of a property. */
function useFollowingState<Value>(given: Value) {
  // The choice is kept with the property it was made under. Given DAY, a user's NIGHT is held as {
  // DAY, NIGHT }; when the property turns to DUSK the pair no longer fits and DUSK counts in that
  // same render, with no effect needed.
  const [held, setHeld] = useState({ given, value: given });
  const value = held.given === given ? held.value : given;
  return [value, (next: Value) => setHeld({ given, value: next })] as const;
}

function firstView(view: ChartCanvasProps['initialView']) {
  const { center, zoom } = view ?? {};
  // Zoom is compared with undefined because 0 is a valid zoom. A centre or a zoom alone gives
  // null.
  return center && zoom !== undefined ? { center, zoom } : null;
}

function bootStep(isMinted: boolean, state: ChartMapState | null): ChartCanvasState['bootStep'] {
  // Access is asked first, so a state left from an earlier map can't show as progress while a new
  // token is awaited.
  if (!isMinted) return 'minting';
  if (!state?.ready) return 'building';
  return state.layered ? 'layered' : 'styled';
}
