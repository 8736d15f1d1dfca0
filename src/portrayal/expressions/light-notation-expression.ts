import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { FEET_PER_METRE } from '../../lib/geodesy.ts';
import {
  EXTINGUISHED_STATUS,
  type HeightUnits,
  LIGHT_COLOUR_ORDER,
  LIGHT_STATUS_WORDS,
  QUICK_PLUS_LONG_FLASH_LEADS,
  SIGNAL_GROUP_CHARACTERS,
  SIGNAL_GROUP_MAX_LENGTH,
} from '../aids/light-notation.ts';
import {
  abbreviationMatchExpression,
  attributeValueAbbreviations,
} from '../catalogue/attribute-abbreviations.ts';
import { listHasAnyCondition } from '../language/attributes.ts';
import type { Condition, Output } from '../language/branches.ts';

const MAJOR_LIGHT_RANGE_NM = 10;

/** What `describeLight` writes for a feature of the LIGHTS layer, worked out by the renderer. */
export function lightDescriptionExpression({
  units = 'meters',
  isBrief = false,
}: {
  units?: HeightUnits;
  /** Without the height and range of minor lights. */
  isBrief?: boolean;
} = {}): ExpressionSpecification {
  const isToldOfReach: ExpressionSpecification = isBrief
    ? ['>=', number('VALNMR'), MAJOR_LIGHT_RANGE_NM]
    : ['literal', true];
  const character: ExpressionSpecification = ['var', 'character'];
  const colours: ExpressionSpecification = ['var', 'colours'];
  const notation: ExpressionSpecification = [
    'concat',
    wordIf(holds('CATLIT', 1), 'Dir '),
    wordIf(holds('CATLIT', 5), 'Aero '),
    wordIf(['>', number('MLTYLT'), 1], ['concat', number('MLTYLT'), ' ']),
    character,
    wordIf(['!=', colours, ''], ['concat', ' ', colours]),
    wordIf(holds('CATLIT', 20), ' (vert)'),
    wordIf(holds('CATLIT', 19), ' (hor)'),
    wordIf(['>', number('SIGPER'), 0], ['concat', ' ', number('SIGPER'), 's']),
    wordIf(
      ['all', isToldOfReach, ['>', number('HEIGHT'), 0]],
      ['concat', ' ', ...heightText(units)],
    ),
    [
      'case',
      ['!', isToldOfReach],
      '',
      ['!=', text('_sectorRange'), ''],
      ['concat', ' ', text('_sectorRange')],
      ['>', number('VALNMR'), 0],
      ['concat', ' ', number('VALNMR'), 'M'],
      '',
    ],
    ...LIGHT_STATUS_WORDS.map(({ status, word }) => wordIf(holds('STATUS', status), ` ${word}`)),
  ];
  return [
    'let',
    'character',
    lightCharacterExpression(),
    'colours',
    ['case', ['!=', text('_sectorColours'), ''], text('_sectorColours'), colourLetters()],
    ['case', ['==', character, ''], '', notation],
  ];
}

/** The light is charted as extinguished. */
export function extinguishedCondition(): ExpressionSpecification {
  return holds('STATUS', EXTINGUISHED_STATUS);
}

function lightCharacterExpression(): ExpressionSpecification {
  const group: ExpressionSpecification = ['var', 'siggrp'];
  const abbreviation: ExpressionSpecification = ['var', 'abbr'];
  const otherCharacter: ExpressionSpecification = [
    'let',
    'abbr',
    abbreviationMatchExpression('LITCHR', 'abbr', number('LITCHR'), ''),
    wordIf(['!=', abbreviation, ''], ['concat', abbreviation, unlessSingle(group)]),
  ];
  const [first, ...others] = Object.entries(QUICK_PLUS_LONG_FLASH_LEADS).map(
    ([code, lead]) => [Number(code), quickPlusLongFlash(lead, group)] as const,
  );
  return [
    'let',
    'siggrpRaw',
    ['to-string', ['get', 'SIGGRP']],
    [
      'let',
      'siggrp',
      wordIf(signalGroupCheckExpression('siggrpRaw'), ['var', 'siggrpRaw']),
      ['match', number('LITCHR'), ...first!, ...others.flat(), otherCharacter],
    ],
  ];
}

/** The first group belongs to the quick flashes, the rest to the long flash. */
function quickPlusLongFlash(lead: string, group: ExpressionSpecification): ExpressionSpecification {
  const split: ExpressionSpecification = ['+', ['index-of', ')', group], 1];
  const quick = unlessSingle(['slice', group, 0, split]);
  const long = unlessSingle(['slice', group, split]);
  return ['case', ['==', group, ''], `${lead}+LFl`, ['concat', lead, quick, '+LFl', long]];
}

function unlessSingle(group: ExpressionSpecification): ExpressionSpecification {
  return ['case', ['==', group, '(1)'], '', group];
}

/** The style language has no patterns: every character is checked against the one after it. */
function signalGroupCheckExpression(variable: string): ExpressionSpecification {
  const raw: ExpressionSpecification = ['var', variable];
  const at = (index: number): ExpressionSpecification => ['slice', raw, index, index + 1];
  const isNone = (character: ExpressionSpecification, of: readonly string[]) =>
    of.map((other): ExpressionSpecification => ['!=', character, other]);
  const mayStand = Array.from({ length: SIGNAL_GROUP_MAX_LENGTH }, (_, index) => {
    const next = at(index + 1);
    return [
      'case',
      ['==', at(index), ''],
      true,
      ['==', at(index), '('],
      ['all', ...isNone(next, ['', '(', ')'])],
      ['==', at(index), ')'],
      ['any', ['==', next, ''], ['==', next, '(']],
      ['all', ['in', at(index), SIGNAL_GROUP_CHARACTERS], ...isNone(next, ['', '('])],
    ] satisfies ExpressionSpecification;
  });
  return ['all', ['==', at(0), '('], ['<=', ['length', raw], SIGNAL_GROUP_MAX_LENGTH], ...mayStand];
}

function colourLetters(): ExpressionSpecification {
  const letters = attributeValueAbbreviations('COLOUR');
  return [
    'concat',
    ...LIGHT_COLOUR_ORDER.map((code) => wordIf(holds('COLOUR', code), letters[code] ?? '')),
  ];
}

function heightText(units: HeightUnits): [ExpressionSpecification, string] {
  const metres = number('HEIGHT');
  return units === 'feet'
    ? [['round', ['*', metres, FEET_PER_METRE]], 'ft']
    : [['round', metres], 'm'];
}

function holds(acronym: string, code: number): ExpressionSpecification {
  return listHasAnyCondition(acronym, [String(code)]);
}

function wordIf(condition: Condition, word: Output): ExpressionSpecification {
  return ['case', condition, word, ''];
}

/** A property as a number; 0 when it is missing or can't be read. */
function number(key: string): ExpressionSpecification {
  return ['to-number', ['get', key], 0];
}

/** A property that is a text; the empty text when it is anything else. */
function text(key: string): ExpressionSpecification {
  return wordIf(['==', ['typeof', ['get', key]], 'string'], ['to-string', ['get', key]]);
}
