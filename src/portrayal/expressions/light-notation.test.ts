import { describe, expect, it } from 'vitest';
import {
  copyLightAttributes,
  describeLight,
  isExtinguished,
  lightAttributesOf,
  shortLightCharacteristic,
} from '../aids/light-notation.ts';
import { evaluate } from '../language/evaluate.fixture.ts';
import { extinguishedCondition, lightDescriptionExpression } from './light-notation-expression.ts';

const lights = [
  {
    light: { LITCHR: 2, SIGGRP: '(3)', COLOUR: '["1"]', SIGPER: 10, HEIGHT: 12.4, VALNMR: 15 },
    notation: 'Fl(3) W 10s 12m 15M',
    inFeet: 'Fl(3) W 10s 41ft 15M',
    short: 'Fl(3) W 10s',
  },
  {
    light: { LITCHR: '8', SIGGRP: '(2+1)', COLOUR: '["3","1"]', SIGPER: '12', VALNMR: 9 },
    notation: 'Oc(2+1) WR 12s 9M',
    short: 'Oc(2+1) WR 12s',
  },
  {
    light: { LITCHR: 1, COLOUR: '["1","3","4"]', CATLIT: '["1"]', HEIGHT: 5 },
    notation: 'Dir F WRG 5m',
    inFeet: 'Dir F WRG 16ft',
    short: 'F WRG',
  },
  { light: { LITCHR: 2, SIGGRP: '(1)', COLOUR: 4, SIGPER: 4 }, notation: 'Fl G 4s' },
  { light: { LITCHR: 2, SIGGRP: '(2)(1)' }, notation: 'Fl(2)(1)' },
  {
    light: { LITCHR: 25, SIGGRP: '(6)(1)', COLOUR: 1, SIGPER: 15, VALNMR: 8 },
    notation: 'Q(6)+LFl W 15s 8M',
    short: 'Q(6)+LFl W 15s',
  },
  { light: { LITCHR: 25, SIGGRP: '(6)' }, notation: 'Q(6)+LFl' },
  { light: { LITCHR: 26, SIGGRP: '(1)(1)' }, notation: 'VQ+LFl' },
  { light: { LITCHR: 27, SIGGRP: '(9)(2)' }, notation: 'UQ(9)+LFl(2)' },
  { light: { LITCHR: 25, COLOUR: 1 }, notation: 'Q+LFl W' },
  {
    light: {
      LITCHR: 4,
      COLOUR: '["1"]',
      MLTYLT: 2,
      CATLIT: '["20"]',
      STATUS: '["2","11"]',
      VALNMR: 3,
    },
    notation: '2 Q W (vert) 3M (occas) (extinguished)',
    short: 'Q W',
  },
  {
    light: {
      LITCHR: 7,
      COLOUR: '["1","3","4"]',
      SIGPER: 4,
      HEIGHT: 20,
      VALNMR: 15,
      _sectorColours: 'WRG',
      _sectorRange: '15/12M',
    },
    notation: 'Iso WRG 4s 20m 15/12M',
    inFeet: 'Iso WRG 4s 66ft 15/12M',
    short: 'Iso WRG 4s',
  },
  { light: { LITCHR: 1, COLOUR: '["2","7"]', STATUS: '["8"]' }, notation: 'F Priv', short: 'F' },
  {
    light: { LITCHR: 2, COLOUR: '[6]', SIGPER: 0, HEIGHT: 0, VALNMR: -1, MLTYLT: 1 },
    notation: 'Fl Y',
  },
  { light: { LITCHR: 2, COLOUR: '1,3', SIGPER: 2.5 }, notation: 'Fl 2.5s' },
  { light: { LITCHR: 21, COLOUR: 1 }, notation: '' },
  { light: { COLOUR: 1, SIGPER: 5 }, notation: '' },
];

it.each(lights)('notes $light as "$notation"', ({ light, notation, inFeet, short }) => {
  expect(describeLight(light)).toBe(notation);
  expect(evaluate(lightDescriptionExpression(), light)).toBe(notation);
  const feet = { units: 'feet' } as const;
  expect(describeLight(light, feet)).toBe(inFeet ?? notation);
  expect(evaluate(lightDescriptionExpression(feet), light)).toBe(inFeet ?? notation);
  expect(shortLightCharacteristic(light)).toBe(short ?? notation);
});

it.each([
  { group: '(2) ', valid: false },
  { group: '(2', valid: false },
  { group: '2', valid: false },
  { group: '()', valid: false },
  { group: '((2))', valid: false },
  { group: '(2)3', valid: false },
  { group: '(a)', valid: false },
  { group: 2, valid: false },
  { group: '', valid: false },
  { group: '(AB+2)(3)', valid: true },
  { group: '(23456789012345)', valid: true },
  { group: '(234567890123456)', valid: false },
])('text and expression agree on the signal group "$group"', ({ group, valid }) => {
  const light = { LITCHR: 2, SIGGRP: group };
  expect(describeLight(light)).toBe(valid ? `Fl${group}` : 'Fl');
  expect(evaluate(lightDescriptionExpression(), light)).toBe(valid ? `Fl${group}` : 'Fl');
});

it('is brief about how high a minor light stands and how far it reaches', () => {
  const brief = lightDescriptionExpression({ isBrief: true });
  const light = { LITCHR: 2, SIGPER: 4, COLOUR: '["3"]', HEIGHT: 5 };
  expect(evaluate(brief, { ...light, VALNMR: 5 })).toBe('Fl R 4s');
  expect(evaluate(brief, { ...light, VALNMR: 16 })).toBe('Fl R 4s 5m 16M');
});

describe('the light of a structure', () => {
  it('is noted from what the structure carries of it', () => {
    const beacon = { LITCHR: 2, SIGPER: 5, LIGHT_COLOUR: '["3"]', COLOUR: '["2"]' };
    copyLightAttributes(beacon, { HEIGHT: 0, VALNMR: 4, MLTYLT: null, COLOUR: 1 });
    expect(beacon).toMatchObject({ LIGHT_HEIGHT: 0, LIGHT_VALNMR: 4, COLOUR: '["2"]' });
    expect(beacon).not.toHaveProperty('LIGHT_MLTYLT');
    expect(describeLight(lightAttributesOf('BCNLAT', beacon))).toBe('Fl R 5s 4M');
  });

  it('is a light itself in its own class', () => {
    const light = { LITCHR: 1, _sectorRange: '15/12M' };
    expect(lightAttributesOf('LIGHTS', light)).toEqual(light);
  });
});

it.each([
  { status: 11, extinguished: true },
  { status: '["2","11"]', extinguished: true },
  { status: '2', extinguished: false },
  { status: '2,11', extinguished: false },
])('a light of status $status is extinguished: $extinguished', ({ status, extinguished }) => {
  expect(isExtinguished({ STATUS: status })).toBe(extinguished);
  expect(evaluate(extinguishedCondition(), { STATUS: status })).toBe(extinguished);
});
