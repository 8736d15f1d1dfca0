import { describe, expect, it } from 'vitest';
import { resolveHostWords, resolveRegistryClient, WEB_WORDS } from '../site/device/host-words.ts';
import { resolveHostPlatform } from '../site/storage/host-platform.ts';
import { webPlatform } from '../site/storage/platform.ts';
import { asFullScreenState } from './channel-values.ts';
import {
  offersAutomatic,
  offersNmea2000,
  offersUdp,
  readChartLinksBridge,
  readDesktopBridge,
  readDesktopPlatform,
  readHostModeBridge,
  readNmeaBridge,
} from './desktop-bridge.ts';
import { asHostGpsMessage } from './host-gps.ts';

const act = () => {};
const operations = (...names: string[]) => Object.fromEntries(names.map((name) => [name, act]));
const files = operations('read', 'readRange', 'size', 'write', 'remove', 'exists');
const nmea = operations('endpoint', 'setEndpoint', 'status', 'start', 'stop', 'subscribe');
const page = (members: object) => ({
  zuruDevivor: { kind: 'desktop', platform: 'windows', files, nmea, ...members },
});

describe('a page', () => {
  it('in the chart window is the desktop application', () => {
    const scope = page({});
    expect(readDesktopBridge(scope)).toBe(scope.zuruDevivor);
    expect(readNmeaBridge(scope)).toBe(nmea);
    expect(resolveHostWords(scope).productName).toBe('DUDAriva for Windows');
    expect(resolveRegistryClient(scope)).toBe('desktop');
    expect(resolveHostPlatform(scope)).toMatchObject({
      kind: 'desktop',
      records: webPlatform.records,
    });
    expect(readDesktopPlatform(page({ platform: 'beos' }))).toBe('unknown');
  });

  it.each([
    ['without a bridge', {}],
    ['with a bridge of another kind', page({ kind: 'phone' })],
    ['with an incomplete file store', page({ files: { ...files, exists: undefined } })],
  ])('%s is the web site', (_, scope) => {
    expect(readDesktopBridge(scope)).toBeNull();
    expect(readNmeaBridge(scope)).toBeNull();
    expect(readDesktopPlatform(scope)).toBe('unknown');
    expect(resolveHostWords(scope)).toBe(WEB_WORDS);
    expect(resolveRegistryClient(scope)).toBe('web');
    expect(resolveHostPlatform(scope)).toBe(webPlatform);
  });
});

describe('a member', () => {
  it('counts only with every operation that its callers use', () => {
    expect(readNmeaBridge(page({ nmea: { ...nmea, subscribe: true } }))).toBeNull();
    expect(readChartLinksBridge(page({ chartLinks: {} }))).toBeNull();
    expect(readChartLinksBridge(page({ chartLinks: operations('subscribe') }))).not.toBeNull();
    const label = (text: unknown) => page({ hostMode: { open: act, label: text } });
    expect(readHostModeBridge(label('x'.repeat(64)))).not.toBeNull();
    for (const bad of ['x'.repeat(65), '  ', 7]) expect(readHostModeBridge(label(bad))).toBeNull();
  });

  it('offers the kinds of instruments that it can also choose', () => {
    const feed = (members: object) => readNmeaBridge(page({ nmea: { ...nmea, ...members } }));
    const kinds = { kinds: ['tcp', 'udp', 'can'] };
    expect(offersUdp(feed(kinds))).toBe(false);
    expect(offersUdp(feed({ ...kinds, setSource: act }))).toBe(true);
    expect(offersNmea2000(feed({ ...kinds, setSource: act }))).toBe(false);
    expect(offersNmea2000(feed({ ...kinds, setSource: act, canInterfaces: act }))).toBe(true);
    expect(offersAutomatic(feed({ automatic: true }))).toBe(false);
    expect(offersUdp(null)).toBe(false);
  });
});

describe('what the bridge says', () => {
  it('is full screen only when it says exactly so', () => {
    expect(asFullScreenState({ fullScreen: true })).toEqual({ fullScreen: true });
    for (const odd of [null, { fullScreen: 'true' }, { fullScreen: 1 }]) {
      expect(asFullScreenState(odd)).toEqual({ fullScreen: false });
    }
  });

  const android = {
    label: "Ann's phone",
    latitude: 90,
    longitude: -180,
    at: 1,
    accuracyM: 5,
    accuracyBasis: 'android-r68-scaled',
    reportedRadiusM: null,
    tier: 'ordinary',
    basis: null,
    speedMps: null,
    courseDegreesTrue: 12,
  };
  const ios = {
    ...android,
    accuracyM: null,
    accuracyBasis: 'ios-unstated',
    reportedRadiusM: 9,
    basis: 'as stated',
  };

  it.each([android, ios])('about a served phone is taken over, less what is unknown', (fix) => {
    expect(asHostGpsMessage({ serving: true, fix: { ...fix, more: 1 } })).toEqual({
      serving: true,
      fix,
    });
  });

  it.each([
    { ...android, latitude: 90.5 },
    { ...android, latitude: Number.NaN },
    { ...android, longitude: '3' },
    { ...android, label: ' ' },
    { ...android, tier: 'unusable' },
    { ...android, reportedRadiusM: 5 },
    { ...android, accuracyM: 0 },
    { ...android, speedMps: undefined },
    { ...ios, basis: null },
    { ...ios, accuracyM: 5 },
    { ...ios, accuracyBasis: 'guess' },
    null,
  ])('about a served phone is refused when it does not add up: %j', (fix) => {
    expect(asHostGpsMessage({ serving: true, fix })).toBeNull();
  });

  it('about no phone keeps nothing else', () => {
    expect(asHostGpsMessage({ serving: false, fix: android })).toEqual({ serving: false });
  });
});
