/*
 * Checks the printed and the spoken name of the water at the boat, and the label of the feed that
 * the position bar waits for.
 */
import { expect, it } from 'vitest';
import { type PlaceAtBoat, spokenPlace, waterAreaLine } from './place-words.ts';
import { feedSourceLabel } from './position-bar-words.ts';

/**
 * 1574 m is 0.85 nautical miles (1574 / 1852), and the bearing 45 is padded to three digits,
 * 045°T.
 */
const place = { name: 'East Channel', layer: 'FAIRWY', distanceM: 1574, bearingDeg: 45 };

// With a null bearing the part from the @ on is left out, and 0.4 m rounds down to 0 M. A charted
// water without a name gives null in both forms, while a missing tile is told.
it.each<{ at: PlaceAtBoat; line: string | null; spoken: string | null }>([
  { at: { kind: 'inside', place }, line: 'EAST CHANNEL', spoken: 'In East Channel' },
  {
    at: { kind: 'nearest', place },
    line: 'NEAR EAST CHANNEL · 0.85 NM @ 045°T',
    spoken: 'Near East Channel',
  },
  {
    at: { kind: 'nearest', place: { ...place, distanceM: 0.4, bearingDeg: null } },
    line: 'NEAR EAST CHANNEL · 0 M',
    spoken: 'Near East Channel',
  },
  { at: { kind: 'noName' }, line: null, spoken: null },
  {
    at: { kind: 'noTile' },
    line: 'NO CHART NAME HERE',
    spoken: 'No chart name available here',
  },
])('says $line', ({ at, line, spoken }) => {
  expect(waterAreaLine(at, 'metric')).toBe(line);
  expect(spokenPlace(at)).toBe(spoken);
});

// '/dev/gps/' ends in a separator, so there is no last part to show and the whole path stays.
it.each([
  [{ kind: 'tcp', host: 'boat', port: 10110 } as const, 'boat:10110'],
  [{ kind: 'udp', host: 'boat', port: 2000 } as const, 'boat:2000 UDP'],
  [{ kind: 'serial', path: '/dev/ttyUSB0', baud: 4800 } as const, 'ttyUSB0'],
  [{ kind: 'serial', path: 'COM4', baud: 4800 } as const, 'COM4'],
  [{ kind: 'serial', path: '/dev/gps/', baud: 4800 } as const, '/dev/gps/'],
  [{ kind: 'signalk', host: 'boat', port: 3000 } as const, 'SIGNAL K boat:3000'],
  [{ kind: 'can', interface: 'can0' } as const, 'NMEA 2000 · can0'],
])('%j is waited for as %s', (source, label) => {
  expect(feedSourceLabel(source)).toBe(label);
});
