import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { resolveColourToken } from '../catalogue/colours.ts';
import {
  type FeatureAttributes,
  firstListCode,
  parseNumberList,
  readNumber,
  readText,
} from './feature-readers.ts';
import { LIGHT_COLOURS } from './light-colours.ts';
import { shortLightCharacteristic } from './light-notation.ts';
import { type SectorArcToken, sectorArcToken } from './sector-arc-colours.ts';

/** Longitude and latitude in degrees. */
export type LonLat = readonly [longitude: number, latitude: number];

/**
 * One arc of a light. Its limits are the true bearings on which an observer sees the light,
 * clockwise from start to end; equal limits mean all round.
 */
export interface LightSector {
  sectorStart: number;
  sectorEnd: number;
  colour: string;
  colourHex: string;
  notation: string;
  /** Nautical miles. */
  nominalRange: number | null;
  colourCodes: number[];
  arcColourToken: SectorArcToken;
  arcColourHex: string;
  obscured: boolean;
  sigseq: string | null;
  /** Seconds. */
  sigper: number | null;
  /** Made from an all-round light, to fill a gap between sectors. */
  allRound?: true;
}

export interface SectorGap {
  start: number;
  end: number;
}

/** LITVIS faint, obscured, partially obscured. */
export const OBSCURING_VISIBILITY: readonly number[] = [3, 7, 8];

export const isObscured = ({ LITVIS }: FeatureAttributes): boolean =>
  parseNumberList(LITVIS).some((code) => OBSCURING_VISIBILITY.includes(code));

export const MIN_SECTOR_GAP_DEGREES = 0.05;

/** The colour of the lamp that an observer sees, by the first COLOUR code of the sector. */
export const HORIZON_LAMP_TOKENS: Readonly<Record<number, string>> = {
  1: 'LITWT',
  3: 'LITRD',
  4: 'LITGN',
  5: 'LITBL',
  6: 'LITYW',
  11: 'LITOR',
};

/** The sector that a light's attributes describe; null for an all-round light of unknown colour. */
export function readLightSector(
  values: FeatureAttributes,
  start: number,
  end: number,
  table: ColourTableName,
  allRound: boolean,
): LightSector | null {
  const colourCodes = parseNumberList(values.COLOUR);
  const known = colourCodes.map((code) => LIGHT_COLOURS[code]).find((colour) => colour);
  if (allRound && !known) return null;
  const obscured = isObscured(values);
  const characteristic = shortLightCharacteristic(values);
  const arcColourToken = sectorArcToken(colourCodes, obscured);
  return {
    sectorStart: start,
    sectorEnd: end,
    colour: known?.name ?? 'White',
    colourHex: known?.hex ?? '#ffffff',
    notation: obscured && characteristic ? `${characteristic} (obsc)` : characteristic,
    nominalRange: positive(values.VALNMR),
    colourCodes,
    arcColourToken,
    arcColourHex: resolveColourToken(arcColourToken, table),
    obscured,
    sigseq: readText(values.SIGSEQ),
    sigper: positive(values.SIGPER),
    ...(allRound && { allRound }),
  };
}

/**
 * The sectors of all the lights at one position, given by their attributes. All-round lights there
 * fill the arcs that no sector covers.
 */
export function collectLightSectors(
  lights: readonly FeatureAttributes[],
  table: ColourTableName = 'DAY',
): LightSector[] {
  const sectors = lights.flatMap((light) => {
    const limits = sectorLimits(light);
    return limits ? (readLightSector(light, limits.start, limits.end, table, false) ?? []) : [];
  });
  if (sectors.length === 0) return [];
  const gaps = unlitSectorGaps(sectors);
  const fills = lights
    .filter(isAllRound)
    .flatMap((light) =>
      gaps.flatMap(({ start, end }) => readLightSector(light, start, end, table, true) ?? []),
    );
  return [...sectors, ...fills];
}

/** The limits of a sectored light, or null when one of them is missing. */
export function sectorLimits(light: FeatureAttributes): SectorGap | null {
  const start = readNumber(light.SECTR1);
  const end = readNumber(light.SECTR2);
  return start === null || end === null ? null : { start, end };
}

function isAllRound({ SECTR1, SECTR2, COLOUR }: FeatureAttributes): boolean {
  return readText(SECTR1) === null && readText(SECTR2) === null && firstListCode(COLOUR) !== null;
}

