import type { Feature, Point } from 'geojson';
import {
  type FeatureAttributes,
  parseNumberList,
  readNumber,
} from '../../../portrayal/aids/feature-readers.ts';
import { rhythmFeatureProperties } from '../../../portrayal/aids/lamp-animation.ts';
import { isExtinguished } from '../../../portrayal/aids/light-notation.ts';
import {
  collectLightSectors,
  HORIZON_LAMP_TOKENS,
  type LonLat,
  lampAtBearing,
} from '../../../portrayal/aids/light-sectors.ts';
import { buildSectorGeometry } from '../../../portrayal/aids/sector-geometry.ts';
import { parseSignalSequence } from '../../../portrayal/aids/signal-sequence.ts';
import type { ColourTableName } from '../../../portrayal/catalogue/colour-tables.ts';
import { resolveColourToken } from '../../../portrayal/catalogue/colours.ts';

export interface ChartedLight {
  position: LonLat;
  attributes: FeatureAttributes;
}

const DEFAULT_RANGE_NM = 6;

/** The radius that a sector is drawn with at zoom 14, and its limits, in nautical miles. */
const RADIUS_AT_14 = 0.3;
const SHORTEST_CAP = 0.5;
const DEFAULT_CAP = 2.5;

/** Sectors keep their size on the screen, but never reach farther than the light. */
export function sectorRadiusNm(zoom: number, longestRange: number | null): number {
  const cap = longestRange !== null && longestRange > SHORTEST_CAP ? longestRange : DEFAULT_CAP;
  return Math.min(RADIUS_AT_14 * 2 ** (14 - zoom), cap);
}

/** The sectors of all sectored lights, and for each the lamp that the observer sees. */
export function sectorLightFeatures(
  lights: readonly ChartedLight[],
  view: { zoom: number; observer: LonLat; table: ColourTableName },
): Feature[] {
  const groups = new Map<string, ChartedLight[]>();
  for (const light of lights) {
    const key = positionKey(light.position);
    groups.set(key, [...(groups.get(key) ?? []), light]);
  }
  return [...groups.values()].flatMap((group) => {
    const { position } = group[0]!;
    const sectors = collectLightSectors(distinct(group), view.table);
    if (sectors.length === 0) return [];
    const ranges = sectors.flatMap(({ nominalRange }) => nominalRange ?? []);
    const longest = ranges.length > 0 ? Math.max(...ranges) : null;
    const radius = sectorRadiusNm(view.zoom, longest);
    const burning = group.filter(({ attributes }) => !isExtinguished(attributes));
    const lit = collectLightSectors(distinct(burning), view.table);
    const { visible, hex, sector } = lampAtBearing(lit, view.observer, position, view.table);
    const lampColour = hex ?? '#000000';
    const lamp = point(position, {
      type: 'sector-lamp',
      lampVisible: visible,
      lampColour,
      VALNMR: longest ?? DEFAULT_RANGE_NM,
      ...rhythmOf(sector?.sigseq, sector?.sigper ?? null, [lampColour]),
    });
    return [...buildSectorGeometry(position, sectors, radius).features, lamp];
  });
}

/** A lamp at every all-round light whose rhythm is charted. */
export function rhythmLampFeatures(
  lights: readonly ChartedLight[],
  table: ColourTableName,
): Feature[] {
  const found = new Map<string, Feature>();
  for (const { position, attributes } of lights) {
    const { SECTR1, SIGSEQ, SIGPER, COLOUR, VALNMR } = attributes;
    if (SECTR1 != null || SIGSEQ == null || isExtinguished(attributes)) continue;
    const key = [positionKey(position), SIGSEQ, COLOUR].join();
    if (found.has(key)) continue;
    const charted = parseNumberList(COLOUR).flatMap((code) => HORIZON_LAMP_TOKENS[code] ?? []);
    const tokens = charted.length > 0 ? charted : ['LITYW'];
    const colours = tokens.map((token) => resolveColourToken(token, table));
    const lamp = point(position, {
      type: 'rhythm-lamp',
      lampColour: colours[0],
      VALNMR: readNumber(VALNMR) ?? DEFAULT_RANGE_NM,
      ...rhythmOf(SIGSEQ, readNumber(SIGPER), colours),
    });
    found.set(key, lamp);
  }
  return [...found.values()];
}

/** Which of its phases a lamp is in, by the properties that carry its rhythm. */
export function rhythmPhase(properties: Record<string, unknown>, timeSeconds: number): number {
  const at = timeSeconds % Math.max(Number(properties.rp), 0.001);
  let phase = 1;
  while (phase < Number(properties.rn) && Number(properties[`r${phase}`]) <= at) phase += 1;
  return phase;
}

/** A light whose rhythm can't be read burns steadily. */
function rhythmOf(sigseq: unknown, sigper: number | null, colours: readonly string[]) {
  const rhythm = parseSignalSequence(sigseq, sigper);
  return rhythmFeatureProperties('refusal' in rhythm ? null : rhythm, colours);
}

/** A light near the edge of a tile is in the next tile too. */
function distinct(group: readonly ChartedLight[]): FeatureAttributes[] {
  const byText = new Map(group.map(({ attributes }) => [JSON.stringify(attributes), attributes]));
  return [...byText.values()];
}

const positionKey = ([longitude, latitude]: LonLat): string =>
  `${longitude.toFixed(6)},${latitude.toFixed(6)}`;

const point = (position: LonLat, properties: Record<string, unknown>): Feature<Point> => ({
  type: 'Feature',
  geometry: { type: 'Point', coordinates: [...position] },
  properties,
});
