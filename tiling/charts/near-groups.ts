import { type Box, boxOf, overlap } from '../boxes.ts';
import type { ChartFeature } from '../feature-files.ts';

/** Puts together what a chart shows in pieces: features of one key whose extents lie near each other. */
export function groupNear(
  features: readonly ChartFeature[],
  keyOf: (feature: ChartFeature) => string | null,
  degreesApart: number,
): ChartFeature[][] {
  const byKey = new Map<string, Group[]>();
  for (const feature of features) {
    const key = keyOf(feature);
    if (key === null) continue;
    const [west, south, east, north] = boxOf(feature.geometry.coordinates);
    const half = degreesApart / 2;
    const box: Box = [west - half, south - half, east + half, north + half];
    const groups = byKey.get(key) ?? [];
    const isNear = (group: Group) => group.boxes.some((other) => overlap(other, box));
    const near = groups.filter(isNear);
    const joined = {
      features: [...near.flatMap((group) => group.features), feature],
      boxes: [...near.flatMap((group) => group.boxes), box],
    };
    byKey.set(key, [...groups.filter((group) => !near.includes(group)), joined]);
  }
  // Charts that see different parts of a group have to find the same first one.
  const order = new Map(features.map((feature, i) => [feature, i]));
  const inOrder = (a: ChartFeature, b: ChartFeature) => order.get(a)! - order.get(b)!;
  return [...byKey.values()].flat().map((group) => group.features.sort(inOrder));
}

interface Group {
  features: ChartFeature[];
  boxes: Box[];
}
