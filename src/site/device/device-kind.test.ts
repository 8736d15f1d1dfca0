import { expect, it } from 'vitest';
import { classifyDevice } from './device-kind.ts';

const MAC = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)';

it.each([
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X)', 'iPhone', 5, 'iphone'],
  [MAC, 'MacIntel', 5, 'ipad'],
  [MAC, 'MacIntel', 0, 'mac'],
  ['Mozilla/5.0 (Linux; Android 15)', 'Linux armv8l', 5, 'android'],
  ['Mozilla/5.0 (X11; CrOS x86_64)', '', 0, 'linux'],
  ['', 'Win32', 0, 'windows'],
  ['', '', 0, 'unknown'],
])('%s on %s with %i touch points is %s', (userAgent, platform, maxTouchPoints, kind) => {
  expect(classifyDevice({ userAgent, platform, maxTouchPoints })).toBe(kind);
});
