import { parseCodeList, readNumber } from '../../src/portrayal/aids/feature-readers.ts';
import { lightColourLetters } from '../../src/portrayal/aids/light-notation.ts';
import type { ChartFeature } from '../feature-files.ts';

/**
 * Charts hold a light once for each of its sectors, but write it once: "Fl WR 5s 13m 16/11M". So each
 * sector is told what the light shows all round, and how far that reaches.
 */
export function noteWholeLights(features: readonly ChartFeature[]): ChartFeature[] {
  const lights = new Map<string, ChartFeature[]>();
  for (const feature of features) {
    const light = lightOf(feature);
    if (light !== null) lights.set(light, [...(lights.get(light) ?? []), feature]);
  }
  return features.map((feature) => {
    const sectors = lights.get(lightOf(feature) ?? '') ?? [];
    if (sectors.length < 2) return feature;
    const COLOUR = sectors.flatMap(({ properties }) => parseCodeList(properties.COLOUR));
    const whole = {
      _sectorColours: lightColourLetters({ COLOUR }),
      _sectorRange: rangeOf(sectors),
    };
    const isWritten = feature === sectors[0];
    const marks = { ...whole, ...(!isWritten && { _label_anchor: false }) };
    return { ...feature, properties: { ...feature.properties, ...marks } };
  });
}

/** What the sectors of one light have in common; null for all else. */
function lightOf({ class: name, geometry, properties }: ChartFeature): string | null {
  const { _cell_id, SECTR1, LITCHR, SIGGRP, SIGPER } = properties;
  if (name !== 'LIGHTS' || SECTR1 === undefined) return null;
  return JSON.stringify([_cell_id, geometry.coordinates, LITCHR, SIGGRP, SIGPER]);
}

/** Two ranges as "16/11M"; of more, the greatest and the least: "16-8M". */
function rangeOf(sectors: readonly ChartFeature[]): string {
  const miles = sectors.flatMap(({ properties }) => readNumber(properties.VALNMR) ?? []);
  const ranges = [...new Set(miles)].sort((a, b) => b - a);
  if (ranges.length === 0) return '';
  return `${ranges.length > 2 ? `${ranges[0]}-${ranges.at(-1)}` : ranges.join('/')}M`;
}
