import { describe, expect, it } from 'vitest';
import type { FixSample } from '../../instruments/position-fix/fix-sample.ts';
import { METRES_PER_NM, type Position } from '../../lib/geodesy.ts';
import type { ProjectingMap } from '../../lib/map/screen-view.ts';
import { screenView } from '../../lib/map/screen-view.ts';
import { fixedReading } from '../position/position-reading.fixture.ts';
import { courseUpBearing, type PositionReading } from '../position/position-reading.ts';
import { chooseRingStep, cogLineLengthM, cogLinePoints, thinTrail } from './own-ship-lines.ts';
import { type OwnShipPicture, pictureOwnShip } from './own-ship-picture.ts';
import { planCogLine, planOwnShipMarker, planRangeRings } from './own-ship-plan.ts';

const KNOT = METRES_PER_NM / 3600;

it('turns a course-up chart under way, and leaves it as it is at anchor', () => {
  const turnsTo = (knots: number) => courseUpBearing(fixedReading({ speedMps: knots * KNOT }));
  expect([5, 0.3].map(turnsTo)).toEqual([90, null]);
});

it.each<{
  name: string;
  fix?: Partial<FixSample>;
  changes?: Partial<PositionReading>;
  ship: 'dot' | 'arrow' | 'faded dot' | 'withheld' | 'noCurrentFix';
  rings: string;
  cogLine: string;
}>([
  {
    name: '0.8 kn',
    fix: { speedMps: 0.8 * KNOT },
    ship: 'dot',
    rings: 'drawn',
    cogLine: 'notMakingWay',
  },
  {
    name: '0.81 kn',
    fix: { speedMps: 0.81 * KNOT },
    ship: 'arrow',
    rings: 'drawn',
    cogLine: 'drawn',
  },
  {
    name: 'no course',
    fix: { courseDegreesTrue: null },
    ship: 'dot',
    rings: 'drawn',
    cogLine: 'notMakingWay',
  },
  {
    name: 'a silent feed',
    changes: { stale: true },
    ship: 'faded dot',
    rings: 'stale',
    cogLine: 'stale',
  },
  {
    name: 'a fix that can not be',
    changes: { gate: { kind: 'held', heldMs: 0, ignored: { reason: 'noStatedAccuracy' } } },
    ship: 'withheld',
    rings: 'withheld',
    cogLine: 'withheld',
  },
  {
    name: 'a fix too wide to show',
    changes: { quality: { tier: 'unusable', accuracyM: 900 } },
    ship: 'withheld',
    rings: 'withheld',
    cogLine: 'withheld',
  },
  {
    name: 'none',
    changes: { state: { kind: 'waiting' } },
    ship: 'noCurrentFix',
    rings: 'noCurrentFix',
    cogLine: 'noCurrentFix',
  },
])('with $name the boat is: $ship', ({ fix, changes, ship, rings, cogLine }) => {
  const plan = planOwnShipMarker(fixedReading(fix, changes));
  const shape = plan.draw && (plan.courseDegreesTrue === null ? 'dot' : 'arrow');
  expect(plan.draw ? `${plan.stale ? 'faded ' : ''}${shape}` : plan.reason).toBe(ship);
  expect([planRangeRings(plan, true), planCogLine(plan, true)]).toEqual([rings, cogLine]);
  expect(planCogLine(plan, false)).toBe('hidden');
});

it.each([
  { miles: 0.2, step: null },
  { miles: 1.2, step: { stepNm: 0.25, count: 4 } },
  { miles: 3, step: { stepNm: 1, count: 3 } },
  { miles: 4.99, step: { stepNm: 1, count: 4 } },
  { miles: 5000, step: { stepNm: 100, count: 4 } },
  { miles: Number.NaN, step: null },
])('a view that reaches $miles miles has the rings $step', ({ miles, step }) => {
  expect(chooseRingStep(miles * METRES_PER_NM)).toEqual(step);
});

