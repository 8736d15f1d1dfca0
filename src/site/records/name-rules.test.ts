import { expect, it } from 'vitest';
import { cutText, normaliseName } from './name-rules.ts';

it.each([
  ['  Kettle\tCove \n', 'KettleCove'],
  ['\u200b\ufeff \u00a0', ''],
  ['x'.repeat(61), 'x'.repeat(60)],
  // Each flag is two code points, and the thirtieth ends at the limit.
  [`${'🇳🇴'.repeat(31)}`, '🇳🇴'.repeat(30)],
  [`${'x'.repeat(59)}e\u0301`, 'x'.repeat(59)],
])('%j is stored as %j', (text, name) => {
  expect(normaliseName(text)).toBe(name);
});

it('cuts no emoji in half', () => {
  expect(cutText('ab⛵🚤', 4)).toBe('ab⛵');
  expect(cutText('ab🚤', 4)).toBe('ab🚤');
});
