/*
 * Sums up the charted depth and the seabed at a place from the features found around it. Both
 * summaries take the smallest area that encloses the place as the one that describes it best. The
 * depth adds the nearest sounding, and either summary is null when the features have nothing to
 * tell.
 */
import { readNumber } from '../../portrayal/aids/feature-readers.ts';
import { chartedWords, firstWord } from './charted-words.ts';
import type { InspectFeature } from './inspect-feature.ts';

/** How deep a chart says the water is, in metres; above 0 below chart datum. */
export interface ChartedDepth {
  shallowest: number | null;
  deepest: number | null;
  sounding: { depth: number; distanceMetres: number } | null;
}

export interface Seabed {
  surfaces: readonly string[];
  qualifier: string | null;
}

/** A sounding farther away says nothing of this place. */
const SOUNDING_WITHIN_M = 250;

/** From the depth area around the place and the nearest sounding; null without either. */
export function summariseChartedDepth(features: readonly InspectFeature[]): ChartedDepth | null {
  // Depth areas and dredged areas compete on size alone; neither class goes before the other.
  const area = smallestAround(features, ['DEPARE', 'DRGARE'])?.attributes;
  const [shallowest, deepest] = [readNumber(area?.DRVAL1), readNumber(area?.DRVAL2)];
  const [sounding = null] = features
    .filter(({ objectClass }) => objectClass === 'SOUNDG')
    .flatMap(({ attributes, distanceMetres }) => {
      // Soundings without a readable depth drop out before the nearest is chosen, so they can't
      // hide one farther off that has a depth.
      const depth = readNumber(attributes.DEPTH);
      return depth === null ? [] : [{ depth, distanceMetres }];
    })
    .filter(({ distanceMetres }) => distanceMetres <= SOUNDING_WITHIN_M)
    .sort((one, other) => one.distanceMetres - other.distanceMetres);
  // Compared with null because 0 is a depth too, and one number alone is enough.
  const hasDepth = shallowest !== null || deepest !== null || sounding !== null;
  return hasDepth ? { shallowest, deepest, sounding } : null;
}

export function summariseSeabed(features: readonly InspectFeature[]): Seabed | null {
  // Filtered first, so that a small seabed area without a nature gives way to a larger one that
  // names it.
  const natures = features.filter(({ attributes }) => firstWord(attributes, 'NATSUR') !== null);
  const area = smallestAround(natures, ['SBDARE'])?.attributes;
  if (!area) return null;
  return { surfaces: chartedWords(area, 'NATSUR'), qualifier: firstWord(area, 'NATQUA') };
}

function smallestAround(
  features: readonly InspectFeature[],
  classes: readonly string[],
): InspectFeature | undefined {
  // The filter makes a new array, so the sort leaves the caller's order alone.
  return features
    .filter(({ objectClass, areaAround }) => areaAround !== null && classes.includes(objectClass))
    .sort((one, other) => one.areaAround! - other.areaAround!)[0];
}