it('the line ahead crosses the view and the date line', () => {
  expect([800, 40_000, 9e6, null].map(cogLineLengthM)).toEqual([2000, 60_000, 2_000_000, 75_000]);
  const points = cogLinePoints({ latitude: 0, longitude: 179.9 }, 90, 100_000);
  expect(points).toHaveLength(6);
  expect(points.at(-1)?.longitude).toBeCloseTo(180.8, 1);
});

it('a long trail keeps its ends and loses what can not be seen', () => {
  const trail = [0, 1].map((leg) =>
    Array.from({ length: 5000 }, (_, index) => ({ latitude: leg, longitude: index * 1e-5 })),
  );
  const thinned = thinTrail([...trail, [{ latitude: 5, longitude: 5 }]], 1, 2000);
  expect(thinned.flat().length).toBeLessThanOrEqual(2000);
  expect(thinned.flat().length).toBeGreaterThan(800);
  expect(thinned.map((leg) => [leg[0], leg.at(-1)])).toEqual(
    trail.map((leg) => [leg[0], leg.at(-1)]),
  );
});

/** Flat and from straight above, like a chart at harbour scale, with 030 up. */
const flatMap = (pxPerDegree: number): ProjectingMap => ({
  project([lon, lat]) {
    const [east, north] = [lon * pxPerDegree, lat * pxPerDegree];
    const [sine, cosine] = [0.5, Math.sqrt(0.75)];
    return { x: 500 + east * cosine - north * sine, y: 400 - north * cosine - east * sine };
  },
  unproject: ([x, y]) => ({ lng: (x - 500) / pxPerDegree, lat: (400 - y) / pxPerDegree }),
  getCenter: () => ({ lng: 0, lat: 0 }),
  getZoom: () => 12,
  getBearing: () => 30,
  getPitch: () => 0,
  getVerticalFieldOfView: () => 36.87,
  getContainer: () => ({ clientWidth: 1000, clientHeight: 800 }),
});
const PX_PER_DEGREE_OF_A_METRE = 111_195;

describe('on the screen', () => {
  const picture = (
    accuracyM: number | null,
    metresPerPixel: number,
    at: Position,
  ): OwnShipPicture => {
    const view = screenView(flatMap(PX_PER_DEGREE_OF_A_METRE / metresPerPixel));
    const ship = { draw: true, at, accuracyM, courseDegreesTrue: 90, stale: false } as const;
    return pictureOwnShip(view, ship, { rings: true, cogLine: true });
  };

  it('she points along her course on a turned chart, with rings and labels around her', () => {
    const { mark, ringStep, ringLabels, rings, cogLine } = picture(5, 13.9, {
      latitude: 0,
      longitude: 0,
    });
    expect(mark).toMatchObject({ x: 500, y: 400, accuracyPx: null });
    expect(mark?.turnDegrees).toBeCloseTo(60);
    expect(ringStep).toEqual({ stepNm: 1, count: 3 });
    expect(ringLabels.map(({ text }) => text)).toEqual(['1 nm', '2 nm', '3 nm']);
    expect(rings.match(/M/g)).toHaveLength(3);
    expect(cogLine).toMatch(/^M500\.0,400\.0L\d/);
  });

  it.each([
    { accuracyM: 45, metresPerPixel: 1.5, radius: 30 },
    { accuracyM: 45, metresPerPixel: 3.75, radius: null },
    { accuracyM: 30, metresPerPixel: 0.5, radius: null },
    { accuracyM: null, metresPerPixel: 0.5, radius: null },
  ])('the circle of $accuracyM m at $metresPerPixel m a pixel: $radius', (trial) => {
    const { mark } = picture(trial.accuracyM, trial.metresPerPixel, { latitude: 0, longitude: 0 });
    if (trial.radius === null) expect(mark?.accuracyPx).toBeNull();
    else expect(mark?.accuracyPx).toBeCloseTo(trial.radius, 0);
  });
});
