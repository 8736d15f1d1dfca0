import { attributeValueEntries } from '../catalogue/attribute-abbreviations.ts';
import { attributeValueNames } from '../catalogue/attribute-names.ts';
import { AID_CLASS_NAMES } from './aid-classes.ts';
import { type Dayboard, fogSignalCodeFromText, navAidNumberLabel } from './aid-words.ts';
import { listedNames } from './attribute-readings.ts';
import {
  type FeatureAttributes,
  firstListCode,
  parseCodeList,
  parseSignalGroup,
  readNumber,
  readText,
} from './feature-readers.ts';
import { LIGHT_COLOURS } from './light-colours.ts';
import { describeLight, type HeightUnits, lightAttributesOf } from './light-notation.ts';
import { type LightSector, type LonLat, readLightSector, sectorLimits } from './light-sectors.ts';

/** One aid to navigation in words and figures; what the chart does not say is null. */
export interface NavAidDescription {
  /** The chart label, such as `R "4"`, or the full name. */
  name: string;
  /** The full name, where it differs from `name`. */
  fullName: string | null;
  type: string;
  /** The object class. */
  layerName: string;
  colour: string | null;
  colourHex: string;
  colourHexList: string[];
  lightColourHex: string;
  shape: string | null;
  topmark: string | null;
  topmarkMeaning: string | null;
  dayboard: Dayboard | null;
  colourPattern: string | null;
  construction: string | null;
  /** Abbreviated, such as "Fl". */
  lightCharacter: string | null;
  lightCharacterFull: string | null;
  /** Seconds. */
  period: number | null;
  group: number[] | null;
  sigseq: string | null;
  fogSignal: string | null;
  fogSignalAbbr: string | null;
  radarReflector: boolean;
  /** Metres. */
  depth: number | null;
  status: string | null;
  markingSystem: string | null;
  category: string | null;
  information: string | null;
  notation: string;
  coordinates: LonLat | null;
  sectors: LightSector[];
  orientation: number | null;
  isDirectional: boolean;
  isSectorLight: boolean;
}

const DIRECTIONAL_FUNCTION = 1;

const CARDINAL_TOPMARKS: Readonly<Record<number, string>> = {
  10: 'West cardinal — pass to the west',
  11: 'East cardinal — pass to the east',
  13: 'North cardinal — pass to the north',
  14: 'South cardinal — pass to the south',
};

/** The topmarks by TOPSHP code and the kind of buoy or beacon. */
const MARK_TOPMARKS: Readonly<Record<string, string>> = {
  '1 LAT': 'Starboard-hand mark',
  '5 LAT': 'Port-hand mark',
  '3 SAW': 'Safe water — navigable water all around',
  '4 ISD': 'Isolated danger — danger of limited extent',
  '7 SPP': 'Special-purpose mark',
};

/** What a topmark tells the mariner; cardinal topmarks speak for themselves on any aid. */
export function topmarkMeaning(topshp: number | null, classAcronym: string): string | null {
  if (topshp === null) return null;
  const kind = /^(?:BOY|BCN)(\w+)$/.exec(classAcronym)?.[1];
  return CARDINAL_TOPMARKS[topshp] ?? MARK_TOPMARKS[`${topshp} ${kind}`] ?? null;
}

/**
 * Describes an aid from its own attributes and those of linked parts that the tiles or the caller
 * have put on it (`_topmark_…`, `_daymark_…`, `LIGHT_…`).
 */
