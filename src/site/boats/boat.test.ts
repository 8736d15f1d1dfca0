import { describe, expect, it } from 'vitest';
import { type BoatParticulars, createBoat, deleteBoat, editBoat, parseBoat } from './boat.ts';
import { derivedSafetyDepth, missingBasis } from './safety-depth.ts';

const ID = '5F2C3D10-8A4B-4C1D-9E2F-0123456789AB';
const boat = createBoat({ id: ID, name: 'Tern', draftMeters: 20 }, 1000);

describe('a boat', () => {
  it.each<{ given: Partial<BoatParticulars>; kept: Partial<BoatParticulars> }>([
    { given: { draftMeters: 25 }, kept: { draftMeters: 20 } },
    { given: { draftMeters: 0.05 }, kept: { draftMeters: 0.1 } },
    { given: { underKeelMarginMeters: -1 }, kept: { underKeelMarginMeters: 0 } },
    { given: { beamMeters: Number.NaN }, kept: { beamMeters: null } },
    { given: { vesselType: 'motor', propulsion: 'sail' }, kept: { propulsion: 'power' } },
    { given: { vesselType: 'workboat', propulsion: 'power' }, kept: { propulsion: 'power' } },
    { given: { name: ' Sea\n bird\t ' }, kept: { name: 'Sea bird' } },
    { given: { name: '⛵'.repeat(61) }, kept: { name: '⛵'.repeat(60) } },
  ])('made or edited with $given keeps $kept', ({ given, kept }) => {
    expect(createBoat({ id: ID, name: 'Tern', ...given }, 1000)).toMatchObject(kept);
    expect(editBoat(boat, 2000, given)).toMatchObject(kept);
  });

  it('has a newer stamp after every change, and only after a change', () => {
    expect(editBoat(boat, 5000, { draftMeters: 25, name: undefined })).toBe(boat);
    const renamed = editBoat(boat, 1000, { name: 'Turnstone' });
    expect(renamed.updatedAt).toBe(1001);
    expect(editBoat(renamed, 5, { beamMeters: 3 }).updatedAt).toBe(1002);
    const removed = deleteBoat(renamed, 5);
    expect(removed).toMatchObject({ deletedAt: 1001, updatedAt: 1001 });
    expect(deleteBoat(removed, 9000)).toBe(removed);
  });

  it('is read back as it was stored, and from an incomplete record as far as it goes', () => {
    const kept = { ...boat, wireRaw: { hull: 'steel' } };
    expect(parseBoat(JSON.parse(JSON.stringify(kept)))).toEqual(kept);
    expect(
      parseBoat({ id: 'b', name: 'Old', draftMeters: '2', propulsion: 'steam' }),
    ).toMatchObject({ name: 'Old', draftMeters: null, propulsion: 'sail', deletedAt: null });
    expect(parseBoat({ name: 'No id' })).toBeNull();
  });
});

it.each([
  { draft: 1.8, margin: 0.5, meters: 2.3, rawMeters: 2.3 },
  { draft: 0.1, margin: 0, meters: 0.5, rawMeters: 0.1 },
  { draft: 15, margin: 10, meters: 20, rawMeters: 25 },
])('a draught of $draft m and a margin of $margin m are a safety depth of $meters m', (row) => {
  expect(derivedSafetyDepth(row.draft, row.margin)).toMatchObject({
    meters: row.meters,
    rawMeters: row.rawMeters,
  });
});

it.each([
  { draft: 2, margin: null, missing: 'margin' },
  { draft: Number.NaN, margin: 0, missing: 'draft' },
  { draft: null, margin: null, missing: 'both' },
])('without a $missing measure there is no safety depth', ({ draft, margin, missing }) => {
  expect(derivedSafetyDepth(draft, margin)).toBeNull();
  expect(missingBasis(draft, margin)).toBe(missing);
});
