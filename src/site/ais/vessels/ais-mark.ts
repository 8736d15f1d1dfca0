import type { VesselClass } from '../../../instruments/ais/ais-report.ts';
import {
  type AisAid,
  type AisTarget,
  isPlaced,
  type PlacedTarget,
} from '../../../instruments/ais/ais-target.ts';
import { aisDistressOf, type DistressMode } from '../../../instruments/ais/distress-beacon.ts';
import { makesWay } from '../../../instruments/ais/encounter.ts';
import type { Staleness } from '../../../instruments/ais/report-age.ts';
import { type AisCategory, aisCategoryOf } from '../../../instruments/ais/vessel-category.ts';
import { normalizeDegrees, type Position } from '../../../lib/geodesy.ts';
import {
  aisVesselAccessibleName,
  aisVesselLabel,
  atonAccessibleName,
  atonTag,
} from '../ais-words.ts';
import type { VesselForm, VesselShape } from './glyph-shapes.ts';

/** How a mark looks, whatever its place and course. */
export type AisLook =
  | { kind: 'vessel'; shape: VesselShape; form: VesselForm; category: AisCategory; stale: boolean }
  | { kind: 'distress'; mode: DistressMode; stale: boolean }
  | { kind: 'aid'; virtual: boolean; offPosition: boolean; stale: boolean };

/** A vessel, beacon or aid on the chart. */
export interface AisMark extends Position {
  /** Of an aid and a vessel that send the same MMSI as well. */
  id: string;
  mmsi: number;
  look: AisLook;
  /** The true direction of the bow; null for what never turns with the chart. */
  heading: number | null;
  label: string | null;
  /** An alarm stands for it. */
  isAlarming: boolean;
  /** What a screen reader says. */
  name: string;
}

export const aisFormOf = (vesselClass: VesselClass): VesselForm =>
  vesselClass === 'A' ? 'ship' : 'craft';

/**
 * The lowest first: aids lie over vessels, then come those for which an alarm stands, and beacons that
 * call for help lie over everything. Otherwise each keeps its place, whoever reported last.
 */
export function planAisMarks(
  targets: readonly AisTarget[],
  aids: readonly AisAid[],
  alarming: ReadonlySet<number> = new Set(),
): AisMark[] {
  const byMmsi = (a: AisMark, b: AisMark) => a.mmsi - b.mmsi;
  const vessels = targets
    .filter(isPlaced)
    .map((target) => vesselMark(target, alarming.has(target.mmsi)))
    .sort(byMmsi);
  const isCalling = ({ look }: AisMark) => look.kind === 'distress' && look.mode === 'active';
  return [
    ...vessels.filter((mark) => !isCalling(mark) && !mark.isAlarming),
    ...aids.map(aidMark).sort(byMmsi),
    ...vessels.filter((mark) => !isCalling(mark) && mark.isAlarming),
    ...vessels.filter(isCalling),
  ];
}

function vesselMark(target: PlacedTarget, isAlarming: boolean): AisMark {
  const { mmsi, latitude, longitude } = target;
  const place = { id: `vessel${mmsi}`, mmsi, latitude, longitude, isAlarming };
  const words = { label: aisVesselLabel(target), name: aisVesselAccessibleName(target) };
  const stale = isStale(target);
  const distress = aisDistressOf(target);
  if (distress)
    return {
      ...place,
      ...words,
      look: { kind: 'distress', mode: distress.mode, stale },
      heading: null,
    };
  const course = !stale && makesWay(target) ? target.cogDegreesTrue : null;
  const look: AisLook = {
    kind: 'vessel',
    shape: course === null ? 'block' : 'hull',
    form: aisFormOf(target.vesselClass),
    category: aisCategoryOf(target.shipType),
    stale,
  };
  return { ...place, ...words, look, heading: normalizeDegrees(course ?? 0) };
}

const aidMark = (aid: AisAid): AisMark => ({
  id: `aid${aid.mmsi}`,
  mmsi: aid.mmsi,
  latitude: aid.latitude,
  longitude: aid.longitude,
  look: {
    kind: 'aid',
    virtual: aid.virtual,
    offPosition: aid.offPosition === true,
    stale: isStale(aid),
  },
  heading: null,
  label: atonTag(aid),
  isAlarming: false,
  name: atonAccessibleName(aid),
});

const isStale = ({ staleness }: { staleness: Staleness }): boolean => staleness === 'stale';