/** The arcs of the horizon that no sector covers. One that passes north begins above its end. */
export function unlitSectorGaps(
  sectors: readonly Pick<LightSector, 'sectorStart' | 'sectorEnd'>[],
): SectorGap[] {
  if (sectors.length === 0) return [{ start: 0, end: 0 }];
  const covered: SectorGap[] = [];
  for (const { sectorStart, sectorEnd } of sectors) {
    const start = normaliseBearing(sectorStart);
    const end = start + sectorSpan(sectorStart, sectorEnd);
    if (end - start >= 360) return [];
    covered.push({ start, end: Math.min(end, 360) });
    if (end > 360) covered.push({ start: 0, end: end - 360 });
  }
  const gaps: SectorGap[] = [];
  let lit = 0;
  for (const { start, end } of covered.toSorted((a, b) => a.start - b.start)) {
    if (start > lit) gaps.push({ start: lit, end: start });
    lit = Math.max(lit, end);
  }
  if (lit < 360) gaps.push({ start: lit, end: 360 });

  const first = gaps[0];
  const last = gaps.at(-1);
  const passesNorth = gaps.length > 1 && first?.start === 0 && last?.end === 360;
  const plain = passesNorth ? gaps.slice(1, -1) : gaps;
  const wide = plain.filter(({ start, end }) => end - start >= MIN_SECTOR_GAP_DEGREES);
  const joined = passesNorth && first && last ? [{ start: last.start, end: first.end }] : [];
  return [...wide, ...joined].map(({ start, end }) => ({ start, end: normaliseBearing(end) }));
}

/** Whether a bearing lies in a sector; its start belongs to it, its end to the next one. */
export function bearingInSector(bearing: number, start: number, end: number): boolean {
  const fromStart = normaliseBearing(normaliseBearing(bearing) - normaliseBearing(start));
  return fromStart < sectorSpan(start, end);
}

/** The sector in which an observer sees a light. */
export function sectorAtBearing(
  sectors: readonly LightSector[],
  observer: LonLat,
  light: LonLat,
): LightSector | null {
  const bearing = trueBearing(observer, light);
  const holds = (sector: LightSector) =>
    bearingInSector(bearing, sector.sectorStart, sector.sectorEnd);
  return sectors.find(holds) ?? null;
}

export type ObservedLamp =
  | { visible: true; hex: string; sector: LightSector }
  | { visible: false; hex: null; sector: LightSector | null };

/** The lamp that an observer sees, in the colour of its sector. */
export function lampAtBearing(
  sectors: readonly LightSector[],
  observer: LonLat,
  light: LonLat,
  table: ColourTableName = 'DAY',
): ObservedLamp {
  const sector = sectorAtBearing(sectors, observer, light);
  if (!sector || sector.obscured) return { visible: false, hex: null, sector };
  const token = HORIZON_LAMP_TOKENS[sector.colourCodes[0] ?? 0] ?? 'LITYW';
  return { visible: true, hex: resolveColourToken(token, table), sector };
}

export function reciprocalBearing(bearing: number): number {
  return normaliseBearing(bearing + 180);
}

/** Degrees clockwise from start to end, above 0 and at most 360. */
export function sectorSpan(start: number, end: number): number {
  const span = normaliseBearing(end) - normaliseBearing(start);
  return span > 0 ? span : span + 360;
}

/** A bearing in [0, 360). */
function normaliseBearing(degrees: number): number {
  return ((degrees % 360) + 360) % 360;
}

/** The bearing on which the great circle to another position begins. */
function trueBearing(from: LonLat, to: LonLat): number {
  const [fromLatitude, toLatitude] = [radians(from[1]), radians(to[1])];
  const east = radians(to[0] - from[0]);
  const y = Math.sin(east) * Math.cos(toLatitude);
  const x =
    Math.cos(fromLatitude) * Math.sin(toLatitude) -
    Math.sin(fromLatitude) * Math.cos(toLatitude) * Math.cos(east);
  return normaliseBearing((Math.atan2(y, x) * 180) / Math.PI);
}

function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}

function positive(value: unknown): number | null {
  const number = readNumber(value);
  return number !== null && number > 0 ? number : null;
}
