import { expect, it } from 'vitest';
import { n2kMessage } from '../n2k/n2k-message.fixture.ts';
import { decodeN2kAis } from './ais-n2k.ts';

const MMSI = 244_000_001;
const sender = { userId: MMSI, aisTransceiverInformation: 0 };
const place = { latitude: 52.1000009, longitude: -4.2000009 };
const motion = { ...place, sog: 5.14, cog: 1, positionAccuracy: 1 };

const position = {
  kind: 'position',
  mmsi: MMSI,
  latitude: 31_260_001 / 600_000,
  longitude: -2_520_001 / 600_000,
  sogKnots: 10,
  cogDegreesTrue: 57.3,
  accuracyFlag: true,
  navigationalStatus: null,
  name: null,
  shipType: null,
};
const statics = { kind: 'static', mmsi: MMSI, name: null, callSign: null, shipType: null };

it.each([
  [
    'a class A vessel',
    n2kMessage(129038, { ...sender, ...motion, navStatus: 5 }),
    { ...position, vesselClass: 'A', navigationalStatus: 5 },
  ],
  [
    'a class B vessel whose course rounds to a whole turn',
    n2kMessage(129039, { ...sender, ...motion, cog: 6.2831 }),
    { ...position, vesselClass: 'B', cogDegreesTrue: 0 },
  ],
  [
    'a class B vessel, at length',
    n2kMessage(129040, { ...sender, ...motion, name: 'SEA WIND', typeOfShip: 37 }),
    { ...position, vesselClass: 'B', name: 'SEA WIND', shipType: 37 },
  ],
  [
    'a vessel that states its place alone',
    n2kMessage(129039, { ...sender, ...place, positionAccuracy: 0 }),
    { ...position, vesselClass: 'B', sogKnots: null, cogDegreesTrue: null, accuracyFlag: false },
  ],
  [
    'a name, a call sign and a type',
    n2kMessage(129794, { ...sender, name: 'SEA@WIND', callsign: 'PB2', typeOfShip: 70 }),
    { ...statics, vesselClass: 'A', name: 'SEA', callSign: 'PB2', shipType: 70 },
  ],
  [
    'the name of a class B vessel',
    n2kMessage(129809, { ...sender, name: '@' }),
    { ...statics, vesselClass: 'B' },
  ],
  [
    'the rest of a class B vessel',
    n2kMessage(129810, { ...sender, callsign: 'PB2', typeOfShip: 0 }),
    { ...statics, vesselClass: 'B', callSign: 'PB2' },
  ],
])('reads %s', (_, message, report) => {
  expect(decodeN2kAis(message)).toEqual({ kind: 'report', report });
});

const other = (pgn: number) => ({ ...n2kMessage(129038, { ...sender, ...motion }), pgn });

function withoutPlace() {
  const message = n2kMessage(129038, { ...sender, ...motion });
  message.data.fill(0xff, 5, 13);
  return message;
}

it.each([
  [
    'ownShip',
    "the boat's own transponder",
    n2kMessage(129038, { ...motion, aisTransceiverInformation: 2 }),
  ],
  ['malformed', 'no sender', n2kMessage(129038, { ...motion, ...sender, userId: 0 })],
  ['noPosition', 'no latitude', n2kMessage(129038, { ...sender, longitude: 4 })],
  ['noPosition', 'a place filled with ones', withoutPlace()],
  ['noPosition', 'no place on Earth', n2kMessage(129038, { ...sender, ...place, latitude: 91 })],
  ['refused', 'an aid to navigation', other(129041)],
  ['notVessel', 'a base station', other(129793)],
  ['notVessel', 'an aircraft', other(129798)],
  ['notAis', 'a heading', other(127250)],
])('%s: %s', (kind, _, message) => {
  expect(decodeN2kAis(message)).toMatchObject({ kind });
});
