import { expect, it } from 'vitest';
import { type ProjectingMap, screenView } from './screen-view.ts';

const WORLD_PX = 512 * 2 ** 14;
const HEIGHT = 900;
/** Half of it has a tangent of a third. */
const FIELD_OF_VIEW = (2 * Math.atan(1 / 3) * 180) / Math.PI;

/** A chart at the equator that is looked at to the north, from 1350 pixels away. */
function tiltedMap(pitch: number, lng = 0): ProjectingMap {
  const tilt = (pitch * Math.PI) / 180;
  const eye = HEIGHT / 2 / (1 / 3);
  return {
    project([longitude, latitude]) {
      if (Number.isNaN(longitude + latitude)) throw new Error('Invalid LngLat object');
      const east = ((longitude - lng) / 360) * WORLD_PX;
      const north = (latitude / 360) * WORLD_PX;
      const depth = eye + north * Math.sin(tilt);
      return {
        x: 500 + (east * eye) / depth,
        y: HEIGHT / 2 - (north * Math.cos(tilt) * eye) / depth,
      };
    },
    unproject: () => ({ lng: 0, lat: 0 }),
    getCenter: () => ({ lng, lat: 0 }),
    getZoom: () => 14,
    getBearing: () => 0,
    getPitch: () => pitch,
    getVerticalFieldOfView: () => FIELD_OF_VIEW,
    getContainer: () => ({ clientWidth: 1000, clientHeight: HEIGHT }),
  };
}

const at = (latitude: number, longitude = 0) => ({ latitude, longitude });

it('a line that runs past the eye ends before it', () => {
  const view = screenView(tiltedMap(80));
  const [line, ...more] = view.line([at(0.01), at(0), at(-0.5), at(-0.6)]);
  expect(more).toEqual([]);
  expect(line).toHaveLength(3);
  // Down and off the screen; a place behind the eye would be drawn in the sky.
  expect(line!.at(-1)!.y).toBeGreaterThan(HEIGHT);
  expect(view.point(at(-0.5))).toBeNull();
});

it('shows nothing of a place that is none', () => {
  const view = screenView(tiltedMap(0));
  expect(view.point(at(Number.NaN))).toBeNull();
  expect(
    view.line([at(0), at(0, 1), at(Number.NaN), at(0, Number.POSITIVE_INFINITY)]),
  ).toHaveLength(1);
  expect(view.metresPerPixel(at(0, Number.NaN))).toBeNull();
});

it('shows the boat in the copy of the world that is on the screen', () => {
  const view = screenView(tiltedMap(0, -179.99));
  expect(view.point(at(0, 179.99))!.x).toBeCloseTo(500 - (0.02 / 360) * WORLD_PX);
  const [line] = view.line([at(0, 179.99), at(0, 180.01)]);
  expect(line!.map(({ x }) => Math.round(x))).toEqual([34, 500]);
  expect(view.metresPerPixel(at(0))).toBeCloseTo(40_030_228 / WORLD_PX, 1);
});

it('tells where a course leads on a chart that is turned or tilted', () => {
  const turned = screenView({ ...tiltedMap(0), getBearing: () => 90 });
  expect(turned.turn(at(0), 90)).toBe(0);
  // What leads away from the eye is shortened: a course to the north-east lies flatter.
  expect(screenView(tiltedMap(60)).turn(at(0), 45)).toBeCloseTo(63.4, 0);
  // Twice as many metres lie along a pixel up the screen as across it.
  const { metresPerPixel } = screenView(tiltedMap(60));
  expect(metresPerPixel(at(0), 0)! / metresPerPixel(at(0))!).toBeCloseTo(2, 1);
});
