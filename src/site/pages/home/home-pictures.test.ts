import { afterEach, expect, it, vi } from 'vitest';
import { CAPABILITY_GROUPS } from '../common/capabilities.ts';
import { bandWidth, FRAME_ART, FRAME_LAYOUTS, fitFrame, frameGeometry } from './frame-layout.ts';
import { DESKTOP_CAPABILITY_IDS, surfaceDetailFor } from './surface-detail.ts';

vi.hoisted(() => {
  vi.stubEnv('APP_STORE_URL', 'https://store.example');
  vi.stubEnv('UPDATE_FEED', 'https://updates.example');
});

afterEach(() => {
  vi.resetModules();
  vi.doUnmock('../../addresses/site-links.ts');
});

it.each([
  ['iphone', '5.25572%', '2.08123%', '9.41176% / 4.32432%', '245.96367px', '0.49193', '35.89342%'],
  ['android', '2.96232%', '1.2047%', '4.41176% / 2.02703%', '239.57986px', '0.47916', '34.41769%'],
  ['ipad', '3.63306%', '4.78723%', '0.86207% / 1.14943%', '650.70922px', '1.30142', '78.55206%'],
  ['mac', '10.32173%', '2.61549%', '0.79365% / 1.21951%', '660px', '1.65217', '100%'],
  ['browser', '0%', '0%', '1.25731% / 2.00384%', '660px', '1.59375', '96.36152%'],
] as const)('lays the screen of %s into its frame', (kind, left, top, radius, px, ratio, band) => {
  const { x, y, r, style } = frameGeometry(kind, 'popup');
  const { slot } = FRAME_LAYOUTS[kind];
  expect([x(slot.left), y(slot.top), r(slot.radius, slot.width, slot.height)]).toEqual([
    ...[left, top, radius],
  ]);
  expect(style.width).toBe(`min(${px}, calc(62vh * ${ratio}))`);
  expect(bandWidth(kind)).toBe(band);
});

it('moves the screen within its frame when a capture is narrower, and nothing else', () => {
  const { frame, slot } = fitFrame(FRAME_ART.ipad, { width: 200, height: 174, radius: 2 });
  expect(frame).toEqual(FRAME_LAYOUTS.ipad.frame);
  expect(slot.left).toBeCloseTo(FRAME_LAYOUTS.ipad.slot.left + 16, 5);
});

const MAC = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)';
const WINDOWS = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64)';
const LINUX = 'Mozilla/5.0 (X11; Linux aarch64)';
const ALL = { macArm64: 'arm', macX64: 'intel', windows: 'exe', linux: 'x64', linuxArm64: 'pi' };

it.each([
  ['a Mac', MAC, ALL, 'mac', ['arm', 'intel']],
  ['Windows', WINDOWS, ALL, 'windows', ['exe']],
  ['Linux on any processor', LINUX, ALL, 'linux', ['x64', 'pi']],
  [
    'a phone',
    'Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X)',
    ALL,
    'mac',
    ['arm', 'intel'],
  ],
  ['Windows without a build', WINDOWS, { ...ALL, windows: '' }, 'mac', ['intel', 'arm']],
  ['a Mac without a build', MAC, { ...ALL, macArm64: '', macX64: '' }, 'windows', ['exe']],
])('offers %s what it can run, or else what there is', async (_, agent, urls, platform, hrefs) => {
  vi.doMock('../../addresses/site-links.ts', () => ({ DESKTOP_DOWNLOAD_URLS: urls }));
  const { chooseDownload } = await import('./download-choice.ts');
  const choice = chooseDownload(agent);
  expect(choice.platform).toBe(platform);
  expect(choice.builds.map(({ href }) => href)).toEqual(hrefs);
});

it('tells for each surface what runs there and what cannot', () => {
  const limits = (path: string) => surfaceDetailFor(path)?.limits.map(({ name }) => name);
  expect(limits('/mirl/iphone')).toEqual([
    'An anchor watch that sounds',
    'A wake-up alarm on the tide',
    'An alarm on a falling glass',
    'The barometer in your pocket',
    'The next tide on your Home Screen',
    'Lock Screen and Dynamic Island',
  ]);
  expect(limits('/mirl/web')).toHaveLength(4);
  expect(limits('/mirl/desktop')).toEqual(['An anchor alarm', 'A barometer, and an alarm on it']);
  expect(surfaceDetailFor('/mirl')).toBeNull();
  const inBrowsers = CAPABILITY_GROUPS.flatMap(({ items }) => items)
    .filter(({ where }) => where === 'both')
    .map(({ id }) => id);
  expect([...DESKTOP_CAPABILITY_IDS].sort()).toEqual(inBrowsers.sort());
});
