import type { Map as RendererMap } from 'maplibre-gl';
import { hasStyle, tileOfFeature } from '../../../lib/map/renderer-questions.ts';
import {
  LAMP_TICK_MS,
  rhythmColourExpression,
  rhythmOpacityExpression,
} from '../../../portrayal/aids/lamp-animation.ts';
import type { LonLat } from '../../../portrayal/aids/light-sectors.ts';
import type { ColourTableName } from '../../../portrayal/catalogue/colour-tables.ts';
import { isStillTold } from '../../../portrayal/layers/giving-way.ts';
import { LAMP_LAYER_IDS, SECTOR_LIGHT_LAYER_IDS } from '../../../portrayal/layers/light-symbols.ts';
import { isPageHidden } from '../../device/page-hidden.ts';
import {
  type ChartedLight,
  rhythmLampFeatures,
  rhythmPhase,
  sectorLightFeatures,
} from './light-features.ts';
import {
  LAMP_COLOUR,
  LAMP_IDS,
  RHYTHM_OVERLAY,
  SECTOR_LAYER_IDS,
  SECTOR_OVERLAY,
} from './light-layers.ts';
import { type ShownOverlay, showOverlay } from './map-overlays.ts';

export interface LightOverlaySettings {
  colourTable: ColourTableName;
  /** Sectors at their true bearings, in place of the small ones of the chart style. */
  sectorLights: boolean;
  /** Lamps that shine, in the rhythm of the light where it is charted. */
  lamps: boolean;
  /** Whose view of the sectors the lamps show; null for the middle of the map. */
  observer: { longitude: number; latitude: number } | null;
}

const LAMP_OPACITY = { glow: 0.55, core: 1 };
const CLOCK_WRAP_S = 3600;

/** Sectors and lamps over the charted lights in view, computed anew as the view changes. */
export class LightOverlays {
  readonly #map: RendererMap;
  readonly #region: string;
  #settings: LightOverlaySettings;
  #frame = 0;
  /** Lights may have come into view since all tiles were last there. */
  #isDue = false;
  #clock: ReturnType<typeof setInterval> | undefined;
  readonly #sectors: ShownOverlay;
  readonly #rhythms: ShownOverlay;
  readonly #given = new Map<ShownOverlay, string>();
  #lamps: readonly GeoJSON.Feature[] = [];

