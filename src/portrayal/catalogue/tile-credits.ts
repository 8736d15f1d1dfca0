import { BASEMAP_BUNDLE_CREDIT } from './basemap-bundle.ts';
import { BASE_CREDIT, LAND_CREDIT, RELIEF_CREDIT } from './tile-sets.ts';

/** The layers under the official chart that are drawn now. */
export interface BasemapLayers {
  base: boolean;
  /** The world is drawn from the copy that ships with the desktop. */
  baseEmbedded?: boolean;
  land: boolean;
  relief: boolean;
}

/** Whether the tile service offers each set to this account. */
export interface BasemapSwitches {
  landOn: boolean;
  reliefOn: boolean;
  reliefOffered: boolean;
  baseOn: boolean;
  baseOffered: boolean;
  baseEmbedded?: boolean;
}

export function basemapLayersInUse(switches: BasemapSwitches): BasemapLayers {
  return {
    base: switches.baseOn && switches.baseOffered,
    baseEmbedded: switches.baseEmbedded,
    land: switches.landOn,
    relief: switches.landOn && switches.reliefOn && switches.reliefOffered,
  };
}

/** The credit line of those layers, each source named once; null when there is none. */
export function chartDataCredits(layers: BasemapLayers): string | null {
  const owed = new Set<string>();
  if (layers.base) owed.add(layers.baseEmbedded ? BASEMAP_BUNDLE_CREDIT : BASE_CREDIT);
  if (layers.land) owed.add(LAND_CREDIT);
  if (layers.relief) owed.add(RELIEF_CREDIT);
  const credits = [...owed];
  const saidElsewhere = (credit: string) =>
    credits.some((other) => other !== credit && other.includes(credit));
  return credits.filter((credit) => !saidElsewhere(credit)).join(' · ') || null;
}
