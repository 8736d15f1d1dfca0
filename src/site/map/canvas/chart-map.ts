import type { LayerSpecification } from 'maplibre-gl';
import { addSource } from '../../../lib/map/added.ts';
import { setFadeDuration } from '../../../lib/map/corrections/still-screen.ts';
import { restoreLayerOrder } from '../../../lib/map/layer-order.ts';
import { NavigationControl, Map as RendererMap } from '../../../lib/map/renderer.ts';
import { putPartsInForce } from '../../../lib/map/renderer-parts.ts';
import { hasStyle } from '../../../lib/map/renderer-questions.ts';
import { FillingPace } from '../../../lib/map/speed/filling-pace.ts';
import { type TileProgress, trackTileProgress } from '../../../lib/map/tile-progress.ts';
import { createValueStore, type ValueStore } from '../../../lib/value-store.ts';
import {
  BASE_TILE_SET,
  LAND_TILE_SET,
  RELIEF_TILE_SET,
} from '../../../portrayal/catalogue/tile-sets.ts';
import { buildBootStyle } from '../../../portrayal/style/build-chart-style.ts';
import { CHART_BANDS } from '../../../portrayal/style/chart-bands.ts';
import type { LockedBounds } from '../../../portrayal/style/locked-bounds.ts';
import { onPageVisible } from '../../device/page-hidden.ts';
import { onPixelDensityChange } from '../../device/pixel-density.ts';
import type { TileTokenProvider } from '../../tiles/mirl-tile-token.ts';
import { RESOLVED_TILE_BASE_URL } from '../../tiles/tile-base-url.ts';
import { LightOverlays } from '../overlays/light-overlays.ts';
import { MapOverlays } from '../overlays/map-overlays.ts';
import {
  type ChartSupply,
  configuredLayers,
  residentSources,
  residentUnion,
} from './chart-layers.ts';
import { isChartLocked, isOutside, showGreyout, viewBounds } from './chart-lock.ts';
import {
  type ChartConfiguration,
  type ChartSettings,
  DEFAULT_CONFIGURATION,
  settingsKey,
  withDefaults,
} from './chart-settings.ts';
import { ChartSymbols, type SymbolState } from './chart-symbols.ts';
import { ChartedGround } from './charted-ground.ts';
import { lowestShownLayers } from './covered-layers.ts';
import { isGround } from './layer-list.ts';
import { guardTiles, whenMapReady } from './map-guards.ts';
import { MissingGround } from './missing-ground.ts';
import { RepaintedGround } from './repainted-ground.ts';
import { ResidentLayers } from './resident-layers.ts';
import { limitSoundings } from './soundings-limit.ts';
import { type BandTracer, markStart, traceBands, viewName } from './staging-trace.ts';
import { applyStillTuning, installEasingGuard } from './still-map.ts';
import { loadWorldHatchImages, serveSymbolImages } from './symbol-images.ts';

export interface MapView {
  center: [longitude: number, latitude: number];
  zoom: number;
  bearing?: number;
  pitch?: number;
}

export interface ChartMapState extends SymbolState {
  /** The map can be drawn on. */
  ready: boolean;
  /** The chart's layers are on it. */
  layered: boolean;
  zoom: number;
  /** In which the depths on the screen are written, until those in the units asked for are drawn. */
  depthUnits: ChartSettings['depthUnits'];
  /** The view has left the part that the chart is locked to. */
  movedOut: boolean;
  lockedBounds: LockedBounds | null;
}

export interface ChartMapOptions {
  container: HTMLElement;
  supply: ChartSupply;
  provider: TileTokenProvider;
  settings: ChartSettings;
  /** Null when nobody has chosen a view. */
  view: MapView | null;
  hasControls: boolean;
  onTileProgress(progress: TileProgress): void;
}

export const DEFAULT_VIEW: MapView = { center: [-71.05, 42.36], zoom: 8 };

const RESIDENT_ADD_DEADLINE_MS = 200;
/** A slow network is no reason to leave the processor idle. */
const GROUND_DEADLINE_MS = 1_500;
const DEPTHS_DEADLINE_MS = 10_000;
const BAND_EASE_MS = 500;

