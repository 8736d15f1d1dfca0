import type { Geometry } from 'geojson';
import {
  BUOY_BEACON_CLASSES,
  STRUCTURE_PART_CLASSES,
} from '../../../../portrayal/aids/aid-classes.ts';
import {
  type FeatureAttributes,
  pickLinkedFeature,
  readText,
} from '../../../../portrayal/aids/feature-readers.ts';
import { copyLightAttributes } from '../../../../portrayal/aids/light-notation.ts';
import type { LonLat } from '../../../../portrayal/aids/light-sectors.ts';
import { findNearbyName } from '../../../../portrayal/words/nearby-names.ts';

/** A charted feature near the place that was asked about. */
export interface ChartedFeature {
  objectClass: string;
  properties: FeatureAttributes;
  geometry: Geometry;
}

/** Areas have names too, but no aid is called after the water around it. */
const NAMED_AREAS = new Set([
  'SEAARE',
  'LNDARE',
  'DEPARE',
  'DRGARE',
  'LAKARE',
  'RESARE',
  'ACHARE',
  'FAIRWY',
  'TSSLPT',
  'TESARE',
  'MIPARE',
  'PRCARE',
]);

/**
 * The attributes of an aid with those of the parts around it: the chart holds a buoy, its light, its
 * topmark and its name as features of their own.
 */
export function completeAid(
  objectClass: string,
  properties: FeatureAttributes,
  at: LonLat,
  around: readonly ChartedFeature[],
  query: (objectClass: string) => readonly { properties: FeatureAttributes; geometry: Geometry }[],
): FeatureAttributes {
  const aid: Record<string, unknown> = { ...properties };
  const isPart = STRUCTURE_PART_CLASSES.has(objectClass);
  const distanceOf = (feature: ChartedFeature) => squareDistance(feature.geometry, at);
  const ofClass = (wanted: string) => around.filter((feature) => feature.objectClass === wanted);

  if (isPart) {
    const structure = findStructure(objectClass, around);
    for (const name of ['OBJNAM', 'COLOUR', 'RETRFL', 'TOPSHP']) {
      aid[name] ??= structure?.properties[name];
    }
    if (readText(aid.OBJNAM) === null) {
      const clickedLnam = typeof aid.LNAM === 'string' ? aid.LNAM : null;
      const near = findNearbyName(query, at, { excludeLayer: objectClass, clickedLnam });
      if (near) aid.OBJNAM = near.objnam;
    }
  }
  if (aid.LITCHR == null) {
    const lights = ofClass('LIGHTS')
      .filter((light) => light.properties.LITCHR != null)
      .sort((a, b) => distanceOf(a) - distanceOf(b));
    const isAllRound = (light: ChartedFeature) =>
      light.properties.SECTR1 == null && light.properties.SECTR2 == null;
    copyLight(aid, (lights.find(isAllRound) ?? lights[0])?.properties);
  }
  if (aid.TOPSHP == null && aid._topmark_topshp == null) {
    const topmarks = ofClass('TOPMAR').filter((topmark) => topmark.properties.TOPSHP != null);
    copy(aid, pickLinkedFeature(aid, topmarks, distanceOf)?.properties, { TOPSHP: 'TOPSHP' });
  }
  if (!isPart && aid._daymark_topshp == null && aid._daymark_colour == null) {
    copy(aid, pickLinkedFeature(aid, ofClass('DAYMAR'), distanceOf)?.properties, {
      TOPSHP: '_daymark_topshp',
      COLOUR: '_daymark_colour',
      COLPAT: '_daymark_colpat',
    });
  }
  return aid;
}

/** What carries a light, a fog signal or another part, as far as its name tells. */
function findStructure(
  objectClass: string,
  around: readonly ChartedFeature[],
): ChartedFeature | undefined {
  const named = around.filter(
    (feature) =>
      feature.objectClass !== objectClass && readText(feature.properties.OBJNAM) !== null,
  );
  return (
    named.find((feature) => STRUCTURE_PART_CLASSES.has(feature.objectClass)) ??
    named.find((feature) => BUOY_BEACON_CLASSES.includes(feature.objectClass)) ??
    named.find((feature) => !NAMED_AREAS.has(feature.objectClass))
  );
}

function copyLight(aid: Record<string, unknown>, light: FeatureAttributes | undefined): void {
  if (!light) return;
  aid.LITCHR = light.LITCHR;
  aid.SIGPER ??= light.SIGPER;
  aid.SIGGRP ??= light.SIGGRP;
  copy(aid, light, { COLOUR: 'LIGHT_COLOUR', CATLIT: 'CATLIT' });
  copyLightAttributes(aid, light);
}

function copy(
  target: Record<string, unknown>,
  source: FeatureAttributes | undefined,
  names: Readonly<Record<string, string>>,
): void {
  for (const [from, to] of Object.entries(names)) {
    if (source?.[from] != null) target[to] = source[from];
  }
}

function squareDistance(geometry: Geometry, [longitude, latitude]: LonLat): number {
  if (geometry.type !== 'Point') return Number.POSITIVE_INFINITY;
  const [x = 0, y = 0] = geometry.coordinates;
  return (x - longitude) ** 2 + (y - latitude) ** 2;
}
