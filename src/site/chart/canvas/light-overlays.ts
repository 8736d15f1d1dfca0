/*
 * Draws light sectors and flashing lamps over the chart from the lights found in the loaded tiles.
 * Map events and changed settings schedule a computation for the next frame, which turns the
 * charted lights into features and hands them to two GeoJSON sources. A separate timer makes the
 * lamps flash by changing paint properties, without touching the sources. The two paths meet in
 * the list of lamps that the computation leaves for the timer. The instance adds its sources and
 * layers when constructed, and has to be stopped before the map is removed.
 */
import type {
  ExpressionSpecification,
  GeoJSONSource,
  LayerSpecification,
  Map as RendererMap,
} from 'maplibre-gl';
import { hasStyle } from '../../../lib/map/renderer-internals.ts';
import {
  LAMP_TICK_MS,
  rhythmColourExpression,
  rhythmOpacityExpression,
} from '../../portrayal/aids/lamp-animation.ts';
import type { Position } from '../../portrayal/aids/light-sectors.ts';
import { sectorArcColourExpression } from '../../portrayal/aids/sector-arc-colours.ts';
import type { ColourTableName } from '../../portrayal/catalogue/colour-tables.ts';
import { resolveColourToken } from '../../portrayal/catalogue/colours.ts';
import {
  buildLampLayers,
  LAMP_LAYER_IDS,
  SECTOR_LIGHT_LAYER_IDS,
} from '../../portrayal/layers/light-symbols.ts';
import { NIGHT_MUTED_INK } from '../../portrayal/palette-light.ts';
import { isPageHidden } from '../page-hidden.ts';
import {
  type ChartedLight,
  rhythmLampFeatures,
  rhythmPhase,
  sectorLightFeatures,
} from './light-features.ts';
import {
  RHYTHM_LAMP_IDS,
  SECTOR_LAMP_IDS,
  SECTOR_OVERLAY_IDS,
  sectorOverlayAnchor,
} from './light-overlay-order.ts';

export interface LightOverlaySettings {
  colourTable: ColourTableName;
  /** Sectors at their true bearings, in place of the small ones of the chart style. */
  sectorLights: boolean;
  /** Lamps that shine, in the rhythm of the light where it is charted. */
  lamps: boolean;
  /** Whose view of the sectors the lamps show; null for the middle of the map. */
  observer: { longitude: number; latitude: number } | null;
}

const SECTOR_SOURCE = 'zavo-sector-arcs';
const RHYTHM_SOURCE = 'zavo-lamps-rhythm';
const LAMP_IDS = [...RHYTHM_LAMP_IDS, ...SECTOR_LAMP_IDS] as const;
const LAMP_OPACITY = { glow: 0.55, core: 1 };
/** Farther out, lights stand too close for their sectors to be told apart. */
const LEAST_ZOOM = 6;
/**
 * The time given to the expressions starts again each hour: 3605 seconds after the start it is 5.
 */
const CLOCK_WRAP_S = 3600;

/** Sectors and lamps over the charted lights in view, computed anew as the view changes. */
export class LightOverlays {
  readonly #map: RendererMap;
  readonly #region: string;
  #settings: LightOverlaySettings;
  /**
   * The frame last requested; cancelling one that has already run does nothing, so it is never
   * cleared.
   */
  #frame = 0;
  #clock: ReturnType<typeof setInterval> | undefined;
  /**
   * The features last handed to each source, as JSON text, by source id.
   */
  readonly #given = new Map<string, string>();
  /**
   * The lamps whose phase the clock watches, replaced as a whole by each computation.
   */
  #lamps: readonly GeoJSON.Feature[] = [];

