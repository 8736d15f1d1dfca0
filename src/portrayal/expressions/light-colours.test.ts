import { expect, it } from 'vitest';
import { resolveColourToken } from '../catalogue/colours.ts';
import { evaluate } from '../language/evaluate.fixture.ts';
import { lightColourExpression } from './light-colours.ts';

it.each([
  { colour: 5, token: 'LITBL' },
  { colour: '[9]', token: 'LITYW' },
  { colour: 10, token: 'CHMGD' },
  { colour: '["3","1"]', token: 'LITRD' },
  { colour: '1,3', token: 'LITRD' },
  { colour: [4, 1], token: 'LITGN' },
  { colour: '["1","3","4"]', token: 'CHMGD' },
  { colour: undefined, token: 'CHMGD' },
])('a light of the colours $colour shines in $token', ({ colour, token }) => {
  const lamp = evaluate(lightColourExpression('NIGHT'), { COLOUR: colour });
  expect(lamp).toBe(resolveColourToken(token, 'NIGHT'));
});
