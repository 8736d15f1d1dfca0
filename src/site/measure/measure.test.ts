import { describe, expect, it, vi } from 'vitest';
import { distanceAndBearing, type Position } from '../../lib/geodesy.ts';
import { shareRail } from '../chart-frame/rail-room.ts';
import { cardPlacementForm } from '../preferences/card-placement.ts';
import {
  cardCornerAt,
  docksAt,
  heightAboveLine,
  keepInRoom,
  railGroundFor,
} from './card-placement.ts';
import { measureMenuItems } from './measure-menu.ts';
import { chipName, pointName, saidMeasured } from './measure-words.ts';
import {
  addPoint,
  appendAt,
  finishAt,
  handyLengthPx,
  type MeasureState,
  measuredSpans,
  movePoint,
  OFF,
  removePoint,
  startAt,
} from './measurement.ts';
import { chooseScaleLength, nmText } from './scale-choice.ts';
import { spanAcross } from './span-across.ts';
import { placeSpanLabels, spanLabelAnchor } from './span-labels.ts';

const at = (latitude: number, longitude: number): Position => ({ latitude, longitude });
/**
 * The last point is the active one unless a test says otherwise, as it is after a point has been
 * appended.
 */
const placed = (points: Position[], active = points.length - 1): MeasureState => ({
  kind: 'placed',
  points,
  active,
});
/**
 * Exactly as many points as a measurement may have, one degree apart on the equator.
 */
const TWELVE = Array.from({ length: 12 }, (_, index) => at(0, index));

describe('a measurement', () => {
  it('goes from one point to the next', () => {
    const placing = startAt(OFF, at(0, 0));
    // While placing, index 0 is the one point there is, so moving it replaces `from`.
    expect(movePoint(placing, 0, at(1, 0))).toEqual({ kind: 'placing', from: at(1, 0) });
    expect(finishAt(placing, at(0, 1))).toEqual(placed([at(0, 0), at(0, 1)]));
    // `toBe` asks for the very same object: a refused change must not make a copy.
    expect(finishAt(OFF, at(0, 1))).toBe(OFF);
    expect(finishAt(placing, at(Number.NaN, 1))).toBe(placing);
  });

  it('grows in its own direction, never by more than its last span', () => {
    // Measures the span between the last two points after the addition, so the result shows both
    // how far and which way the new point was set.
    const spanAfter = (state: MeasureState, distance: number) => {
      const grown = addPoint(state, distance);
      const [from, to] = grown.kind === 'placed' ? grown.points.slice(-2) : [];
      return distanceAndBearing(from!.latitude, from!.longitude, to!.latitude, to!.longitude);
    };
    // A sixtieth of a degree of latitude is about 1853.25 m here. Asked for 500 m, the new span is
    // 500 m; asked for 5000 m, it stops at the length of the span before it.
    const mile = placed([at(0, 0), at(1 / 60, 0)]);
    expect(spanAfter(mile, 500).distanceMeters).toBeCloseTo(500, 3);
    expect(spanAfter(mile, 5000).distanceMeters).toBeCloseTo(1853.25, 1);
    expect(spanAfter(mile, 500).initialBearingDegreesTrue).toBeCloseTo(0, 6);
    // Two points in one place give no direction, so the new one goes due east. The length cap does
    // not apply then, and 5000 m from 179.999° crosses the 180th meridian.
    const point = placed([at(10, 179.999), at(10, 179.999)]);
    expect(spanAfter(point, 5000).initialBearingDegreesTrue).toBeCloseTo(90, 6);
  });

  it('has two points at least and twelve at most', () => {
    // Both limits at once: twelve points take no more by either way of adding, and two can't lose
    // one.
    const [full, two] = [placed(TWELVE), placed([at(0, 0), at(0, 1)])];
    expect([addPoint(full, 100), appendAt(full, at(1, 1)), removePoint(two)]).toEqual([
      full,
      full,
      two,
    ]);
    const three = [at(0, 0), at(0, 1), at(0, 2)];
    // Removing index 0 leaves 0 active, as the index before it would be -1. Without an index the
    // active point goes, here 2, and 1 becomes active.
    expect(removePoint(placed(three), 0)).toEqual(placed([three[1]!, three[2]!], 0));
    expect(removePoint(placed(three))).toEqual(placed([three[0]!, three[1]!], 1));
  });

  it('says its figures in words', () => {
    // One span east along the equator, then one north, each a sixtieth of a degree: 1853.25 / 1852
    // rounds to 1.00 nm, and the two together to 2.00 nm.
    const spans = measuredSpans([at(0, 0), at(0, 1 / 60), at(1 / 60, 1 / 60)]);
    expect(saidMeasured(spans.slice(0, 1), 'metric')).toMatch(
      /^1\.00 nm, 090°T\. STRAIGHT-LINE GEOMETRY BETWEEN TWO PLACED POINTS\. NOT A COURSE/,
    );
    expect(saidMeasured(spans, 'metric')).toMatch(
      /^2\.00 nm total across 3 placed points, 2 spans\. STRAIGHT-LINE GEOMETRY BETWEEN PLACED/,
    );
    expect([0, 1].map((index) => pointName(index, spans, 'metric'))).toEqual([
      'Point 1 of 3.',
      'Point 2 of 3. 1.00 nm, 090°T from point 1.',
    ]);
    expect(chipName(spans, 'metric')).toBe(
      'MEASURE, 2.00 nm across 3 points, collapsed. Show the measure card.',
    );
  });
});

