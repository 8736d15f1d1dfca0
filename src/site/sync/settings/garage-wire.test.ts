import { describe, expect, it } from 'vitest';
import { editBoat } from '../../boats/boat.ts';
import { mergeGarages } from './garage-adopt.ts';
import { encodeGarage, garageSyncedValueByteCount, parseGarage } from './garage-wire.ts';

const ID = '0A1B2C3D-0000-4000-8000-000000000001';
const PHONE_BOAT = {
  id: ID,
  name: ' Tern ',
  type: 'First 27',
  draftMeters: 1.23456,
  vt: 'Motor',
  prop: 'power',
  createdAt: 1_700_000_000.1234567,
  updatedAt: 1_700_000_001.7654321,
  perf: { cruise: 6.123456, note: 'x' },
  conf: true,
  catalogue: { ref: 7 },
};
const garageOf = (...boats: object[]) => JSON.stringify({ boats, tombstones: [] });

describe('the boats as one text', () => {
  it('keeps what another client wrote, as long as nobody changes it here', () => {
    const garage = parseGarage(garageOf(PHONE_BOAT))!;
    expect(garage.boats).toMatchObject([
      { name: 'Tern', vesselType: 'motor', propulsion: 'power' },
    ]);
    const { conf, ...kept } = PHONE_BOAT;
    const sent = { ...kept, draftMeters: 1.2346, perf: { cruise: 6.1235 } };
    expect(JSON.parse(encodeGarage(garage)).boats).toEqual([sent]);

    const edited = editBoat(garage.boats[0]!, 1_700_000_002_000, {
      name: 'Gull',
      draftMeters: null,
    });
    const { draftMeters, ...others } = sent;
    expect(JSON.parse(encodeGarage({ ...garage, boats: [edited] })).boats).toEqual([
      { ...others, name: 'Gull', updatedAt: 1_700_000_002 },
    ]);
  });

  it.each([
    ['[]', null],
    ['{}', null],
    ['{"tombstones":5}', null],
    ['{"boats":[]}', { boats: [], tombstones: [] }],
    ['{"boats":[{"id":5}],"tombstones":[{"id":"A"}]}', { boats: [], tombstones: [] }],
  ])('%s', (text, garage) => {
    expect(parseGarage(text)).toEqual(garage);
  });

  it('counts slashes as the account does', () => {
    const { boats } = parseGarage(garageOf({ ...PHONE_BOAT, name: 'a/b' }))!;
    const text = encodeGarage({ boats, tombstones: [] });
    expect(text).toContain('"a\\/b"');
    expect(garageSyncedValueByteCount('a/b')).toBe('"a\\/b"'.length);
  });
});

it('of a deletion and a change the later one counts, at the same time the deletion', () => {
  const { boats } = parseGarage(garageOf(PHONE_BOAT))!;
  const removedAt = (seconds: number) => {
    const deletedAt = Math.round(seconds * 1000);
    const removed = { id: ID.toLowerCase(), deletedAt, wireDeletedAt: seconds };
    return mergeGarages({ boats, tombstones: [] }, { boats: [], tombstones: [removed] }, deletedAt);
  };
  const { updatedAt } = PHONE_BOAT;
  expect(removedAt(updatedAt)).toMatchObject({ boats: [], tombstones: [{}] });
  expect(removedAt(updatedAt - 0.0000005)).toMatchObject({ boats: [{}], tombstones: [] });
});
