import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { HeightUnits } from '../aids/light-notation.ts';
import {
  abbreviationMatchExpression,
  attributeValueAbbreviations,
  drawnValueNames,
} from '../catalogue/attribute-abbreviations.ts';
import {
  attributeText,
  attributeValue,
  firstListedMatchExpression,
  listAttributeCondition,
  listMatchExpression,
} from '../language/attributes.ts';
import { type Branch, caseExpression } from '../language/branches.ts';
import { featureNameExpression } from '../language/feature-name.ts';
import { textOf, textWhen, wholeFeet } from './text-pieces.ts';

const NAME = textOf('OBJNAM');
/** An aid of two colours says something else than one of the first colour alone. */
const COLOUR_PAIRS = [
  ['3,1', 'RW '],
  ['3,1,3', 'RW '],
  ['3,4,3', 'RG '],
  ['4,3,4', 'GR '],
  ['2,3,2', 'BR '],
] as const;

const HAS_NAME: ExpressionSpecification = ['!=', NAME, ''];

/** The depth of a sounding; some cells have it under another name. */
export const SOUNDED_DEPTH: ExpressionSpecification = [
  'coalesce',
  ['get', 'depth'],
  ['get', 'DEPTH'],
  ['get', 'VALSOU'],
];

export function soundingLabelExpression(units: HeightUnits): ExpressionSpecification {
  return [
    'to-string',
    units === 'feet' ? wholeFeet(['to-number', SOUNDED_DEPTH, 0]) : SOUNDED_DEPTH,
  ];
}

export function contourLabelExpression(units: HeightUnits): ExpressionSpecification {
  const depth: ExpressionSpecification = ['get', 'VALDCO'];
  return textWhen(
    ['has', 'VALDCO'],
    ...(units === 'feet' ? [wholeFeet(['to-number', depth, 0]), 'ft'] : [depth, 'm']),
  );
}

/** The least depth over a wreck, rock or obstruction, or by another attribute. */
export function dangerDepthExpression(
  units: HeightUnits,
  attribute = 'VALSOU',
): ExpressionSpecification {
  const depth: ExpressionSpecification = ['to-number', attributeValue(attribute, 0), 0];
  return textWhen(
    ['>', depth, 0],
    ...(units === 'feet'
      ? [wholeFeet(depth), 'ft']
      : [['/', ['round', ['*', depth, 10]], 10] satisfies ExpressionSpecification, 'm']),
  );
}

/** A spark leaps from a power line to what comes nearer than the safe clearance. */
export const OVERHEAD_CLEARANCE: ExpressionSpecification = [
  'coalesce',
  ['get', 'VERCSA'],
  ['get', 'VERCLR'],
];

export function clearanceLabelExpression(): ExpressionSpecification {
  return textWhen(['any', ['has', 'VERCSA'], ['has', 'VERCLR']], OVERHEAD_CLEARANCE, 'm');
}

export function variationLabelExpression(): ExpressionSpecification {
  const degrees: ExpressionSpecification = ['to-number', ['get', 'VALMAG'], 0];
  return ['concat', ['floor', ['abs', degrees]], ['case', ['<', degrees, 0], '°W', '°E']];
}

export function fogSignalLabelExpression(): ExpressionSpecification {
  return abbreviationMatchExpression('CATFOG', 'abbr', ['to-number', ['get', 'CATFOG'], 0], '');
}

const NON_DESIGNATION_WORDS = ['Buoy', 'Can', 'Nun', 'Bell', 'Gong', 'Mark'];
const LONGEST_DESIGNATION = 4;

