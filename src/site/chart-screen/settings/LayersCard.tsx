/*
 * Builds the layers card as a flat run of drawer sections, one for each control that is available.
 * A fixed list pairs headings with controls; entries whose control is absent drop out when the
 * list is turned into sections. Plain layer switches are made here from a preference and its
 * words, while controls that need other data are handed in ready-made by the caller.
 */
import type { ReactNode } from 'react';
import { AIS_LAYER_WORDS } from '../../ais/ais-words.ts';
import {
  LandControl,
  ReliefControl,
  WorldBaseControl,
} from '../../chart-frame/controls/GroundControls.tsx';
import { GROUND_WORDS } from '../../chart-frame/controls/ground-words.ts';
import { DrawerSection } from '../../chart-frame/panels/DrawerSection.tsx';
import { PREFERENCES } from '../../preferences/table.ts';
import { ChartDetailControl, SafetyDepthControl, SymbolFamilyControl } from './ChartControls.tsx';
import { PreferenceSwitch } from './SwitchField.tsx';
import {
  DETAIL_WORDS,
  LAYER_WORDS,
  SAVED_ITEMS_WORDS,
  LAYERS_CARD_WORDS as WORDS,
} from './settings-words.ts';
import { AutoThemeControl, RedNightControl, ThemePicker } from './ThemeControls.tsx';

/** The tile sets under the chart that the tile service gives. */
export interface OfferedGround {
  land: boolean;
  relief: boolean;
  base: boolean;
}

export interface LayersCardProps {
  /**
   * Decides whether the land, relief and world base controls appear; a false entry removes the
   * whole section, heading included.
   */
  offered: OfferedGround;
  /** Controls that need more than the chart; a missing one has no section. */
  marinePoi?: ReactNode;
  aisTargets?: ReactNode;
  waypoints?: ReactNode;
  routes?: ReactNode;
}

/** Everything that decides what the chart draws. */
export function LayersCard({ offered, marinePoi, aisTargets, waypoints, routes }: LayersCardProps) {
  const { sectorLights, cogLine, rangeRings, trackTrail, weather } = LAYER_WORDS;
  // The order here is the order on the card. Headings serve as React keys further down, so two
  // entries must not share one. With offered.relief false, the relief entry holds false instead of
  // a control.
  const sections: readonly (readonly [heading: string, control: ReactNode])[] = [
    [WORDS.theme, <ThemePicker key="theme" />],
    [WORDS.autoTheme, <AutoThemeControl key="autoTheme" />],
    [WORDS.redNight, <RedNightControl key="redNight" />],
    [WORDS.symbols, <SymbolFamilyControl key="symbols" />],
    [DETAIL_WORDS.label, <ChartDetailControl key="detail" />],
    [GROUND_WORDS.land.label, offered.land && <LandControl key="land" />],
    [GROUND_WORDS.relief.label, offered.relief && <ReliefControl key="relief" />],
    [GROUND_WORDS.worldBase.label, offered.base && <WorldBaseControl key="base" />],
    [GROUND_WORDS.marinePoi.label, marinePoi],
    [sectorLights.label, layerSwitch('sectorLights')],
    [AIS_LAYER_WORDS.label, aisTargets],
    [cogLine.label, layerSwitch('cogLine')],
    [rangeRings.label, layerSwitch('rangeRings')],
    [trackTrail.label, layerSwitch('trackTrail')],
    [WORDS.depthShading, <SafetyDepthControl key="safetyDepth" />],
    [weather.label, layerSwitch('weather')],
    [SAVED_ITEMS_WORDS.waypoints.label, waypoints],
    [SAVED_ITEMS_WORDS.routes.label, routes],
  ];
  // A false or undefined control gives no section, so no heading is left standing over nothing.
  return sections.map(
    ([heading, control]) =>
      control && (
        <DrawerSection key={heading} eyebrow={heading}>
          {control}
        </DrawerSection>
      ),
  );
}

/**
 * The keys must also exist in LAYER_WORDS, because layerSwitch looks up both tables with the same
 * key. The preference may have another name, as weather does with weatherPanel.
 */
const LAYER_PREFERENCES = {
  sectorLights: PREFERENCES.sectorLights,
  cogLine: PREFERENCES.cogLine,
  rangeRings: PREFERENCES.rangeRings,
  trackTrail: PREFERENCES.trackTrail,
  weather: PREFERENCES.weatherPanel,
} as const;

/**
 * The switch gets no printed label, since the section heading already shows it. This constant
 * stands below LayersCard yet is ready in time, because it is called during rendering, after the
 * module has loaded.
 */
const layerSwitch = (layer: keyof typeof LAYER_PREFERENCES) => (
  <PreferenceSwitch
    key={layer}
    sides="hidden"
    preference={LAYER_PREFERENCES[layer]}
    words={LAYER_WORDS[layer]}
  />
);
