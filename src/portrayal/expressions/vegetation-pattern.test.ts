/*
 * Runs the vegetation fill expression on sample features, with the attribute in either letter
 * case.
 */
import { expect, it } from 'vitest';
import { evaluate } from '../language/evaluate.fixture.ts';
import { vegetationPatternExpression } from './vegetation-pattern.ts';

// Code 6 has no branch, so it shares the fallback with a missing code.
it.each([
  { feature: { CATVEG: 21 }, pattern: 'AP:VEGATN04' },
  { feature: { catveg: 7 }, pattern: 'AP:VEGATN04' },
  { feature: { CATVEG: 11 }, pattern: 'AP:MARSHES1' },
  { feature: { CATVEG: 6 }, pattern: 'AP:VEGATN03' },
  { feature: {}, pattern: 'AP:VEGATN03' },
])('fills vegetation $feature with $pattern', ({ feature, pattern }) => {
  expect(evaluate(vegetationPatternExpression(), feature)).toBe(pattern);
});
