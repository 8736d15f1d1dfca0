import type { ColourTableName } from '../../../portrayal/catalogue/colour-tables.ts';
import type { ChartBand } from '../../../portrayal/style/chart-bands.ts';
import type { SymbolFamily } from '../../../portrayal/style/chart-style.ts';
import type { LockedBounds } from '../../../portrayal/style/locked-bounds.ts';
import type { ChartLayerFilter } from '../../display/chart-layer-filter.ts';
import type { LightOverlaySettings } from '../overlays/light-overlays.ts';
import type { MapProjection } from './use-projection.ts';

export type MapMode = 'continuous' | 'chart';

/** Sizes in percent. */
export interface CanvasSymbolScales {
  landLabels: number;
  waterLabels: number;
  depthNumbers: number;
  chartIcons: number;
}

/** Everything that decides which layers the chart has, and how they look. */
export interface ChartConfiguration {
  mapMode: MapMode;
  band: ChartBand;
  lockedBounds: LockedBounds | null;
  colourTable: ColourTableName;
  depthUnits: 'meters' | 'feet';
  symbolScales: CanvasSymbolScales;
  symbolFamily: SymbolFamily;
  layerFilter: ChartLayerFilter | null;
  land: boolean;
  /** Counts only together with land. */
  relief: boolean;
  base: boolean;
  /** Water that is less deep, in metres, is tinted. */
  tintBelowM: number | null;
}

/** Everything that may change while the map stays. */
export interface ChartSettings extends ChartConfiguration, LightOverlaySettings {
  /** When this number changes, the same symbol family is loaded once more. */
  symbolFamilyAttempt: number;
  /** Soundings farther from the middle of the map stay away. */
  soundingsWithinM: number | null;
  /** Nothing glides or fades, as electronic paper needs it. */
  still: boolean;
  projection: MapProjection;
}

export const DEFAULT_CONFIGURATION: ChartConfiguration = {
  mapMode: 'continuous',
  band: 'Coastal',
  lockedBounds: null,
  colourTable: 'DAY',
  depthUnits: 'meters',
  symbolScales: { landLabels: 100, waterLabels: 100, depthNumbers: 100, chartIcons: 100 },
  symbolFamily: 's52',
  layerFilter: null,
  land: false,
  relief: false,
  base: false,
  tintBelowM: null,
};

export const DEFAULT_SETTINGS: ChartSettings = {
  ...DEFAULT_CONFIGURATION,
  symbolFamilyAttempt: 0,
  soundingsWithinM: null,
  still: false,
  projection: 'globe',
  sectorLights: true,
  lamps: false,
  observer: null,
};

/** The values that the defaults name, as given where they are given; all others are left out. */
export function withDefaults<Values extends object>(
  defaults: Values,
  given: Partial<Values>,
): Values {
  const values = { ...defaults };
  for (const name in defaults) {
    const value = given[name];
    if (value !== undefined) values[name] = value;
  }
  return values;
}

/** A key that is the same for settings that say the same. */
export const settingsKey = (settings: ChartConfiguration): string => JSON.stringify(settings);
