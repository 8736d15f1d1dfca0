import { describeNavAid } from '../../portrayal/aids/aid-description.ts';
import { type FeatureAttributes, readLnamList } from '../../portrayal/aids/feature-readers.ts';
import { type InspectFeature, lnamOf } from './inspect-feature.ts';
import { inspectKindOf } from './inspect-kinds.ts';

/** What bears a light or another part. */
export interface Structure {
  name: string | null;
  /** A key that all parts of one structure share. */
  key: string;
}

/** The structures by the long names of the parts that they refer to. */
export function nameStructures(features: readonly InspectFeature[]): Map<string, Structure> {
  const structures = new Map<string, Structure>();
  for (const { objectClass, attributes } of features) {
    const parts = partsOf(attributes);
    if (parts.length === 0) continue;
    const aid = describeNavAid(objectClass, attributes);
    const name = aid.fullName ?? (aid.name || null);
    const key = lnamOf(attributes) ?? name;
    if (key === null) continue;
    for (const part of parts) {
      if (!structures.has(part)) structures.set(part, { name, key });
    }
  }
  return structures;
}

const PARTS = new Set(['DAYMAR', 'TOPMAR']);

/**
 * Puts daymarks and topmarks on what bears them, and takes them out of the list. One that nothing
 * near refers to stands for itself.
 */
export function foldStructureParts(
  near: readonly InspectFeature[],
  all: readonly InspectFeature[],
): InspectFeature[] {
  const parts = new Map<string, InspectFeature>();
  for (const feature of all) {
    const lnam = lnamOf(feature.attributes);
    if (lnam !== null && PARTS.has(feature.objectClass) && !parts.has(lnam)) {
      parts.set(lnam, feature);
    }
  }
  const folded = new Set<string>();
  const whole = near.map((feature) => {
    const isAid = inspectKindOf(feature.objectClass) === 'navaid';
    if (!isAid || PARTS.has(feature.objectClass)) return feature;
    const borne = partsOf(feature.attributes).filter((lnam) => parts.has(lnam));
    for (const lnam of borne) folded.add(lnam);
    const attributes = borne.reduce(
      (merged, lnam) => withPart(merged, parts.get(lnam)!),
      feature.attributes,
    );
    return { ...feature, attributes };
  });
  return whole.filter(
    ({ objectClass, attributes }) =>
      !PARTS.has(objectClass) || !folded.has(lnamOf(attributes) ?? ''),
  );
}

const partsOf = ({ LNAM_REFS }: FeatureAttributes): string[] =>
  readLnamList(LNAM_REFS).map((lnam) => lnam.toUpperCase());

/** Under the names by which the description of an aid knows its parts; the first of a sort counts. */
function withPart(aid: FeatureAttributes, part: InspectFeature): FeatureAttributes {
  const { TOPSHP, COLOUR, COLPAT } = part.attributes;
  if (part.objectClass === 'TOPMAR') {
    const hasTopmark = aid.TOPSHP != null || aid._topmark_topshp != null;
    return hasTopmark || TOPSHP == null ? aid : { ...aid, _topmark_topshp: TOPSHP };
  }
  if (aid._daymark_topshp != null || aid._daymark_colour != null) return aid;
  return { ...aid, _daymark_topshp: TOPSHP, _daymark_colour: COLOUR, _daymark_colpat: COLPAT };
}
