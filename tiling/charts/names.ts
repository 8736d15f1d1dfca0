import type { Position } from 'geojson';
import {
  PURPOSE_MINZOOM,
  purposeMinZoom,
} from '../../src/portrayal/style/navigational-purposes.ts';
import { boxOf } from '../boxes.ts';
import { type ChartFeature, DEEPEST } from '../feature-files.ts';
import { purposeOf } from '../purposes.ts';
import { firstZoomInScale } from '../zoom-spans.ts';
import { unnamed } from './covered.ts';
import { groupNear } from './near-groups.ts';
import { placeOfName } from './place-of-name.ts';

/** Classes that are named across their whole extent, and what kind of thing their names stand for. */
const KINDS: Readonly<Record<string, string>> = {
  SEAARE: 'water',
  LAKARE: 'water',
  RIVERS: 'water',
  CANALS: 'water',
  LNDRGN: 'land',
  LNDARE: 'land',
  BUAARE: 'town',
  AIRARE: 'airfield',
  PRDARE: 'works',
};

/** Two creeks of one name lie farther apart than the pieces of one creek: about a mile. */
export const PIECES_APART = 0.02;

/**
 * Charts draw a neck or a river in pieces, each of which bears the name. The largest keeps it, and
 * learns where it stands, for tiles cut it further.
 */
export function nameOnce(features: readonly ChartFeature[]): ChartFeature[] {
  const named = new Set<ChartFeature>();
  const repeating = new Set<ChartFeature>();
  const keyOf = (feature: ChartFeature) => {
    const [kind, name] = [KINDS[feature.class], nameOf(feature)];
    return kind && name ? `${feature.properties._cell_id} ${kind} ${name}` : null;
  };
  for (const pieces of groupNear(features, keyOf, PIECES_APART)) {
    const [largest, ...others] = pieces.toSorted((a, b) => extentOf(b) - extentOf(a));
    if (largest) named.add(largest);
    for (const piece of others) repeating.add(piece);
  }
  return features.map((feature) => {
    if (repeating.has(feature)) return unnamed(feature);
    const nameAt = named.has(feature) ? placeOfName(feature) : null;
    return nameAt ? { ...feature, nameAt } : feature;
  });
}

/** Names of two charts that stand no farther apart are on one screen, in degrees. */
const SEEN_TOGETHER = 0.15;

/**
 * A finer chart may name the part that it shows of an island or a bay: from there on, the coarser chart's
 * own name would repeat it near by. Answers from which zoom on, for the names that give way.
 */
export function repeatedNames(
  prints: readonly ChartFeature[],
): [print: ChartFeature, from: number][] {
  const keyOf = (print: ChartFeature) => (print.nameAt ? placeKeyOf(print) : null);
  return groupNear(prints, keyOf, PIECES_APART).flatMap((group) =>
    group.flatMap((print): [ChartFeature, number][] => {
      const zooms = group.flatMap((finer) => {
        const purpose = purposeOf(finer);
        const isFiner = purpose !== null && purpose > (purposeOf(print) ?? '6');
        if (!purpose || !isFiner || !standNear(print.nameAt!, finer.nameAt!)) return [];
        // Where both show a thing of one class, the finer one's is there as soon as it takes over.
        const inScale = finer.class === print.class ? 0 : firstZoomInScale(finer);
        return Math.max(purposeMinZoom(purpose), inScale);
      });
      return zooms.length > 0 ? [[print, Math.min(...zooms)]] : [];
    }),
  );
}

export type RepeatedName = readonly [print: string, from: number];

/** Takes the names of a chart off where finer ones repeat them. */
export function nameOnceOfScales(
  features: readonly ChartFeature[],
  repeated: readonly RepeatedName[],
): ChartFeature[] {
  const repeatedFrom = new Map(repeated);
  return features.flatMap((feature) => {
    const taken = feature.nameAt && repeatedFrom.get(printOf(feature));
    if (taken === undefined) return [feature];
    const { from, to } = feature.zooms ?? { from: 0, to: DEEPEST };
    const named = { ...feature, zooms: { from, to: Math.min(to, taken - 1) } };
    const silent = { ...unnamed(feature), zooms: { from: Math.max(from, taken), to } };
    return [named, silent].filter(({ zooms }) => zooms.from <= zooms.to);
  });
}

/** By this a name is known again when its feature has been cut. */
export const printOf = ({ class: name, nameAt, properties }: ChartFeature): string =>
  `${properties._cell_id} ${name} ${nameAt}`;

const standNear = ([lon = 0, lat = 0]: Position, [otherLon = 0, otherLat = 0]: Position): boolean =>
  Math.hypot(lon - otherLon, lat - otherLat) < SEEN_TOGETHER;

/** What decides of a name is where its feature lies, not its shape. */
export function tellNames(chart: readonly ChartFeature[]): ChartFeature[] {
  return chart.filter(placeKeyOf).map((feature) => {
    const { geometry, properties } = feature;
    const { _cell_id, OBJNAM, NOBJNM, SCAMIN } = properties;
    const [west, south, east, north] = boxOf(geometry.coordinates);
    const corners = [
      [west, south],
      [east, north],
    ];
    return {
      ...feature,
      geometry: geometry.type === 'Point' ? geometry : { type: 'LineString', coordinates: corners },
      properties: { _cell_id, OBJNAM, NOBJNM, SCAMIN },
    };
  });
}

/** Names of one key that lie near each other are those of one place. */
function placeKeyOf(feature: ChartFeature): string | null {
  const [kind, name] = [KINDS[feature.class], nameOf(feature)];
  return kind && name && feature.properties._label_anchor !== false ? `${kind} ${name}` : null;
}

/** The names of all charts in one layer, each from the coarsest chart that prints it. */
export function placeNames(prints: readonly ChartFeature[]): ChartFeature[] {
  const purposeIn = (feature: ChartFeature) => purposeOf(feature) ?? '6';
  return groupNear(prints, placeKeyOf, PIECES_APART)
    .map((group) => group.toSorted((a, b) => Number(purposeIn(a)) - Number(purposeIn(b)))[0]!)
    .map((feature) => {
      const { class: cls, geometry, nameAt } = feature;
      const purpose = purposeIn(feature);
      const coordinates = nameAt ?? (geometry.type === 'Point' ? geometry.coordinates : []);
      const isWater = KINDS[cls] === 'water';
      return {
        class: 'PLACENAME',
        geometry: { type: 'Point', coordinates },
        properties: {
          _cell_id: feature.properties._cell_id,
          cls,
          name: nameOf(feature),
          min_z: PURPOSE_MINZOOM[purpose],
          tier: Number(purpose) + (isWater ? 1 : 2),
          // The names of coarse charts first, and of each chart those of large things.
          rank: Number(purpose) - extentOf(feature) / WORLD_EXTENT,
        },
      };
    });
}

/** The national spelling where the international one lacks letters. */
function nameOf({ properties: { OBJNAM, NOBJNM } }: ChartFeature): string | null {
  const name = typeof OBJNAM === 'string' ? OBJNAM : '';
  const national = typeof NOBJNM === 'string' ? NOBJNM : '';
  return (name.includes('?') || !name ? national || name : name) || null;
}

const WORLD_EXTENT = 360 * 180;

function extentOf({ geometry }: ChartFeature): number {
  const [west, south, east, north] = boxOf(geometry.coordinates);
  return (east - west) * (north - south);
}
