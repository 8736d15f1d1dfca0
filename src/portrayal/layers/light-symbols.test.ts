import { describe, expect, it } from 'vitest';
import { evaluate } from '../language/evaluate.fixture.ts';
import { draws, propertyOf } from './layers.fixture.ts';
import {
  buildLampLayers,
  buildSectorLightLayers,
  lightSymbolExpression,
  sectoredLightTest,
} from './light-symbols.ts';

type Light = Record<string, unknown>;

/** The sprites that a light is drawn with, and how many degrees each is turned. */
function sprites(light: Light, zoom = 12) {
  const drawn = buildSectorLightLayers('charts').filter((layer) => draws(layer, light, zoom));
  return drawn.map((layer) => {
    const turn = Number(propertyOf(layer, 'icon-rotate', light));
    return `${propertyOf(layer, 'icon-image', light)} ${Math.round(turn * 100) / 100}`;
  });
}

it.each([
  { light: { CATLIT: '["11"]', COLOUR: 3 }, image: 'LIGHTS82' },
  { light: { CATLIT: 9 }, image: 'LIGHTS81' },
  { light: { COLOUR: '["3"]' }, image: 'LIGHTS11' },
  { light: { COLOUR: '4,1' }, image: 'LIGHTS12' },
  { light: { COLOUR: 6 }, image: 'LIGHTS13' },
  { light: { COLOUR: '["1","3","4"]' }, image: 'LITDEF11' },
  { light: {}, image: 'LITDEF11' },
])('the flare of $light is $image', ({ light, image }) => {
  expect(evaluate(lightSymbolExpression(), light)).toBe(image);
});

describe('sectors', () => {
  it.each([
    {
      light: { SECTR1: 350, SECTR2: 10, COLOUR: 3 },
      drawn: ['SL:ARC-LITRD-016 530', 'SL:ARC-LITRD-004 546', 'SL:LEG 530', 'SL:LEG 190'],
    },
    {
      light: { SECTR1: 10, SECTR2: 9.7, COLOUR: '["1"]' },
      drawn: ['SL:ARC-LITYW-320 189.85', 'SL:ARC-LITYW-040 509.85', 'SL:LEG 190', 'SL:LEG 189.7'],
    },
    {
      light: { SECTR1: 90, SECTR2: 90.3, COLOUR: '[4]' },
      drawn: ['SL:ARC-LITGN-001 269.65', 'SL:LEG 270', 'SL:LEG 270.3'],
    },
    {
      light: { SECTR1: '0', SECTR2: '63', COLOUR: '["1","3","4"]' },
      drawn: ['SL:ARC-CHMGD-056 180', 'SL:ARC-CHMGD-007 236', 'SL:LEG 180', 'SL:LEG 243'],
    },
    {
      light: { SECTR1: 0, SECTR2: 64, COLOUR: 4, LITVIS: '["7"]' },
      drawn: ['SL:ARC-CHBRN-064 180', 'SL:LEG 180', 'SL:LEG 244'],
    },
    { light: { SECTR1: 0, SECTR2: 360, COLOUR: 3 }, drawn: [] },
    { light: { SECTR1: 45, COLOUR: 3 }, drawn: [] },
  ])('$light', ({ light, drawn }) => {
    expect(sprites(light)).toEqual(drawn);
  });

  it('lays the pieces end to end', () => {
    // In steps of 7, every number of small pieces comes up beside every number of large ones.
    for (let sweep = 1; sweep < 360; sweep += 7) {
      const pieces = sprites({ SECTR1: 0, SECTR2: sweep, COLOUR: 1 }).filter((sprite) =>
        sprite.startsWith('SL:ARC'),
      );
      const end = pieces.reduce((from, piece) => {
        const [, extent, turn] = /-(\d+) (\d+)$/.exec(piece) ?? [];
        expect(Number(turn)).toBe(180 + from);
        return from + Number(extent);
      }, 0);
      expect(end).toBe(sweep);
    }
  });

  it('is there as soon as the tiles have the light, however far it reaches', () => {
    const light = { SECTR1: 0, SECTR2: 90, COLOUR: 3 };
    expect(sprites({ ...light, VALNMR: 30 }, 5)).toEqual([]);
    expect(sprites({ ...light, VALNMR: 3 }, 6)).not.toEqual([]);
  });

  it('keeps the light of each piece on the light, and widens the arcs that are marked', () => {
    const [arc64, arc8] = buildSectorLightLayers('charts');
    const light = { SECTR1: 0, SECTR2: 128 + 40, COLOUR: 3 };
    expect(propertyOf(arc64, 'icon-offset', light)).toEqual([17.5, -6.5]);
    expect(propertyOf(arc8, 'icon-offset', light)).toEqual([11.5, -28.5]);
    expect(propertyOf(arc64, 'icon-size', {}, 14)).toBe(0.9063);
    expect(propertyOf(arc64, 'icon-size', { _sectorArcExt: true }, 14)).toBeCloseTo(0.9063 * 1.25);
  });

  it('are no sectors when the limits are equal or one is missing', () => {
    const isSectored = (light: Light) => evaluate(sectoredLightTest(), light);
    expect(isSectored({ SECTR1: 90, SECTR2: 90 })).toBe(false);
    expect(isSectored({ SECTR1: 90 })).toBe(false);
    expect(isSectored({ SECTR1: 90, SECTR2: 80 })).toBe(true);
  });
});

it('lights lamps under all-round lights that burn, by their range', () => {
  const lamps = buildLampLayers('charts', 'NIGHT');
  const radii = (light: Light) => lamps.map((lamp) => propertyOf(lamp, 'circle-radius', light));
  expect(radii({ valnmr: '2' })).toEqual([6, expect.closeTo(1.667)]);
  expect(radii({ VALNMR: 30 })).toEqual([20, 3.5]);
  const isLit = (light: Light) => lamps.some((lamp) => draws(lamp, light));
  expect(isLit({ COLOUR: 1 })).toBe(true);
  for (const light of [{ SECTR1: 0 }, { SIGSEQ: '1.0+(1.0)' }, { STATUS: 11 }]) {
    expect(isLit(light)).toBe(false);
  }
});