export function describeNavAid(
  classAcronym: string,
  values: FeatureAttributes,
  position: LonLat | null = null,
  { units }: { units?: HeightUnits } = {},
): NavAidDescription {
  const isDaymark = classAcronym === 'DAYMAR';
  const fullName = readText(values.OBJNAM) ?? readText(values.NOBJNM) ?? '';
  const colourCode = chartedCode(values.COLOUR);
  const name = navAidNumberLabel(fullName, colourCode);
  const colourHex = displayHex(colourCode);
  const lightCodes = parseCodeList(values.LIGHT_COLOUR ?? values.COLOUR);
  const colourHexList = lightCodes.length > 0 ? lightCodes.map(displayHex) : [colourHex];
  const topmark = isDaymark
    ? null
    : (chartedCode(values.TOPSHP) ?? chartedCode(values._topmark_topshp));
  const character = LIGHT_CHARACTERS[chartedCode(values.LITCHR) ?? 0];
  const fogSignal = FOG_SIGNALS[soundSignalCode(values) ?? 0];
  const notation = describeLight(lightAttributesOf(classAcronym, values), { units });
  const limits = sectorLimits(values);
  const sector = limits && readLightSector(values, limits.start, limits.end, 'DAY', false);
  return {
    name,
    fullName: fullName === name ? null : fullName,
    type:
      nameOfCode('CATMOR', chartedCode(values.CATMOR)) ??
      AID_CLASS_NAMES[classAcronym] ??
      classAcronym,
    layerName: classAcronym,
    colour: listedNames('COLOUR', values.COLOUR),
    colourHex,
    colourHexList,
    lightColourHex: colourHexList[0] ?? colourHex,
    shape: shapeOf(values, isDaymark),
    topmark: nameOfCode('TOPSHP', topmark),
    topmarkMeaning: topmarkMeaning(topmark, classAcronym),
    dayboard: isDaymark ? null : linkedDayboard(values),
    colourPattern: listedNames('COLPAT', values.COLPAT),
    construction: listedNames('NATCON', values.NATCON),
    lightCharacter: character?.abbr ?? null,
    lightCharacterFull: character?.name ?? null,
    period: readNumber(values.SIGPER),
    group: parseSignalGroup(values.SIGGRP),
    sigseq: readText(values.SIGSEQ),
    fogSignal: fogSignal?.name ?? null,
    fogSignalAbbr: fogSignal?.abbr ?? null,
    radarReflector: (readText(values.RETRFL) ?? '0') !== '0',
    depth: readNumber(values.VALSOU),
    status: listedNames('STATUS', values.STATUS),
    markingSystem: nameOfCode('MARSYS', chartedCode(values.MARSYS)),
    category: categoryOf(values),
    information: readText(values.INFORM),
    notation,
    coordinates: position,
    sectors: sector ? [{ ...sector, notation }] : [],
    orientation: readNumber(values.ORIENT),
    isDirectional: chartedCode(values.CATLIT) === DIRECTIONAL_FUNCTION,
    isSectorLight: limits !== null,
  };
}

const LIGHT_CHARACTERS = attributeValueEntries('LITCHR');
const FOG_SIGNALS = attributeValueEntries('CATFOG');

function shapeOf(values: FeatureAttributes, isDaymark: boolean): string | null {
  const buoy = chartedCode(values.BOYSHP);
  if (buoy !== null) return nameOfCode('BOYSHP', buoy);
  const beacon = chartedCode(values.BCNSHP);
  if (beacon !== null) return nameOfCode('BCNSHP', beacon);
  return isDaymark ? nameOfCode('TOPSHP', chartedCode(values.TOPSHP)) : null;
}

function linkedDayboard(values: FeatureAttributes): Dayboard | null {
  const shape = nameOfCode('TOPSHP', chartedCode(values._daymark_topshp));
  const colour = listedNames('COLOUR', values._daymark_colour);
  const pattern = listedNames('COLPAT', values._daymark_colpat);
  if (!shape && !colour && !pattern) return null;
  return { shape, colour, pattern, count: Math.max(readNumber(values._daymark_count) ?? 1, 1) };
}

/** Charts often leave the signal out of the attributes and in the name: "Race Rock Whistle Buoy". */
function soundSignalCode(values: FeatureAttributes): number | null {
  const named = fogSignalCodeFromText(readText(values.OBJNAM)?.toLowerCase());
  return named ?? chartedCode(values.CATFOG);
}

/** The first category charted, be its code known or not; landmarks, special marks and lights last. */
function categoryOf(values: FeatureAttributes): string | null {
  for (const acronym of ['CATLAM', 'CATCAM', 'CATHAF', 'CATSCF', 'CATCRN']) {
    const code = chartedCode(values[acronym]);
    if (code !== null) return nameOfCode(acronym, code);
  }
  return (
    listedNames('CATLMK', values.CATLMK, ' / ') ??
    listedNames('CATSPM', values.CATSPM, ' / ') ??
    listedNames('CATLIT', values.CATLIT, ' / ')
  );
}

function displayHex(colourCode: number | null): string {
  return LIGHT_COLOURS[colourCode ?? 0]?.hex ?? '#ffffff';
}

/** The first code of an attribute; 0 stands for none. */
function chartedCode(value: unknown): number | null {
  return firstListCode(value) || null;
}

function nameOfCode(acronym: string, code: number | null): string | null {
  return attributeValueNames(acronym)[code ?? 0] ?? null;
}
