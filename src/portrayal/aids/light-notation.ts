import { FEET_PER_METRE } from '../../lib/geodesy.ts';
import { attributeValueAbbreviations } from '../catalogue/attribute-abbreviations.ts';
import type { FeatureAttributes } from './feature-readers.ts';

export type HeightUnits = 'meters' | 'feet';

export const SIGNAL_GROUP_MAX_LENGTH = 16;
export const SIGNAL_GROUP_CHARACTERS = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ+';
/** The COLOUR codes that a notation writes, in the order in which it writes them. */
export const LIGHT_COLOUR_ORDER = [1, 3, 4, 5, 6, 9, 10, 11] as const;
/** The quick part of the LITCHR codes whose signal group stands around "+LFl". */
export const QUICK_PLUS_LONG_FLASH_LEADS: Readonly<Record<number, string>> = {
  25: 'Q',
  26: 'VQ',
  27: 'UQ',
};
export const EXTINGUISHED_STATUS = 11;
export const LIGHT_STATUS_WORDS = [
  { status: 2, word: '(occas)' },
  { status: 8, word: 'Priv' },
  { status: EXTINGUISHED_STATUS, word: '(extinguished)' },
] as const;
/** What a structure carries of its light beside the character, under "LIGHT_" and the acronym. */
export const LIGHT_COPIED_ATTRIBUTES = ['HEIGHT', 'VALNMR', 'MLTYLT', 'STATUS'] as const;

/** The light as charts note it, such as "Fl(3) W 10s 12m 15M"; empty without a known character. */
export function describeLight(
  attributes: FeatureAttributes,
  { units = 'meters' }: { units?: HeightUnits } = {},
): string {
  const character = lightCharacter(attributes);
  if (character === '') return '';
  const categories = attributeNumbers(attributes.CATLIT);
  const status = attributeNumbers(attributes.STATUS);
  const count = positiveNumber(attributes.MLTYLT) ?? 0;
  return joinWords([
    categories.includes(1) && 'Dir',
    categories.includes(5) && 'Aero',
    count > 1 && String(count),
    character,
    nonEmptyText(attributes._sectorColours) ?? lightColourLetters(attributes),
    categories.includes(20) && '(vert)',
    categories.includes(19) && '(hor)',
    withUnit(positiveNumber(attributes.SIGPER), 's'),
    lightHeightText(attributes, units),
    nonEmptyText(attributes._sectorRange) ?? withUnit(positiveNumber(attributes.VALNMR), 'M'),
    ...LIGHT_STATUS_WORDS.map((entry) => status.includes(entry.status) && entry.word),
  ]);
}

/** Character, colours and period alone: the notation of one sector of a sectored light. */
export function shortLightCharacteristic(attributes: FeatureAttributes): string {
  const character = lightCharacter(attributes);
  if (character === '') return '';
  const period = withUnit(positiveNumber(attributes.SIGPER), 's');
  return joinWords([character, lightColourLetters(attributes), period]);
}

/** The attributes of a light, or of the light that a structure carries. */
export function lightAttributesOf(
  classAcronym: string,
  properties: FeatureAttributes,
): Record<string, unknown> {
  if (classAcronym === 'LIGHTS') return { ...properties };
  const { LITCHR, SIGGRP, SIGPER, CATLIT } = properties;
  const COLOUR = properties.LIGHT_COLOUR ?? properties.COLOUR;
  const copied = LIGHT_COPIED_ATTRIBUTES.map((name) => [name, properties[`LIGHT_${name}`]]);
  return { LITCHR, SIGGRP, SIGPER, CATLIT, COLOUR, ...Object.fromEntries(copied) };
}

/** Puts a light's attributes on the structure that carries it, where `lightAttributesOf` looks. */
export function copyLightAttributes(
  target: Record<string, unknown>,
  light: FeatureAttributes,
): void {
  for (const name of LIGHT_COPIED_ATTRIBUTES) {
    if (light[name] != null) target[`LIGHT_${name}`] = light[name];
  }
}

export function isExtinguished(attributes: FeatureAttributes): boolean {
  return attributeNumbers(attributes.STATUS).includes(EXTINGUISHED_STATUS);
}

function lightCharacter({ LITCHR, SIGGRP }: FeatureAttributes): string {
  const code = Number(LITCHR);
  const abbreviation = attributeValueAbbreviations('LITCHR')[code] ?? '';
  if (abbreviation === '' || !isSignalGroup(SIGGRP)) return abbreviation;
  const lead = QUICK_PLUS_LONG_FLASH_LEADS[code];
  if (!lead) return abbreviation + unlessSingle(SIGGRP);
  const split = SIGGRP.indexOf(')') + 1;
  return `${lead}${unlessSingle(SIGGRP.slice(0, split))}+LFl${unlessSingle(SIGGRP.slice(split))}`;
}

/** A group of one flash goes without saying. */
function unlessSingle(group: string): string {
  return group === '(1)' ? '' : group;
}

function isSignalGroup(value: unknown): value is string {
  if (typeof value !== 'string' || value.length > SIGNAL_GROUP_MAX_LENGTH) return false;
  return /^(\([0-9A-Z+]+\))+$/.test(value);
}

/** Such as "WRG". */
export function lightColourLetters({ COLOUR }: FeatureAttributes): string {
  const letters = attributeValueAbbreviations('COLOUR');
  const codes = attributeNumbers(COLOUR);
  return LIGHT_COLOUR_ORDER.map((code) => (codes.includes(code) ? letters[code] : '')).join('');
}

function lightHeightText({ HEIGHT }: FeatureAttributes, units: HeightUnits): string | null {
  const metres = positiveNumber(HEIGHT);
  if (metres === null) return null;
  return units === 'feet' ? `${Math.round(metres * FEET_PER_METRE)}ft` : `${Math.round(metres)}m`;
}

function positiveNumber(value: unknown): number | null {
  if (value == null || value === '') return null;
  const number = Number(value);
  return Number.isFinite(number) && number > 0 ? number : null;
}

/** A list of codes as the style's list tests know it: JSON or one code, but no comma list. */
function attributeNumbers(value: unknown): number[] {
  if (value == null || value === '') return [];
  const list = typeof value === 'string' && value.trim().startsWith('[') ? parseJson(value) : value;
  return (Array.isArray(list) ? list : [list]).map(Number).filter(Number.isFinite);
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return [];
  }
}

function nonEmptyText(value: unknown): string | null {
  return typeof value === 'string' && value !== '' ? value : null;
}

function withUnit(value: number | null, unit: string): string | null {
  return value === null ? null : `${value}${unit}`;
}

function joinWords(words: readonly (string | false | null)[]): string {
  return words.filter(Boolean).join(' ');
}