  constructor(map: RendererMap, region: string, settings: LightOverlaySettings) {
    this.#map = map;
    this.#region = region;
    this.#settings = settings;
    this.#sectors = showOverlay(map, SECTOR_OVERLAY);
    this.#rhythms = showOverlay(map, RHYTHM_OVERLAY);
    map.on('moveend', this.#onMoveEnd);
    map.on('sourcedata', this.#onSourceData);
    map.on('idle', this.#onIdle);
    this.applyVisibility();
    this.#runClock();
    this.#schedule();
  }

  apply(settings: LightOverlaySettings): void {
    const previous = this.#settings;
    this.#settings = settings;
    const { colourTable, sectorLights, lamps, observer } = settings;
    const isRecoloured = colourTable !== previous.colourTable;
    if (sectorLights !== previous.sectorLights || lamps !== previous.lamps) this.applyVisibility();
    if (lamps !== previous.lamps) this.#runClock();
    const hasMoved =
      observer?.longitude !== previous.observer?.longitude ||
      observer?.latitude !== previous.observer?.latitude;
    if (isRecoloured || hasMoved) this.#schedule();
  }

  /** Also after the chart's own layers have come or have been shown: theirs give way to these. */
  applyVisibility(): void {
    const { sectorLights, lamps } = this.#settings;
    this.#show(SECTOR_LAYER_IDS, sectorLights);
    this.#show(SECTOR_LIGHT_LAYER_IDS, !sectorLights);
    this.#show([...LAMP_LAYER_IDS, ...LAMP_IDS], lamps);
  }

  /** Removes the overlays; to be called before the map is removed. */
  stop(): void {
    cancelAnimationFrame(this.#frame);
    clearInterval(this.#clock);
    this.#map.off('moveend', this.#onMoveEnd);
    this.#map.off('sourcedata', this.#onSourceData);
    this.#map.off('idle', this.#onIdle);
  }

  readonly #onSourceData = ({
    sourceId,
    isSourceLoaded,
  }: {
    sourceId?: string;
    isSourceLoaded?: boolean;
  }) => {
    if (sourceId !== this.#region) return;
    this.#isDue = true;
    if (isSourceLoaded) this.#schedule();
  };

  readonly #onMoveEnd = () => {
    this.#isDue = true;
    this.#schedule();
  };

  /** Until now a tile may have been on its way, whose lights would be missing. */
  readonly #onIdle = () => {
    if (this.#isDue) this.#schedule();
    this.#isDue = false;
  };

  readonly #schedule = () => {
    cancelAnimationFrame(this.#frame);
    this.#frame = requestAnimationFrame(() => {
      if (!isPageHidden() && hasStyle(this.#map)) this.#compute();
    });
  };

  #compute(): void {
    const { colourTable: table, observer } = this.#settings;
    const lights = this.#chartedLights();
    const { lng, lat } = this.#map.getCenter();
    const from: LonLat = observer ? [observer.longitude, observer.latitude] : [lng, lat];
    const view = { zoom: this.#map.getZoom(), observer: from, table };
    const sectors = sectorLightFeatures(lights, view);
    const rhythms = rhythmLampFeatures(lights, table);
    this.#give(this.#sectors, sectors);
    this.#give(this.#rhythms, rhythms);
    this.#lamps = [...sectors, ...rhythms].filter(({ properties }) => properties?.rn > 0);
  }

  #chartedLights(): ChartedLight[] {
    if (!this.#map.getSource(this.#region)) return [];
    const zoom = this.#map.getZoom();
    const features = this.#map.querySourceFeatures(this.#region, { sourceLayer: 'LIGHTS' });
    return features.flatMap((light) => {
      const { geometry, properties } = light;
      // Far off on a tilted chart, tiles are of a lower zoom than the map.
      const isTold = isStillTold(properties, tileOfFeature(light)?.z ?? zoom);
      if (geometry.type !== 'Point' || !isTold) return [];
      const [longitude, latitude] = geometry.coordinates;
      if (longitude === undefined || latitude === undefined) return [];
      return [{ position: [longitude, latitude] as const, attributes: properties }];
    });
  }

  #give(overlay: ShownOverlay, features: readonly GeoJSON.Feature[]): void {
    const text = JSON.stringify(features);
    if (this.#given.get(overlay) === text) return;
    this.#given.set(overlay, text);
    overlay.setFeatures(features);
  }

  #show(ids: readonly string[], visible: boolean): void {
    for (const id of ids) {
      if (!this.#map.getLayer(id)) continue;
      this.#map.setLayoutProperty(id, 'visibility', visible ? 'visible' : 'none');
    }
  }

  /** The lamps flash by an expression over what each feature says of its rhythm. */
  #runClock(): void {
    clearInterval(this.#clock);
    if (!this.#settings.lamps) return;
    const start = performance.now();
    let shown = '';
    const tick = () => {
      if (isPageHidden() || !hasStyle(this.#map)) return;
      const time = ((performance.now() - start) / 1000) % CLOCK_WRAP_S;
      // Between two flashes there is nothing to draw.
      const phases = this.#lamps
        .map(({ properties }) => rhythmPhase(properties ?? {}, time))
        .join();
      if (phases === shown) return;
      shown = phases;
      for (const id of LAMP_IDS) {
        const opacity = id.endsWith('glow') ? LAMP_OPACITY.glow : LAMP_OPACITY.core;
        const paint = {
          'circle-opacity': rhythmOpacityExpression(time, opacity),
          'circle-color': rhythmColourExpression(time, LAMP_COLOUR),
        };
        for (const [name, value] of Object.entries(paint)) {
          this.#map.setPaintProperty(id, name as 'circle-color', value, { validate: false });
        }
      }
    };
    this.#clock = setInterval(tick, LAMP_TICK_MS);
  }
}
