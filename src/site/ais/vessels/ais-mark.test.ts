/*
 * Checks how AIS targets and aids become marks: their shape, heading, label and drawing order. Two
 * further tests cover the choice of readable names and the corner in which a card appears. All of
 * them call plain functions with fixed values, so no map or page is needed.
 */
import { describe, expect, it } from 'vitest';
import { aisTarget } from '../../../instruments/ais/ais-target.fixture.ts';
import type { AisAid, AisTarget } from '../../../instruments/ais/ais-target.ts';
import { readableLabels } from '../../map/overlays/readable-labels.ts';
import { cardCorner } from '../cards/card-corner.ts';
import { planAisMarks } from './ais-mark.ts';

const markOf = (changes: Partial<AisTarget>) => planAisMarks([aisTarget(changes)], [])[0]!;

describe('marks', () => {
  // The first two rows hold the limit of making way between 0.8 and 0.81 knots. A missing course
  // or a stale report also gives the block, whose heading is 0 and not null.
  it.each<[Partial<AisTarget>, string, number | null]>([
    [{ cogDegreesTrue: 90, sogKnots: 0.81 }, 'hull', 90],
    [{ cogDegreesTrue: 90, sogKnots: 0.8 }, 'block', 0],
    [{ cogDegreesTrue: null, sogKnots: 12 }, 'block', 0],
    [{ cogDegreesTrue: 90, sogKnots: 12, staleness: 'stale' }, 'block', 0],
  ])('of a vessel with %o', (changes, shape, heading) => {
    expect(markOf(changes)).toMatchObject({ look: { kind: 'vessel', shape }, heading });
  });

  it('of a beacon never turn, and one that calls for help lies over everything', () => {
    const beacon = { mmsi: 974_000_001, navigationalStatus: 15 };
    expect(markOf(beacon)).toMatchObject({
      look: { kind: 'distress', mode: 'test' },
      heading: null,
      label: 'EPIRB-AIS · test',
    });
    const calls = aisTarget({ ...beacon, navigationalStatus: 14 });
    const aid: AisAid = {
      mmsi: 993_000_001,
      latitude: 0,
      longitude: 0,
      aidType: 1,
      name: 'WRECK',
      accuracyFlag: true,
      virtual: true,
      offPosition: null,
      ageMs: 0,
      staleness: 'current',
    };
    // Given out of order on purpose: the result has to be sorted by MMSI within each layer.
    const vessels = [aisTarget({ mmsi: 3 }), calls, aisTarget({ mmsi: 2 })];
    const order = (alarming: number[]) =>
      planAisMarks(vessels, [aid], new Set(alarming)).map(({ mmsi }) => mmsi);
    // With no alarm the aid lies over both vessels; an alarm for 2 lifts that vessel above the
    // aid, but still below the beacon that calls.
    expect(order([])).toEqual([2, 3, aid.mmsi, calls.mmsi]);
    expect(order([2])).toEqual([3, aid.mmsi, 2, calls.mmsi]);
  });
});

it('leaves out names that would hide a vessel or another name', () => {
  const item = (x: number, y: number) => ({
    at: { x, y },
    label: { x: x + 9, y: y - 9, width: 60, height: 18 },
  });
  // The first name covers y from -9 to 9 and the third from 7 to 25, so they overlap and the
  // earlier one stays. The last starts at 91 and is clear of both.
  const [first, besideMark, underFirst, free] = [
    item(0, 0),
    item(200, 0),
    item(0, 16),
    item(0, 100),
  ];
  // Has no name itself, but its point at x 230 lies within the second name, which runs from 209 to
  // 269.
  const neighbour = { at: { x: 230, y: 0 }, label: null };
  expect(readableLabels([first, besideMark, underFirst, free, neighbour])).toEqual([first, free]);
});

it.each([
  [{ x: 900, y: 500 }, 'top-leading'],
  [{ x: 100, y: 100 }, 'bottom-trailing'],
  [{ x: 500, y: 300 }, 'bottom-trailing'],
  [null, 'bottom-trailing'],
])('tells of a vessel at %o in the corner farthest from it', (at, corner) => {
  expect(cardCorner(at, { width: 1000, height: 600 })).toBe(corner);
});
