import {
  finerPurposes,
  NAVIGATIONAL_PURPOSES,
  PURPOSE_MINZOOM,
  purposeMinZoom,
} from '../../src/portrayal/style/navigational-purposes.ts';
import { type ChartFeature, DEEPEST } from '../feature-files.ts';
import { purposeOf } from '../purposes.ts';

/** Land is left out: its shape comes from the land tiles, which no zoom stretches. */
const WATER_CLASSES = new Set(['DEPARE', 'DRGARE', 'UNSARE']);

/**
 * The water where the finest chart there is would be two purposes finer at this zoom: what it draws is
 * stretched far beyond its scale. Takes features that are marked as covered.
 */
export function overscaledWater(features: readonly ChartFeature[]): ChartFeature[] {
  return features.flatMap((feature) => {
    const purpose = purposeOf(feature);
    if (!WATER_CLASSES.has(feature.class) || !purpose) return [];
    const [, twoFiner] = finerPurposes(purpose);
    // Berths have no zoom of their own.
    if (!twoFiner || twoFiner === '6') return [];
    const { geometry, zooms, properties } = feature;
    const { _cell_id, _dominated_by_min: cover } = properties;
    const by = NAVIGATIONAL_PURPOSES.find((finer) => Number(finer) === cover);
    const from = Math.max(zooms?.from ?? 0, PURPOSE_MINZOOM[twoFiner]);
    const to = Math.min(zooms?.to ?? DEEPEST, by ? purposeMinZoom(by) - 1 : DEEPEST);
    if (from > to) return [];
    return [{ class: 'OVERSCALE', geometry, properties: { _cell_id }, zooms: { from, to } }];
  });
}
