import { beforeEach, expect, it } from 'vitest';
import { SourceReader } from './source-reader.ts';

let now: number;
let reader: SourceReader;
beforeEach(() => {
  now = 1_000_000;
  reader = new SourceReader(() => now);
});

const rmc = ({ minutes = '21.6000', mode = 'A' } = {}) =>
  `$GPRMC,120000.00,A,42${minutes},N,07103.0000,W,5.0,90.0,010627,,,${mode}`;
const GGA = '$GPGGA,120000.00,4221.6000,N,07103.0000,W,1,10,0.9,12.0,M,,M,,';
const hear = (...lines: string[]) => {
  now += 1000;
  return reader.accept(lines);
};

it('grades a fix as the chart does, and names what it heard once', () => {
  expect(hear(GGA, rmc(), GGA, rmc(), '!AIVDM,1,1,,A,15M,0')).toEqual([
    ...['position', 'cog', 'sog', 'ais'],
  ]);
  expect(reader.state).toMatchObject({
    lastFix: { at: now, latitude: 42.36, longitude: -71.05, tier: 'ordinary', accuracyM: null },
    lastRefusal: null,
    fixesPerSecond: 2,
  });
  hear('@21F802FF03#00');
  reader.reset();
  expect(reader.state.lastFix?.at).toBe(now - 1000);
});

it('notes that the receiver has no fix until it has one again', () => {
  hear(rmc());
  hear(rmc({ mode: 'S' }));
  hear(rmc({ mode: 'S' }));
  expect(reader.state).toMatchObject({ lastRefusal: { at: now, said: 'simulated' } });
  // Satellites set the clock of many a boat's computer, and not always forwards.
  now -= 60_000;
  hear(rmc());
  expect(reader.state.lastRefusal).toBeNull();
});

it('holds from the first fix that can’t be true until one is believed', () => {
  hear(GGA, rmc());
  hear(GGA, rmc({ minutes: '51.6000' }));
  const since = now;
  hear(GGA, rmc({ minutes: '21.9000' }));
  expect(reader.state).toMatchObject({ holdingSince: since, lastFix: { latitude: 42.36 } });
  hear(GGA, rmc());
  expect(reader.state.holdingSince).toBeNull();
});

it('holds nothing while one of two receivers on its line is believed', () => {
  hear(GGA, rmc());
  now += 400;
  reader.accept([GGA, rmc({ minutes: '21.8000' })]);
  expect(reader.state).toMatchObject({ holdingSince: null, lastFix: { latitude: 42.36 } });
});

it('keeps the age of its fix when the clock is set back', () => {
  hear(rmc());
  now += 2000;
  expect(reader.state.lastFix?.at).toBe(now - 2000);
  now -= 60_000;
  expect(reader.state.lastFix?.at).toBe(now - 2000);
});
