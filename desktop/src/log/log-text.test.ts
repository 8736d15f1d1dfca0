import { expect, it } from 'vitest';
import { localStamp, recordOf, scrub } from './log-text.ts';

it.each([
  ['a\r\n  b', 'a ⏎ b'],
  ['/home/ann/x', '~/x'],
  ['app://dudariva/app/chart?c=1#f and more', 'app://dudariva/app/chart?… and more'],
  ['https://example.org/a', 'https://example.org/a'],
  ['got $GPRMC,123519,A,4807.038,N then !AIVDM,1,1,,A,13aG', 'got [sentence] then [sentence]'],
  ['$gprmc,1', '$gprmc,1'],
  ['from ann.sound+x@example.co.uk.', 'from [email].'],
  ['x eyJhbGciOi.eyJzdWIi.c2ln y', 'x [token] y'],
  ['Authorization: Bearer abc', 'Authorization: Bearer [token]'],
  ['Authorization: Basic YW5uOnB3, next', 'Authorization: [token], next'],
  ['{"authorization":"Basic YW5uOnB3"}', '{"authorization":"[token]"}'],
  ['{"Authorization":"Bearer abc","a":1}', '{"Authorization":"Bearer [token]","a":1}'],
  ['apikey=abc; refresh_token: x y', 'apikey=[token]; refresh_token: [token] y'],
  ['{"refresh_token":"a b c","a":1}', '{"refresh_token":[token],"a":1}'],
  [String.raw`"{\"access_token\":\"abc\"}"`, String.raw`"{\"access_token\":[token]}"`],
  ['a'.repeat(40), '[redacted]'],
  ['at 59.3293, 18.0686', 'at [position]'],
  ['at -59.32 -18.06 now', 'at [position] now'],
  ['59.32934567', '[number]'],
  ['ship 123456789', 'ship [number]'],
  ['1234567890 and 1.2.3456 and 0.5', '1234567890 and 1.2.3456 and 0.5'],
  ['ab '.repeat(1000), `${'ab '.repeat(1000).slice(0, 2000)}…`],
])('%j is logged as %j', (text, line) => {
  expect(scrub(text, '/home/ann')).toBe(line);
});

it('replaces no home folder that is the root', () => {
  expect(scrub('/a/b', '/')).toBe('/a/b');
});

it.each([
  ['log', ['untagged'], null],
  ['warn', ['careful', { a: 1 }], { area: 'warn', message: 'careful {"a":1}' }],
  ['error', ['[launch] x'], { area: 'launch', message: 'x' }],
  ['log', ['[1st] x'], null],
  ['log', [`[${'a'.repeat(25)}] x`], null],
  ['log', ['[main] uncaught:', undefined], { area: 'main', message: 'uncaught: undefined' }],
] as const)('console.%s of %j', (level, args, record) => {
  expect(recordOf(level, args)).toEqual(record);
});

it('stamps the local time with its offset', () => {
  const date = (offset: number) =>
    Object.assign(new Date(2026, 4, 1, 14, 3, 7, 12), { getTimezoneOffset: () => offset });
  expect(localStamp(date(-120))).toBe('2026-05-01T14:03:07.012+02:00');
  expect(localStamp(date(210))).toBe('2026-05-01T14:03:07.012-03:30');
  expect(localStamp(date(0))).toBe('2026-05-01T14:03:07.012+00:00');
});
