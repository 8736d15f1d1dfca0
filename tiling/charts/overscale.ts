import {
  finerPurposes,
  PURPOSE_MINZOOM,
  purposeMinZoom,
} from '../../src/portrayal/style/navigational-purposes.ts';
import { type ChartFeature, DEEPEST } from '../feature-files.ts';
import { purposeOf } from '../purposes.ts';
import type { Coverage } from './coverage.ts';
import { markGivingWay } from './covered.ts';

/**
 * The ground where the finest chart there is would be two purposes finer at this zoom: what it draws is
 * stretched far beyond its scale.
 */
export function overscaledGround(
  features: readonly ChartFeature[],
  coverage: readonly Coverage[],
): ChartFeature[] {
  return features.flatMap((chart) => {
    const purpose = purposeOf(chart);
    if (chart.class !== 'M_COVR' || Number(chart.properties.CATCOV) !== 1 || !purpose) return [];
    const [, twoFiner] = finerPurposes(purpose);
    // Berths have no zoom of their own.
    if (!twoFiner || twoFiner === '6') return [];
    const { _cell_id } = chart.properties;
    const ground = { ...chart, class: 'OVERSCALE', properties: { _cell_id } };
    const finer = coverage.filter((other) => other.purpose > purpose);
    return markGivingWay(ground, finer).flatMap((part) => {
      const { zooms = { from: 0, to: DEEPEST }, properties } = part;
      const by = finer.find((other) => Number(other.purpose) === properties._dominated_by_min);
      const from = Math.max(zooms.from, PURPOSE_MINZOOM[twoFiner]);
      const to = by ? Math.min(zooms.to, purposeMinZoom(by.purpose) - 1) : zooms.to;
      return from <= to ? [{ ...part, properties: { _cell_id }, zooms: { from, to } }] : [];
    });
  });
}