/** What the tiles call an aid, else the number it wears, such as `R "12"`, else its name. */
export function navAidLabelExpression(): ExpressionSpecification {
  const firstColour = firstListedMatchExpression(
    'COLOUR',
    [
      ['3', 'R '],
      ['4', 'G '],
      ['6', 'Y '],
    ],
    '',
  );
  const colour = caseExpression(
    COLOUR_PAIRS.map(
      ([codes, letters]): Branch => [listAttributeCondition('COLOUR', codes), letters],
    ),
    firstColour,
  );
  return [
    'case',
    ['has', '_navAidLabel'],
    textOf('_navAidLabel'),
    ['has', 'OBJNAM'],
    ['concat', colour, navAidDesignationExpression()],
    '',
  ];
}

/** The short last word of a name in quotes, unless it says what the aid is. */
function navAidDesignationExpression(): ExpressionSpecification {
  const lengths = Array.from({ length: LONGEST_DESIGNATION }, (_, index) => index + 1);
  const lastWord = caseExpression(
    lengths.map((length) => {
      const word: ExpressionSpecification = ['slice', NAME, -length];
      const before: ExpressionSpecification = ['slice', NAME, -length - 1, -length];
      return [['all', ['==', before, ' '], ['!', ['in', ' ', word]]], word];
    }),
    '',
  );
  const word: ExpressionSpecification = ['var', 'word'];
  return [
    'let',
    'word',
    lastWord,
    ['match', word, ['', ...NON_DESIGNATION_WORDS], NAME, ['concat', '"', word, '"']],
  ];
}

/** A landmark's name or what it is, and whether it stands out. */
export function landmarkLabelExpression(): ExpressionSpecification {
  const base: ExpressionSpecification = ['var', 'base'];
  const conspicuous = ` (${attributeValueAbbreviations('CONVIS')[1]})`;
  return [
    'let',
    'base',
    nameOrCategory('CATLMK'),
    [
      'case',
      ['all', ['!=', base, ''], ['==', ['to-number', ['get', 'CONVIS'], 0], 1]],
      ['concat', base, conspicuous],
      base,
    ],
  ];
}

export function harbourFacilityLabelExpression(): ExpressionSpecification {
  return nameOrCategory('CATHAF');
}

function nameOrCategory(acronym: string): ExpressionSpecification {
  const categories = Object.entries(drawnValueNames(acronym));
  return ['case', HAS_NAME, featureNameExpression(), listMatchExpression(acronym, categories, '')];
}

const SEABED_ABBREVIATIONS = {
  NATSUR: [
    [1, 'M'],
    [2, 'Cy'],
    [3, 'Si'],
    [4, 'S'],
    [5, 'St'],
    [6, 'G'],
    [7, 'P'],
    [8, 'Cb'],
    [9, 'R'],
    [11, 'La'],
    [14, 'Co'],
    [17, 'Sh'],
    [18, 'Bo'],
  ],
  NATQUA: [
    [1, 'f'],
    [2, 'm'],
    [3, 'c'],
    [4, 'bk'],
    [5, 'sy'],
    [6, 'so'],
    [7, 'sf'],
    [8, 'v'],
    [9, 'ca'],
    [10, 'h'],
  ],
} as const;

/** The seabed as charts note it: fine sand and gravel is "fS.G". */
export function seabedLabelExpression(): ExpressionSpecification {
  const list: ExpressionSpecification = ['var', 'list'];
  const lists = (code: number): ExpressionSpecification => [
    'any',
    ['in', `"${code}"`, list],
    ['in', `,${code},`, list],
  ];
  const inList = (acronym: string, text: ExpressionSpecification): ExpressionSpecification => [
    'let',
    'list',
    ['concat', ',', attributeText(acronym), ','],
    text,
  ];
  const { NATQUA, NATSUR } = SEABED_ABBREVIATIONS;
  const quality = caseExpression(
    NATQUA.map(([code, abbreviation]) => [lists(code), abbreviation]),
    '',
  );
  const natures: ExpressionSpecification = [
    'concat',
    ...NATSUR.map(([code, abbreviation]) => textWhen(lists(code), `.${abbreviation}`)),
  ];
  return ['concat', inList('NATQUA', quality), inList('NATSUR', ['slice', natures, 1])];
}