it('starts across the middle of a chart that has room for it', () => {
  // The shorter side counts: 0.18 × 600 = 108. A side of exactly 60 is still too small.
  expect(handyLengthPx(1000, 600)).toBe(108);
  expect(handyLengthPx(1000, 60)).toBeNull();
});

it('starts on the globe, however small that is', () => {
  // A globe that ends 60 px from the middle of the chart: beyond that `unproject` gives NaN.
  // Inside it, one pixel is one degree, which makes the result easy to read.
  const map = {
    getContainer: () => ({ clientWidth: 1000, clientHeight: 600 }),
    getCenter: () => ({ lng: 0, lat: 0 }),
    getPitch: () => 0,
    getVerticalFieldOfView: () => 36,
    unproject: ([x]: [number, number]) => ({ lng: Math.abs(x - 500) < 60 ? x - 500 : NaN, lat: 0 }),
    project: ([lng]: [number, number]) => ({ x: lng + 500, y: 300 }),
  };
  // The first try, 108 px to each side, misses the globe. Halved to 54 px, both ends land on it.
  expect(spanAcross(map as never)).toEqual([at(0, -54), at(0, 54)]);
});

describe('the menu', () => {
  // The fix is taken at time 0, so `ageMs` as the present time is also its age. The `boat` object
  // is handed back so that a test can change it after the items were made.
  const menu = (state: MeasureState, ageMs = 0, isLocating = true, target = at(1, 1)) => {
    const acts = { startAt: vi.fn(), finishAt: vi.fn(), appendAt: vi.fn() };
    const boat = { fix: { ...at(5, 5), at: 0 }, isLocating, now: ageMs };
    const items = measureMenuItems({ state, target, boat: () => boat, ...acts });
    // Disabled items are put in brackets, so one list of strings checks wording, order and state
    // together.
    const labels = items.map(({ label, disabled }) => (disabled ? `(${label})` : label));
    return { items, labels, acts, boat };
  };

  it.each<[string, string[], ReturnType<typeof menu>]>([
    ['nothing', ['Measure from here', 'Measure from my position'], menu(OFF)],
    [
      'one point',
      ['Measure to here', 'Measure from here', '(Measure from my position — turn on Locate first)'],
      menu({ kind: 'placing', from: at(0, 0) }, 0, false),
    ],
    [
      'a full measurement',
      [
        '(Add a point here — the measurement is full at 12 points)',
        'Measure from here instead',
        '(Measure from my position — no position fix on this device)',
      ],
      menu(placed(TWELVE), 30_001),
    ],
  ])('with %s', (_case, labels, shown) => expect(shown.labels).toEqual(labels));

  // The item reads the boat again at each press. The second press finds a fix 31 seconds old,
  // which no longer counts, so the number of calls stays at one.
  it('measures from where the boat is when the item is pressed, if she is anywhere', () => {
    const { items, acts, boat } = menu(OFF);
    items.at(-1)!.onSelect();
    expect(acts.startAt).toHaveBeenCalledWith(boat.fix);
    boat.now = 31_000;
    items.at(-1)!.onSelect();
    expect(acts.startAt).toHaveBeenCalledTimes(1);
  });
});

it('labels the spans that have room for it, the earlier first', () => {
  // The second label is 50 px from the first, under the 64 px needed, and is dropped. It takes no
  // room, so the third, exactly 64 px from the first, may stand; at 50 px long it has room for the
  // distance alone. A length of 39 px is one short of the least.
  const span = (lengthPx: number, x: number) => ({ lengthPx, middle: { x, y: 0 } });
  expect(
    placeSpanLabels([
      span(80, 0),
      span(80, 50),
      span(50, 64),
      span(39, 500),
      { lengthPx: 80, middle: null },
    ]),
  ).toEqual(['both', 'none', 'distance', 'none', 'none']);
  const middle = { x: 50, y: 50 };
  // The same line drawn either way has its label 20 px above it. On an upright line the label
  // stands 20 px to the right.
  expect(spanLabelAnchor({ x: 0, y: 50 }, { x: 100, y: 50 }, middle)).toEqual({ x: 50, y: 30 });
  expect(spanLabelAnchor({ x: 100, y: 50 }, { x: 0, y: 50 }, middle)).toEqual({ x: 50, y: 30 });
  expect(spanLabelAnchor({ x: 50, y: 0 }, { x: 50, y: 100 }, middle)).toEqual({ x: 70, y: 50 });
});

