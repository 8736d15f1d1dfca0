import { useState } from 'react';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import {
  type CanvasSymbolScales,
  type ChartSettings,
  DEFAULT_SETTINGS,
  settingsKey,
  withDefaults,
} from './chart-settings.ts';
import { type SafetyWash, tintedBelowM } from './safety-wash.ts';
import { useProjection } from './use-projection.ts';

/** What the canvas holds itself, because its own controls change it. */
type HeldSettings = Pick<ChartSettings, 'mapMode' | 'band' | 'colourTable'>;

/** What the owner of a canvas decides, each with a default. */
export interface ChosenSettings
  extends Partial<
    Omit<
      ChartSettings,
      | keyof HeldSettings
      | 'lockedBounds'
      | 'depthUnits'
      | 'projection'
      | 'symbolScales'
      | 'tintBelowM'
    >
  > {
  symbolScales?: Partial<CanvasSymbolScales>;
  safetyWash?: SafetyWash;
}

/** All settings of the chart; the same record for as long as they say the same. */
export function useChartSettings(chosen: ChosenSettings, held: HeldSettings): ChartSettings {
  const { projection } = useProjection();
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const { symbolScales = {}, safetyWash } = chosen;
  const settings = withDefaults(DEFAULT_SETTINGS, {
    ...chosen,
    ...held,
    projection,
    depthUnits: units === 'imperial' ? 'feet' : 'meters',
    symbolScales: withDefaults(DEFAULT_SETTINGS.symbolScales, symbolScales),
    tintBelowM: safetyWash && tintedBelowM(safetyWash),
  });
  const [kept, setKept] = useState(settings);
  if (settingsKey(settings) === settingsKey(kept)) return kept;
  setKept(settings);
  return settings;
}