/** One chart on the screen, from the creation of its map to the end of it. */
export class ChartMap {
  readonly map: RendererMap;
  readonly state: ValueStore<ChartMapState>;
  readonly #supply: ChartSupply;
  readonly #startsAtBand: boolean;
  readonly #stops: (() => void)[];
  /** As last asked for, and as last carried out; they part while the map has no style. */
  #wanted: ChartSettings;
  #settings: ChartSettings;
  #layers: ResidentLayers | null = null;
  #current: readonly LayerSpecification[] = [];
  #shownKey = '';
  #overlays: MapOverlays | null = null;
  #lights: LightOverlays | null = null;
  readonly #ground: ChartedGround;
  readonly #missing: MissingGround;
  readonly #repainted: RepaintedGround;
  readonly #pace: FillingPace;
  readonly #symbols: ChartSymbols;
  #lowestShown: ReturnType<typeof lowestShownLayers> = new Map();
  readonly #tracer: BandTracer | null;
  #isWarned = false;
  #endDepthsWait = () => {};

  constructor(options: ChartMapOptions) {
    const { container, supply, provider, settings, view, hasControls } = options;
    markStart('effect-start');
    this.#supply = supply;
    this.#wanted = settings;
    this.#settings = settings;
    this.#startsAtBand = view === null && settings.mapMode === 'chart';
    const { center, zoom, bearing, pitch } = view ?? DEFAULT_VIEW;
    this.state = createValueStore<ChartMapState>({
      ready: false,
      layered: false,
      zoom,
      depthUnits: settings.depthUnits,
      movedOut: false,
      lockedBounds: null,
      symbolFamily: settings.symbolFamily,
      symbolFamilyPending: false,
      symbolFamilyError: null,
      symbolRetheme: null,
      symbolRethemeError: null,
    });
    const glyphs = `${RESOLVED_TILE_BASE_URL.replace(/\/+$/, '')}/v1/glyphs/{fontstack}/{range}.pbf`;
    markStart('map-create-start');
    const map = new RendererMap({
      container,
      style: {
        ...buildBootStyle({ glyphs, colorTable: settings.colourTable }),
        projection: { type: settings.projection },
        // By night a chart must not pass through half-bright colours.
        transition: { duration: 0, delay: 0 },
      },
      center,
      zoom,
      bearing,
      pitch,
      transformRequest: (url) => provider.transformRequest(url),
      attributionControl: false,
      // Deeper than the tiles, each of their pieces would write the names of its areas anew.
      zoomLevelsToOverscale: undefined,
      refreshExpiredTiles: false,
    });
    markStart('map-create-end');
    this.map = map;
    this.#ground = new ChartedGround(map, supply.region);
    this.#missing = new MissingGround(map, supply.region);
    this.#repainted = new RepaintedGround(map);
    this.#pace = new FillingPace(map, supply.region);
    this.#symbols = new ChartSymbols({
      map,
      state: this.state.get,
      change: (state) => this.#set(state),
      layers: () => this.#current,
      reconcile: () => this.#reconcile(),
    });
    this.#tracer = traceBands(map);
    serveSymbolImages(map, settings.colourTable);
    applyStillTuning(map, settings.still);
    if (hasControls) map.addControl(new NavigationControl(), 'top-right');
    this.#listen();
    this.#stops = [
      installEasingGuard(map, () => this.#wanted.still),
      // A page that comes back into view may hold an old picture.
      onPageVisible(() => map.triggerRepaint()),
      // The page may be as large as before, which is all that the map looks at.
      onPixelDensityChange(() => map.resize().redraw()),
      guardTiles(map, provider, supply.access.buildTags),
      // What lies under the chart doesn't come along with its packs; the world is seen where it ends.
      trackTileProgress(map, options.onTileProgress, {
        isDispensable: (set) =>
          set === LAND_TILE_SET ||
          set === RELIEF_TILE_SET ||
          (set === BASE_TILE_SET && this.#ground.isWhole),
      }),
      whenMapReady(map, () => this.#begin()),
    ];
  }

  /** Carries out whatever differs from the settings before. */
  apply(settings: ChartSettings): void {
    this.#wanted = settings;
    if (!this.state.get().ready || !hasStyle(this.map)) return;
    const previous = this.#settings;
    this.#settings = settings;
    if (settings.still !== previous.still) applyStillTuning(this.map, settings.still);
    if (settings.projection !== previous.projection) {
      this.map.setProjection({ type: settings.projection });
    }
    this.#traceSwitch(previous, settings);
    this.#followLock();
    this.#reconcile();
    if (settings.colourTable !== previous.colourTable) {
      this.#repainted.recoloured(previous.colourTable, settings.colourTable, this.#current);
    }
    this.#overlays?.recolour(settings.colourTable);
    this.#lights?.apply(settings);
    if (settings.soundingsWithinM !== previous.soundingsWithinM) this.#limitSoundings();
    if (settings.depthUnits !== previous.depthUnits) this.#followDepths();
    this.#symbols.apply(previous, settings);
  }

  /** Locks the chart to what is in view now. */
  lockToView(): void {
    this.#set({ lockedBounds: viewBounds(this.map), movedOut: false });
    this.#reconcile();
  }

  /** The view, to be taken up by the next map. */
  view(): MapView {
    const { lng, lat } = this.map.getCenter();
    const view = { bearing: this.map.getBearing(), pitch: this.map.getPitch() };
    return { center: [lng, lat], zoom: this.map.getZoom(), ...view };
  }

  remove(): void {
    this.#tracer?.stop();
    this.#symbols.stop();
    this.#lights?.stop();
    this.#ground.stop();
    this.#missing.stop();
    this.#repainted.stop();
    this.#pace.end();
    for (const stop of this.#stops) stop();
    this.#endDepthsWait();
    this.map.remove();
  }

  #set(change: Partial<ChartMapState>): void {
    this.state.set({ ...this.state.get(), ...change });
  }

  #listen(): void {
    const { map } = this;
    map.once('style.load', () => markStart('style-load'));
    map.once('load', () => markStart('map-load'));
    map.on('error', ({ error }) => {
      if (!this.state.get().ready) console.warn('[ChartCanvas] map error during boot', error);
    });
    map.on('webglcontextlost', () => {
      console.error(
        '[ChartCanvas] WebGL context lost — the chart is not drawing until it is restored',
      );
      // Browsers show a lost canvas in white, at night too.
      map.getCanvas().style.visibility = 'hidden';
    });
    map.on('webglcontextrestored', () => {
      console.warn('[ChartCanvas] WebGL context restored');
      map.once('render', () => {
        map.getCanvas().style.visibility = '';
      });
    });
    // The style that comes back is the one that was lost; the user may have gone on meanwhile.
    map.on('style.load', () => {
      this.#tuneRenderer();
      this.#overlays?.restore();
      this.#tuneRenderer();
      if (this.state.get().ready && !this.#layers) this.#addLayers();
      this.apply(this.#wanted);
    });
    map.on('moveend', () => {
      this.#set({ zoom: map.getZoom() });
      this.#tracer?.zoomed(this.#settings.mapMode);
      this.#noteMovedOut();
      if (this.#settings.soundingsWithinM !== null) this.#limitSoundings();
    });
  }

  #begin(): void {
    markStart('map-ready');
    this.#overlays = new MapOverlays(this.map, this.#settings.colourTable);
    this.#lights = new LightOverlays(this.map, this.#supply.region, this.#settings);
    this.#set({ ready: true, symbolFamily: this.#wanted.symbolFamily });
    // Whatever was chosen while the map was being made.
    this.apply(this.#wanted);
    this.#stops.push(whenIdle(() => this.#addLayers(), RESIDENT_ADD_DEADLINE_MS));
    if (this.#startsAtBand) {
      const zoom = CHART_BANDS[this.#settings.band].defaultZoom;
      this.map.easeTo({ zoom, duration: BAND_EASE_MS });
    }
  }

  /** Land and depths first: the rest takes long to prepare, and this much is a chart already. */
  #addLayers(): void {
    const { map } = this;
    if (!hasStyle(map)) return;
    const configuration = this.#configuration();
    const union = residentUnion(configuration, this.#supply);
    this.#current = configuredLayers(configuration, this.#supply);
    for (const [id, source] of Object.entries(residentSources(this.#supply))) {
      if (!map.getSource(id)) addSource(map, id, source);
    }
    this.#tuneRenderer();
    loadWorldHatchImages(map, this.#current);
    // Symbols that fade in are placed bit by bit, over many frames: the first ones appear at once.
    setFadeDuration(map, 0);
    const layers = new ResidentLayers(map, union, this.#current);
    layers.add(isGround);
    this.#overlays?.place();
    const finish = () => {
      if (!hasStyle(map)) return;
      this.#pace.begin();
      layers.add();
      restoreLayerOrder(
        map,
        this.#current.map(({ id }) => id),
      );
      this.#layers = layers;
      this.#shownKey = settingsKey(configuration);
      showGreyout(map, configuration.lockedBounds);
      this.#afterLayers();
      this.#set({ layered: true });
      markStart('enc-layers-added');
      map.once('idle', () => {
        this.#pace.end();
        markStart('symbols-loaded');
        applyStillTuning(map, this.#wanted.still);
      });
      // Whatever was chosen meanwhile.
      this.#reconcile();
    };
    this.#stops.push(whenTilesShown(map, this.#supply.region, finish, GROUND_DEADLINE_MS));
  }

  #reconcile(): void {
    const configuration = this.#configuration();
    const key = settingsKey(configuration);
    if (!this.#layers || !hasStyle(this.map) || key === this.#shownKey) return;
    this.#shownKey = key;
    const start = performance.now();
    this.#current = configuredLayers(configuration, this.#supply);
    const built = performance.now();
    const { planMs, ...counts } = this.#layers.reconcile(this.#current);
    const applyMs = performance.now() - built - planMs;
    this.#tracer?.reconciled({ styleBuildMs: built - start, planMs, applyMs }, counts);
    showGreyout(this.map, configuration.lockedBounds);
    this.#afterLayers();
  }

  #traceSwitch(before: ChartSettings, after: ChartSettings): void {
    const from = viewName(before.mapMode, before.band);
    const to = viewName(after.mapMode, after.band);
    if (from === to) return;
    const kind = before.mapMode === after.mapMode ? 'chart-band-switch' : 'mode-switch';
    this.#tracer?.begin(kind, from, to);
  }

  /** Its painter goes with the drawing context, and the rest with the style. */
  #tuneRenderer(): void {
    const missing = putPartsInForce(this.map, {
      sourceId: this.#supply.region,
      lowestLayer: (place) => {
        const purpose = this.#ground.purposeOf(place);
        return (purpose && this.#lowestShown.get(purpose)) ?? null;
      },
      skipsFrame: this.#pace.skipsFrame,
    });
    if (missing.length === 0 || this.#isWarned) return;
    this.#isWarned = true;
    console.warn('[ChartCanvas] this release of the map renderer has moved parts:', missing);
  }

  #afterLayers(): void {
    // A chart of one band shows only part of what its cells hold.
    const isWhole = this.#settings.mapMode === 'continuous';
    this.#lowestShown = lowestShownLayers(isWhole ? this.#current : []);
    loadWorldHatchImages(this.map, this.#current);
    this.#overlays?.place();
    this.#lights?.applyVisibility();
    if (this.#settings.soundingsWithinM !== null) this.#limitSoundings();
    this.map.triggerRepaint();
  }

  #configuration(): ChartConfiguration {
    const { symbolFamily, lockedBounds } = this.state.get();
    return {
      ...withDefaults(DEFAULT_CONFIGURATION, this.#settings),
      symbolFamily,
      lockedBounds,
    };
  }

  #followLock(): void {
    const { mapMode, band } = this.#settings;
    const { lockedBounds } = this.state.get();
    const isLocked = isChartLocked(mapMode, band);
    if (isLocked === (lockedBounds !== null)) return;
    this.#set({ lockedBounds: isLocked ? viewBounds(this.map) : null, movedOut: false });
  }

  #noteMovedOut(): void {
    const { lockedBounds, movedOut } = this.state.get();
    const isOut = lockedBounds !== null && isOutside(lockedBounds, this.map.getCenter());
    if (isOut !== movedOut) this.#set({ movedOut: isOut });
  }

  /** Tiles take seconds to write their depths anew; until then, the old units hold. */
  #followDepths(): void {
    const { depthUnits } = this.#settings;
    this.#endDepthsWait();
    const follow = () => this.#set({ depthUnits });
    const { region } = this.#supply;
    if (!this.#layers) follow();
    else this.#endDepthsWait = whenTilesShown(this.map, region, follow, DEPTHS_DEADLINE_MS);
  }

  #limitSoundings(): void {
    if (!this.#layers || !hasStyle(this.map)) return;
    limitSoundings(this.map, this.#layers.ofClass('SOUNDG'), this.#settings.soundingsWithinM);
  }
}

function whenIdle(act: () => void, deadlineMs: number): () => void {
  if (typeof requestIdleCallback !== 'function') {
    const timer = setTimeout(act);
    return () => clearTimeout(timer);
  }
  const handle = requestIdleCallback(act, { timeout: deadlineMs });
  return () => cancelIdleCallback(handle);
}

/** Calls back once the charts in view are on the screen, or when that takes too long. */
function whenTilesShown(
  map: RendererMap,
  region: string,
  act: () => void,
  deadlineMs: number,
): () => void {
  const look = () => {
    if (!map.isSourceLoaded(region) || !map.areTilesLoaded()) return;
    stop();
    // The browser shows a frame when the task that drew it has ended.
    timer = setTimeout(act);
  };
  const finish = () => {
    stop();
    act();
  };
  let timer = setTimeout(finish, deadlineMs);
  const stop = () => {
    clearTimeout(timer);
    map.off('render', look);
  };
  map.on('render', look);
  return stop;
}