  constructor(map: RendererMap, region: string, settings: LightOverlaySettings) {
    this.#map = map;
    this.#region = region;
    this.#settings = settings;
    for (const source of [SECTOR_SOURCE, RHYTHM_SOURCE]) {
      map.addSource(source, { type: 'geojson', data: { type: 'FeatureCollection', features: [] } });
    }
    // Each layer is inserted directly below the same anchor, thus above the one before it, so
    // adding them lowest first keeps that order. Without an anchor they go on top of the map.
    const anchor = sectorOverlayAnchor(map.getLayersOrder()) ?? undefined;
    for (const layer of overlayLayers(region, settings.colourTable)) {
      map.addLayer({ ...layer, minzoom: LEAST_ZOOM }, anchor);
    }
    map.on('moveend', this.#schedule);
    map.on('sourcedata', this.#onSourceData);
    this.applyVisibility();
    this.#runClock();
    this.#schedule();
  }

  /**
   * Does only the work that a change calls for. Switching sectors or lamps needs no new features,
   * because they are computed even while their layers are hidden. New colours do need them, since
   * the features are made for one colour table.
   */
  apply(settings: LightOverlaySettings): void {
    const previous = this.#settings;
    // Set before the steps below, which read the new settings from the field.
    this.#settings = settings;
    const { colourTable, sectorLights, lamps, observer } = settings;
    const isRecoloured = colourTable !== previous.colourTable;
    if (isRecoloured) this.#recolour();
    if (sectorLights !== previous.sectorLights || lamps !== previous.lamps) this.applyVisibility();
    if (lamps !== previous.lamps) this.#runClock();
    // Compared by value, so a new object with the same coordinates starts no computation. Going to
    // or from null counts as a move.
    const hasMoved =
      observer?.longitude !== previous.observer?.longitude ||
      observer?.latitude !== previous.observer?.latitude;
    if (isRecoloured || hasMoved) this.#schedule();
  }

  /** Also after the chart's own layers have come or have been shown: theirs give way to these. */
  applyVisibility(): void {
    const { sectorLights, lamps } = this.#settings;
    this.#show(SECTOR_OVERLAY_IDS, sectorLights);
    // The chart's own sector layers show exactly when the overlays do not, so that no sector is
    // drawn twice.
    this.#show(SECTOR_LIGHT_LAYER_IDS, !sectorLights);
    this.#show([...LAMP_LAYER_IDS, ...LAMP_IDS], lamps);
  }

  /** Before the map itself goes. */
  stop(): void {
    cancelAnimationFrame(this.#frame);
    clearInterval(this.#clock);
    this.#map.off('moveend', this.#schedule);
    this.#map.off('sourcedata', this.#onSourceData);
  }

  /**
   * An arrow function in a field, like the next one, so that off() receives the very function that
   * on() was given.
   */
  readonly #onSourceData = ({
    sourceId,
    isSourceLoaded,
  }: {
    sourceId?: string;
    isSourceLoaded?: boolean;
  }) => {
    // Events of the overlay sources are ignored; otherwise each setData here could set off another
    // computation.
    if (sourceId === this.#region && isSourceLoaded) this.#schedule();
  };

  readonly #schedule = () => {
    // Several events before the next frame lead to one computation, because each cancels the frame
    // requested by the one before.
    cancelAnimationFrame(this.#frame);
    this.#frame = requestAnimationFrame(() => {
      // Checked when the frame runs, as the style may have gone since the request. A skipped
      // computation is not made up for; the next event schedules a new one.
      if (!isPageHidden() && hasStyle(this.#map)) this.#compute();
    });
  };

  #compute(): void {
    const { colourTable: table, observer } = this.#settings;
    const lights = this.#chartedLights();
    const { lng, lat } = this.#map.getCenter();
    // Positions are longitude first, as in GeoJSON. With no observer the centre of the map serves,
    // which is one reason to compute again after each move.
    const from: Position = observer ? [observer.longitude, observer.latitude] : [lng, lat];
    const view = { zoom: this.#map.getZoom(), observer: from, table };
    const sectors = sectorLightFeatures(lights, view);
    const rhythms = rhythmLampFeatures(lights, table);
    this.#give(SECTOR_SOURCE, sectors);
    this.#give(RHYTHM_SOURCE, rhythms);
    // A lamp whose rn is missing or 0 fails this comparison, so the clock does not watch it,
    // though it is still drawn.
    this.#lamps = [...sectors, ...rhythms].filter(({ properties }) => properties?.rn > 0);
  }

  #chartedLights(): ChartedLight[] {
    // The chart's source may not be on the map yet; without this check the query below would have
    // nothing to read. An empty answer clears the overlays.
    if (!this.#map.getSource(this.#region)) return [];
    // Reads only tiles that are already loaded, which is why new source data has to trigger
    // another computation.
    const features = this.#map.querySourceFeatures(this.#region, { sourceLayer: 'LIGHTS' });
    return features.flatMap(({ geometry, properties }) => {
      if (geometry.type !== 'Point') return [];
      const [longitude, latitude] = geometry.coordinates;
      if (longitude === undefined || latitude === undefined) return [];
      return [{ position: [longitude, latitude] as const, attributes: properties }];
    });
  }

  #give(sourceId: string, features: readonly GeoJSON.Feature[]): void {
    const text = JSON.stringify(features);
    // setData makes the renderer process the whole source again, so features equal to the last
    // ones are not sent.
    if (this.#given.get(sourceId) === text) return;
    this.#given.set(sourceId, text);
    const source = this.#map.getSource<GeoJSONSource>(sourceId);
    source?.setData({ type: 'FeatureCollection', features: [...features] });
  }

  #show(ids: readonly string[], visible: boolean): void {
    for (const id of ids) {
      // Some of these layers belong to the chart and may be absent, and setting a property of a
      // missing layer is an error in MapLibre.
      if (!this.#map.getLayer(id)) continue;
      this.#map.setLayoutProperty(id, 'visibility', visible ? 'visible' : 'none');
    }
  }

  #recolour(): void {
    // Builds the layer definitions anew for the current table and copies over only their colours,
    // so layers keep their place, visibility and opacity. The test on the name takes 'line-color'
    // and 'text-halo-color' but not 'line-width'.
    for (const { id, paint } of overlayLayers(this.#region, this.#settings.colourTable)) {
      for (const [name, value] of Object.entries(paint ?? {})) {
        if (/color$/.test(name)) this.#map.setPaintProperty(id, name as 'fill-color', value);
      }
    }
  }

  /** The lamps flash by an expression over what each feature says of its rhythm. */
  #runClock(): void {
    // Runs before the check of the setting, so that switching lamps off ends the timer and
    // switching them on never leaves two.
    clearInterval(this.#clock);
    if (!this.#settings.lamps) return;
    const start = performance.now();
    let shown = '';
    const tick = () => {
      // Time is measured from the start rather than counted in ticks, so after a pause the lamps
      // resume where the rhythm would be by then.
      if (isPageHidden() || !hasStyle(this.#map)) return;
      const time = ((performance.now() - start) / 1000) % CLOCK_WRAP_S;
      // Between two flashes there is nothing to draw.
      const phases = this.#lamps
        .map(({ properties }) => rhythmPhase(properties ?? {}, time))
        .join();
      // Paint changes cause a redraw, so they are made only when some lamp has changed its phase.
      // With no lamps the text is empty, like the initial one, and nothing is set.
      if (phases === shown) return;
      shown = phases;
      // The expressions are the same for all lamps; what differs between lights comes from the
      // properties of each feature.
      for (const id of LAMP_IDS) {
        const opacity = id.endsWith('glow') ? LAMP_OPACITY.glow : LAMP_OPACITY.core;
        const paint = {
          'circle-opacity': rhythmOpacityExpression(time, opacity),
          'circle-color': rhythmColourExpression(time, LAMP_COLOUR),
        };
        for (const [name, value] of Object.entries(paint)) {
          // Skips MapLibre's check of the value, which would otherwise be repeated for each
          // property at each tick.
          this.#map.setPaintProperty(id, name as 'circle-color', value, { validate: false });
        }
      }
    };
    this.#clock = setInterval(tick, LAMP_TICK_MS);
  }
}

/**
 * Features carry their colour as text, which to-color turns into a colour value.
 */
const LAMP_COLOUR: ExpressionSpecification = ['to-color', ['get', 'lampColour']];
const FONTS = ['Open Sans Regular', 'Arial Unicode MS Regular'];

/** Lowest first. */
function overlayLayers(region: string, table: ColourTableName): LayerSpecification[] {
  const arcs = sectorArcColourExpression(table);
  const { ink, halo } = labelColours(table);
  const isType = (type: string): ExpressionSpecification => ['==', ['get', 'type'], type];
  const isArc: ExpressionSpecification = ['has', 'sectorIndex'];
  // Relies on buildLampLayers giving the glow before the core. Its paint is kept except for the
  // colour, which comes from the feature.
  const [glowPaint, corePaint] = buildLampLayers(region, table).map(({ paint }) => ({
    ...paint,
    'circle-color': LAMP_COLOUR,
  }));
  const lamps = (
    [glow, core]: readonly [string, string],
    source: string,
    filter: ExpressionSpecification,
  ): LayerSpecification[] => [
    { id: glow, type: 'circle', source, filter, paint: glowPaint },
    { id: core, type: 'circle', source, filter, paint: corePaint },
  ];
  const source = SECTOR_SOURCE;
  // Names are taken by position, so this has to follow the order of SECTOR_OVERLAY_IDS.
  const [fill, line, boundary, labels, ring, ringLabel] = SECTOR_OVERLAY_IDS;
  const text = { 'text-size': 10, 'text-font': FONTS };
  const textPaint = { 'text-color': ink, 'text-halo-color': halo, 'text-halo-width': 1.2 };
  const dashed = (width: number, dashes: number[], opacity: number) => ({
    'line-color': ink,
    'line-width': width,
    'line-dasharray': dashes,
    'line-opacity': opacity,
  });
  // The order here is the drawing order and matches LIGHT_OVERLAY_ORDER, by which
  // placeSectorOverlays restores it: the sector lamps lie between the arcs and the boundaries, the
  // rhythm lamps on top.
  return [
    {
      id: fill,
      type: 'fill',
      source,
      filter: isArc,
      paint: {
        'fill-color': arcs,
        'fill-opacity': ['case', ['==', ['get', 'obscured'], true], 0.25, 0.55],
      },
    },
    {
      id: line,
      type: 'line',
      source,
      filter: isArc,
      paint: { 'line-color': arcs, 'line-width': 0.6, 'line-opacity': 0.75 },
    },
    ...lamps(SECTOR_LAMP_IDS, source, [
      'all',
      isType('sector-lamp'),
      ['==', ['get', 'lampVisible'], true],
    ]),
    {
      id: boundary,
      type: 'line',
      source,
      filter: isType('sector-boundary'),
      paint: dashed(0.75, [4, 3], 0.45),
    },
    {
      id: labels,
      type: 'symbol',
      source,
      filter: isType('bearing-label'),
      layout: { ...text, 'text-field': ['get', 'bearing'], 'text-padding': 2 },
      paint: textPaint,
    },
    {
      id: ring,
      type: 'line',
      source,
      filter: isType('range-ring'),
      paint: dashed(1, [6, 4], 0.4),
    },
    {
      id: ringLabel,
      type: 'symbol',
      source,
      filter: isType('range-label'),
      layout: {
        ...text,
        'text-field': ['get', 'rangeLabel'],
        'text-anchor': 'bottom',
        'text-offset': [0, -0.5],
      },
      paint: textPaint,
    },
    ...lamps(RHYTHM_LAMP_IDS, RHYTHM_SOURCE, isType('rhythm-lamp')),
  ];
}

/**
 * Tables other than DAY and NIGHT share the last pair, light ink on a dark halo.
 */
function labelColours(table: ColourTableName): { ink: string; halo: string } {
  if (table === 'DAY') return { ink: '#475569', halo: '#ffffff' };
  if (table === 'NIGHT') return { ink: NIGHT_MUTED_INK, halo: resolveColourToken('UIBCK', table) };
  return { ink: '#94a3b8', halo: '#0f172a' };
}
