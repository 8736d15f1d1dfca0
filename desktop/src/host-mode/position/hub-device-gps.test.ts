import { expect, it } from 'vitest';
import { SILENT_AFTER_MS } from '../../../../src/instruments/silent-after.ts';
import { type HubFixEvent, hubSourceOfPinned } from '../hub-fix.ts';
import type { PhoneFix } from './gps-fix-body.ts';
import { HostPositionFeed, servedPositionSource } from './hub-device-gps.ts';
import { HubFixTap } from './hub-fix-tap.ts';

const GPS = hubSourceOfPinned({ kind: 'serial', path: '/dev/ttyUSB0', baud: 4800 });
const SIGNALK = hubSourceOfPinned({ kind: 'signalk', host: '10.0.0.5', port: 3000 });

function withSum(body: string): string {
  const sum = [...body].reduce((bits, letter) => bits ^ letter.charCodeAt(0), 0);
  return `$${body}*${sum.toString(16).toUpperCase().padStart(2, '0')}`;
}

const cycle = (second: number): string[] => {
  const time = `1200${String(second).padStart(2, '0')}.00`;
  return [
    withSum(`GPGGA,${time},4220.00,N,07100.00,W,1,09,0.9,5.0,M,-33.0,M,,`),
    withSum(`GPRMC,${time},A,4220.00,N,07100.00,W,6.0,090.0,010127,,,A`),
  ];
};

const PHONE: PhoneFix = {
  latitude: 42.3,
  longitude: -71,
  accuracyM: null,
  accuracyBasis: 'ios-unstated',
  reportedRadiusM: 12,
  speedOverGround: null,
  courseOverGroundTrue: null,
};

function trial() {
  let now = Date.UTC(2027, 0, 1, 12);
  const tap = new HubFixTap(() => now);
  const feed = new HostPositionFeed(tap, () => now);
  const events: HubFixEvent[] = [];
  feed.subscribe((event) => void events.push(event));
  const pass = (ms: number) => {
    now += ms;
  };
  const read = (cycles: number) => {
    for (let i = 0; i < cycles; i++) {
      tap.lines(cycle(i));
      pass(1000);
    }
  };
  return { tap, feed, events, pass, read, now: () => now };
}

it('serves the instrument that the chart follows, in the units of phones, until that is silent', () => {
  const { tap, feed, events, pass, read } = trial();
  expect(feed.current()).toEqual({ fix: null, none: { why: 'noSource' } });
  tap.setSource(GPS);
  read(3);
  const { fix } = feed.current();
  expect(fix).toMatchObject({ source: { label: GPS.label, tier: 'wired' } });
  expect(fix?.latitude).toBeCloseTo(42.3333, 3);
  expect(fix?.speedOverGround).toBeCloseTo(3.087, 2);
  expect(fix?.courseOverGroundTrue).toBeCloseTo(Math.PI / 2, 4);
  expect(events.length).toBeGreaterThan(0);
  pass(SILENT_AFTER_MS + 1);
  expect(feed.current()).toEqual({ fix: null, none: { why: 'stale' } });
  tap.setSource({ ...GPS, id: 'serial:/dev/ttyUSB1' });
  expect(feed.current()).toEqual({ fix: null, none: { why: 'noFixYet' } });
});

it('takes the chart page at its word for its own Signal K server only', () => {
  const { tap, feed, events, now } = trial();
  tap.setSource(SIGNALK);
  const at = now();
  const motion = { courseDegreesTrue: 180, speedMps: 2 };
  const fix = {
    at,
    latitude: 42,
    longitude: -71,
    ...motion,
    tier: 'degraded',
    basis: 'x',
    held: false,
  };
  const page = (change: object, port = 3000) => ({
    v: 1,
    server: { host: '10.0.0.5', port },
    fix: { ...fix, ...change },
  });
  expect([tap.pageFix(page({}, 3001)), tap.pageFix(page({ latitude: 91 }))]).toEqual([
    false,
    false,
  ]);
  expect([tap.pageFix(page({})), tap.pageFix(page({}))]).toEqual([true, true]);
  expect(events).toMatchObject([
    { fix: { quality: 'degraded', qualityBasis: 'x', accuracyM: null } },
  ]);
  tap.pageFix(page({ held: true }));
  expect(feed.current()).toEqual({ fix: null, none: { why: 'held' } });
});

it('falls back on the phone that the captain picked, while it keeps sending', () => {
  const { tap, feed, pass, read } = trial();
  expect(feed.accept('d1', PHONE)).toBe('not_gps_source');
  feed.pick('d1', 'Anna');
  expect(feed.pickedGps()).toMatchObject({ state: 'waiting', serving: false });
  expect(feed.positionSource()).toEqual({ kind: 'device', label: 'Anna GPS' });
  expect(feed.accept('d1', PHONE)).toBe('accepted');
  pass(500);
  expect(feed.accept('d1', PHONE)).toBe('too_fast');
  expect(feed.current()).toMatchObject({
    fix: { quality: 'degraded', accuracyM: null, reportedRadiusM: 12, source: { tier: 'phone' } },
  });
  pass(14_500);
  expect(feed.pickedGps()).toMatchObject({ state: 'live', serving: true });
  pass(1);
  expect(feed.pickedGps()).toMatchObject({ state: 'quiet', serving: false });
  expect(feed.current()).toEqual({ fix: null, none: { why: 'stale' } });
  expect(feed.accept('d1', { ...PHONE, reportedRadiusM: 45 })).toBe('accepted');
  expect(feed.current()).toMatchObject({
    fix: null,
    none: { why: 'unusable', reportedRadiusM: 45 },
  });
  tap.setSource(GPS);
  read(3);
  expect(feed.current()).toMatchObject({ fix: { source: { tier: 'wired' } } });
  const unusable = { instrument: 'unusable' } as const;
  expect(servedPositionSource({ ...unusable, phone: 'quiet' })).toBe('instrument');
  expect(servedPositionSource({ ...unusable, phone: 'live' })).toBe('phone');
});
