/*
 * Gathers lights that share a place and a rhythm, and makes one section of each group.
 * groupLights() comes first and needs the structures to know which lights stand together;
 * buildLightGroupSection() then describes one member with the colours of all and adds notation,
 * rhythm and sectors. Sector rows from overlapping charts are merged by dedupeSectorRows(). A
 * group has at least one light, and the section builder relies on that.
 */
import {
  type FeatureAttributes,
  parseCodeList,
  readNumber,
  readText,
} from '../../portrayal/aids/feature-readers.ts';
import {
  colourAbbrevString,
  colourNameOf,
  lampClassesOf,
  lampClassOf,
} from '../../portrayal/aids/light-colours.ts';
import { describeLight } from '../../portrayal/aids/light-notation.ts';
import { isObscured, sectorLimits } from '../../portrayal/aids/light-sectors.ts';
import { discloseLightRhythm } from '../../portrayal/aids/rhythm-disclosure.ts';
import { type InspectFeature, lnamOf } from './inspect-feature.ts';
import {
  buildNavAidSection,
  type InspectSection,
  type InspectSectorRow,
} from './inspect-sections.ts';
import type { Structure } from './structure-parts.ts';

/** Charted lights that a mariner sees as one: the sectors of a sector light, for example. */
export interface LightGroup {
  /**
   * Never empty, and ordered by the first colour code of each light.
   */
  lights: readonly InspectFeature[];
  /** What the structure that bears them is called. */
  structureName: string | null;
}

/** Lights belong together that stand on one structure, or in one place, and have one rhythm. */
export function groupLights(
  lights: readonly InspectFeature[],
  structures: ReadonlyMap<string, Structure>,
): LightGroup[] {
  const groups = new Map<string, InspectFeature[]>();
  // A light without an identifier looks up an empty key.
  const structureOf = ({ attributes }: InspectFeature) => structures.get(lnamOf(attributes) ?? '');
  for (const [index, light] of lights.entries()) {
    // Five decimals are about a metre of latitude, so tiny differences in position don't part
    // lights.
    const place = light.at && [light.at.lat, light.at.lon].map((degrees) => degrees.toFixed(5));
    // A known structure goes before the position, so its lights stay together even when charted
    // slightly apart. A light with neither gets its index, which keeps it alone.
    const anchor = structureOf(light)?.key ?? place?.join() ?? index;
    const { LITCHR, SIGGRP, SIGPER } = light.attributes;
    // The rhythm is part of the key: two lights on one tower with different periods make two
    // groups.
    const key = JSON.stringify([anchor, ...[LITCHR, SIGGRP, SIGPER].map(rhythmText)]);
    groups.set(key, [...(groups.get(key) ?? []), light]);
  }
  return [...groups.values()].map((members) => ({
    lights: members.toSorted((one, other) => firstColour(one) - firstColour(other)),
    structureName: members.map(structureOf).find((structure) => structure?.name)?.name ?? null,
  }));
}

/**
 * A missing group and an empty "()" mean the same here, and must give the same key.
 */
const rhythmText = (value: unknown): string => {
  const text = readText(value) ?? '';
  return text === '()' ? '' : text;
};

/**
 * Lights without a colour go last.
 */
const firstColour = ({ attributes }: InspectFeature): number =>
  parseCodeList(attributes.COLOUR)[0] ?? Number.POSITIVE_INFINITY;

export function buildLightGroupSection({ lights, structureName }: LightGroup): InspectSection {
  const rhythmOf = ({ attributes }: InspectFeature) =>
    discloseLightRhythm(attributes, lampClassesOf(parseCodeList(attributes.COLOUR)));
  // Prefers a member whose rhythm can be played. The fallback to the first light needs a group
  // that isn't empty.
  const shown = lights.find((light) => rhythmOf(light).kind === 'animated') ?? lights[0]!;
  // Each code once, in the order of the lights: codes 1, 3 and 1 give 1 and 3.
  const colours = [
    ...new Set(lights.flatMap(({ attributes }) => parseCodeList(attributes.COLOUR))),
  ];
  // Several lights are described as one with all their colours; a single light keeps its COLOUR as
  // charted. The rhythm below still comes from the shown light's own colours.
  const attributes: FeatureAttributes = {
    ...shown.attributes,
    ...(lights.length > 1 && { COLOUR: JSON.stringify(colours) }),
  };
  const aid = buildNavAidSection({ ...shown, attributes });
  // Lights without sector limits add no row, and without any row the section has no sectors at
  // all.
  const sectors = dedupeSectorRows(lights.flatMap((light) => sectorOf(light.attributes) ?? []));
  return {
    ...aid,
    title: aid.title ?? structureName,
    distanceMetres: Math.min(...lights.map(({ distanceMetres }) => distanceMetres)),
    light: {
      notation: describeLight(attributes) || null,
      notationInFeet: describeLight(attributes, { units: 'feet' }) || null,
      rhythm: rhythmOf(shown),
      colours: colourAbbrevString(colours),
    },
    ...(sectors.length > 0 && { sectors }),
  };
}

function sectorOf(light: FeatureAttributes): InspectSectorRow | null {
  const limits = sectorLimits(light);
  const [code] = parseCodeList(light.COLOUR);
  return (
    limits && {
      ...limits,
      lamp: code === undefined ? null : lampClassOf(code),
      colour: code === undefined ? null : colourNameOf(code),
      rangeNm: readNumber(light.VALNMR),
      isObscured: isObscured(light),
    }
  );
}

/** One sector in two charts is one, also where only one of them tells its range. */
export function dedupeSectorRows(sectors: readonly InspectSectorRow[]): InspectSectorRow[] {
  // Holds copies, because a missing range is written into them below and the caller's rows must
  // not change.
  const kept: InspectSectorRow[] = [];
  for (const sector of sectors) {
    // An unknown range matches any: null and 15 make one row with 15, while 15 and 12 stay two
    // rows.
    const same = kept.find(
      ({ start, end, colour, rangeNm, isObscured: isHidden }) =>
        start === sector.start &&
        end === sector.end &&
        colour === sector.colour &&
        isHidden === sector.isObscured &&
        (rangeNm === null || sector.rangeNm === null || rangeNm === sector.rangeNm),
    );
    if (same) same.rangeNm ??= sector.rangeNm;
    else kept.push({ ...sector });
  }
  // An unknown range counts as the farthest, so it comes last among rows with the same limits.
  const rangeOf = ({ rangeNm }: InspectSectorRow) => rangeNm ?? Number.POSITIVE_INFINITY;
  return kept.sort(
    (one, other) =>
      one.start - other.start || one.end - other.end || (rangeOf(one) < rangeOf(other) ? -1 : 1),
  );
}