describe('the card', () => {
  const room = {
    chart: { width: 1000, height: 600 },
    card: { width: 340, height: 200 },
    controls: 68,
    topReserve: 100,
    bottomReserve: 80,
    leadingTop: 76,
  };

  // Numbers outside 0 to 1 are brought to the nearest end. A value of the wrong type discards the
  // whole text, its valid `y` too, and gives the same default as unreadable text.
  it.each([
    ['{"at":"float","x":1.7,"y":-2,"docked":true}', { at: 'float', x: 1, y: 0, docked: true }],
    ['{"at":"float","x":"0.5","y":0.2}', { at: 'top', x: 0.5, y: 0, docked: false }],
    ['rubbish', { at: 'top', x: 0.5, y: 0, docked: false }],
  ])('reads %s', (text, placement) => expect(cardPlacementForm.read(text)).toEqual(placement));

  it('stays within the chart, above what stands at its foot', () => {
    const onTop = cardPlacementForm.read('')!;
    const high = { ...room, chart: { width: 1000, height: 900 } };
    // Centred: (1000 − 340) / 2 = 330, and 12 px below the top reserve of 100.
    expect(cardCornerAt(onTop, high)).toEqual({ x: 330, y: 112 });
    // Where a new measurement begins.
    expect(cardCornerAt(onTop, room)).toEqual({ x: 12, y: 76 });
    // The lowest corner is 600 − 80 − 200 − 12 = 308.
    expect(keepInRoom({ x: -50, y: 900 }, room)).toEqual({ x: 12, y: 308 });
    // Beside the controls, where the man-overboard button stands.
    expect(keepInRoom({ x: 900, y: 200 }, room)).toEqual({ x: 592, y: 200 });
    const phone = { ...room, chart: { width: 390, height: 844 } };
    expect(heightAboveLine({ x: 12, y: 180 }, phone)).toBe(220);
    // Below the way back to who fell over board.
    expect(cardCornerAt(onTop, { ...phone, leadingTop: 446 })).toEqual({ x: 12, y: 446 });
  });

  it('has the rail give way where it stands over that, to its figures first', () => {
    // The larger claim reaches to the card's foot, measured from the rail's top: 128 + 170 − 84 =
    // 214.
    const claim = railGroundFor({ x: 12, y: 128 }, 170, 84);
    expect(claim).toEqual([
      { rank: 'opened', least: 120 },
      { rank: 'result', least: 214 },
    ]);
    const [way, tide] = [
      { rank: 'way', least: 62 } as const,
      { rank: 'reading', least: 44 } as const,
    ];
    // Each number says how many steps of a claim are granted. Of 220 px, 120 and 62 leave 38, too
    // little for the 44 of the tide or for the card's second step.
    expect(shareRail([[tide], claim, [way]], 220)).toEqual([0, 1, 1]);
    // Further across the chart the card doesn't stand over the rail and claims nothing.
    expect(railGroundFor({ x: 400, y: 128 }, 170, 84)).toEqual([]);
  });

  it('docks at the edge', () => {
    // Either the card's left edge or the pointer may be near enough to the edge; one of them will
    // do.
    expect([docksAt(20, 300), docksAt(40, 40), docksAt(40, 30)]).toEqual([true, false, true]);
  });
});

// At 10 m a pixel, 282 px hold 2820 m or 1.52 nm, so 1 nm is chosen and is 1852 / 10 = 185.2 px
// long. At 0.05 m there is room for less than the shortest length. At 1e9 the list ends at 10,000
// nm, however much more would fit.
it.each([
  [10, 282, 1, 185.2],
  [0.05, 282, undefined, undefined],
  [1e9, 282, 10_000, 0.01852],
  [null, 282, undefined, undefined],
])('chooses a scale for %s metres a pixel', (metresPerPixel, room, valueNm, lengthPx) => {
  const choice = chooseScaleLength(metresPerPixel, room);
  expect(choice?.valueNm).toBe(valueNm);
  if (lengthPx) expect(choice?.lengthPx).toBeCloseTo(lengthPx, 4);
});

it('writes the lengths of a scale', () => {
  // 0.0125 is rounded up at the third decimal, and whole numbers get no decimal point.
  expect([0.0125, 0.5, 1, 10_000].map(nmText)).toEqual(['0.013 nm', '0.5 nm', '1 nm', '10000 nm']);
});
