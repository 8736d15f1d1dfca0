import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { resolveColourToken } from '../catalogue/colours.ts';
import { listAttributeCondition } from '../language/attributes.ts';
import { type Branch, caseExpression, type Output } from '../language/branches.ts';

const SINGLE_COLOURS = ['1', '3', '4', '5', '6', '9', '10', '11'];

/** White shown with red or green counts as that colour. */
const PAIRS = [
  { colours: '1,3', countsAs: '3' },
  { colours: '3,1', countsAs: '3' },
  { colours: '1,4', countsAs: '4' },
  { colours: '4,1', countsAs: '4' },
];

const LAMP_TOKENS: Readonly<Record<string, string>> = {
  1: 'LITWT',
  3: 'LITRD',
  4: 'LITGN',
  5: 'LITBL',
  6: 'LITYW',
  9: 'LITYW',
  11: 'LITOR',
};

/** Chooses by the whole COLOUR of a light: one colour, or white with red or green. */
export function lightColourCase(
  outputOf: (code: string) => Output | undefined,
  fallback: Output,
): ExpressionSpecification {
  const singles = SINGLE_COLOURS.map((code) => ({ colours: code, countsAs: code }));
  const branches = [...singles, ...PAIRS].flatMap(({ colours, countsAs }): Branch[] => {
    const output = outputOf(countsAs);
    return output === undefined ? [] : [[listAttributeCondition('COLOUR', colours), output]];
  });
  return caseExpression(branches, fallback);
}

/** The colour in which a light's lamp shines on the chart. */
export function lightColourExpression(colourTable: ColourTableName = 'DAY') {
  return lightColourCase(
    (code) => {
      const token = LAMP_TOKENS[code];
      return token && resolveColourToken(token, colourTable);
    },
    resolveColourToken('CHMGD', colourTable),
  );
}
