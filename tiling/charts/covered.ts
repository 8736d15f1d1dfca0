import { AID_CLASSES } from '../../src/portrayal/style/class-sets.ts';
import {
  type NavigationalPurpose,
  purposeMinZoom,
} from '../../src/portrayal/style/navigational-purposes.ts';
import { boxOf, overlap } from '../boxes.ts';
import { type ChartFeature, DEEPEST } from '../feature-files.ts';
import { purposeOf } from '../purposes.ts';
import { type Coverage, extentOf } from './coverage.ts';
import { findHolders, isAid, type OtherHolders, takeoverZoom } from './held-aids.ts';
import { covers, partGeometry } from './part-geometry.ts';

/** They describe the chart, not the sea. */
const META_CLASS = /^M_/;
/** Coarse land lies under the finer charts whole, so that no gap opens at their edge. */
const UNCUT_CLASSES = new Set(['LNDARE']);

const GROUND_CLASSES = new Set(['LNDARE', 'DEPARE', 'UNSARE', 'LAKARE', 'DRGARE', 'SEAARE']);
/** Approach charts and all finer ones. */
const DETAILED_FROM: NavigationalPurpose = '4';

/**
 * Tells of each feature whether finer charts cover it, which take its place once they are drawn, and
 * of detailed ground whether no coarser chart shows it from afar.
 */
export function markCovered(
  features: readonly ChartFeature[],
  /** Coarse charts first. */
  coverage: readonly Coverage[],
): ChartFeature[] {
  const holdersOf = findHolders(features, coverage);
  const layers = layersOf(coverage);
  return features.flatMap((feature) => {
    const purpose = purposeOf(feature);
    if (purpose === null || META_CLASS.test(feature.class)) return [feature];
    if (isAid(feature)) return [markAid(feature, purpose, holdersOf(feature))];
    const around = layers.flatMap((charts) => coversOf(feature, charts));
    const finer = around.filter((chart) => chart.purpose > purpose);
    const marked = markGivingWay(feature, finer);
    if (purpose < DETAILED_FROM) return marked;
    const coarser = around.filter((chart) => chart.purpose < purpose);
    return marked.flatMap((part) => markLone(part, coarser));
  });
}

/** Charts of one purpose, none of which lies over another of them. */
function layersOf(coverage: readonly Coverage[]): Coverage[][] {
  const layers: Coverage[][] = [];
  for (const chart of coverage) {
    const isFree = (layer: Coverage[]) =>
      layer[0]!.purpose === chart.purpose && !layer.some(({ box }) => overlap(box, chart.box));
    const layer = layers.find(isFree);
    if (layer) layer.push(chart);
    else layers.push([chart]);
  }
  return layers;
}

/** A wide area is cut by all charts of a layer at once: one after another, each cut takes longer. */
function coversOf({ geometry }: ChartFeature, layer: readonly Coverage[]): readonly Coverage[] {
  const box = boxOf(geometry.coordinates);
  const charts = layer.filter((chart) => overlap(chart.box, box));
  const [first] = charts;
  const isArea = geometry.type === 'Polygon' || geometry.type === 'MultiPolygon';
  if (!first || !isArea || charts.length === 1) return charts;
  return [{ purpose: first.purpose, ...extentOf(charts.flatMap(({ rings }) => rings)) }];
}

/**
 * An aid gives way to a finer chart that holds it, too, but for its mark: from some zoom on its name, its
 * answer, its sectors and its lamp are those of that chart. One that only the coarser holds keeps them.
 */
function markAid(
  aid: ChartFeature,
  purpose: NavigationalPurpose,
  { isOnCoarser, finer }: OtherHolders,
): ChartFeature {
  const marked = finer ? withMarks(aid, { _dominated_by_min: Number(finer) }) : aid;
  if (!AID_CLASSES.has(aid.class)) return marked;
  const told = withMarks(marked, { _told_until: finer ? takeoverZoom(aid, finer) : DEEPEST });
  // Other lights shine from afar, whatever their chart.
  return isOnCoarser ? inZooms(told, takeoverZoom(aid, purpose)) : told;
}

/** What is covered only partly stays whole until then, or the cut would show as a line. */
export function markGivingWay(feature: ChartFeature, finer: readonly Coverage[]): ChartFeature[] {
  const covered = (part: ChartFeature, { purpose }: Coverage) =>
    withMarks(part, { _dominated_by_min: Number(purpose) });
  if (UNCUT_CLASSES.has(feature.class)) {
    // The feature stays; only its name gives way to that of the finer chart.
    const { nameAt } = feature;
    const cover = nameAt && finer.find((chart) => covers(chart, nameAt));
    return [cover ? covered(feature, cover) : feature];
  }
  const stages: ChartFeature[] = [];
  let left = feature;
  let from = 0;
  for (const chart of finer) {
    const { within, beyond } = partFeature(left, chart);
    if (!within) continue;
    if (!beyond) return [...stages, inZooms(covered(left, chart), from)];
    const takenOverAt = purposeMinZoom(chart.purpose);
    if (takenOverAt > from) stages.push(inZooms(left, from, takenOverAt - 1));
    stages.push(inZooms(covered(within, chart), takenOverAt));
    left = beyond;
    from = takenOverAt;
  }
  return [...stages, inZooms(left, from)];
}

function inZooms(feature: ChartFeature, from: number, to = DEEPEST): ChartFeature {
  return from === 0 && to === DEEPEST ? feature : { ...feature, zooms: { from, to } };
}

function markLone(feature: ChartFeature, coarser: readonly Coverage[]): ChartFeature[] {
  const isShore = feature.class === 'COALNE';
  if (!isShore && !GROUND_CLASSES.has(feature.class)) return [feature];
  const shownFromAfar: ChartFeature[] = [];
  let lone: ChartFeature | null = feature;
  for (const chart of coarser) {
    const { within, beyond }: Parts = partFeature(lone, chart);
    if (within) shownFromAfar.push(within);
    if (!beyond) return [feature];
    lone = beyond;
  }
  const mark = isShore ? { _terminal_shore: true } : { _terminal_fill: true };
  return [withMarks(lone, mark), ...shownFromAfar];
}

interface Parts {
  within: ChartFeature | null;
  beyond: ChartFeature | null;
}

function partFeature(feature: ChartFeature, chart: Coverage): Parts {
  const { within, beyond } = partGeometry(feature.geometry, chart);
  const isNamedWithin = feature.nameAt !== undefined && covers(chart, feature.nameAt);
  return {
    within: within && partOf(feature, within, isNamedWithin),
    beyond: beyond && partOf(feature, beyond, !isNamedWithin),
  };
}

/** When a feature is cut, only one part keeps its name. */
function partOf(
  feature: ChartFeature,
  geometry: ChartFeature['geometry'],
  isNamed: boolean,
): ChartFeature {
  if (geometry === feature.geometry) return feature;
  const part = { ...feature, geometry };
  return isNamed || !feature.nameAt ? part : unnamed(part);
}

export function unnamed(feature: ChartFeature): ChartFeature {
  const { nameAt, ...rest } = feature;
  return withMarks(rest, { _label_anchor: false });
}

function withMarks(feature: ChartFeature, marks: Record<string, unknown>): ChartFeature {
  return { ...feature, properties: { ...feature.properties, ...marks } };
}
