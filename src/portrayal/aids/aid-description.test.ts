import { expect, it } from 'vitest';
import { describeNavAid, topmarkMeaning } from './aid-description.ts';

it('describes a lateral buoy by its chart label, colour and topmark', () => {
  const buoy = { OBJNAM: 'Nun 4', COLOUR: 3, TOPSHP: 1, BOYSHP: 1, CATLAM: 2, CATSPM: 27 };
  expect(describeNavAid('BOYLAT', buoy, [-71.4, 41.5])).toMatchObject({
    name: 'R "4"',
    fullName: 'Nun 4',
    type: 'Lateral Buoy',
    layerName: 'BOYLAT',
    colour: 'Red',
    colourHex: '#ef4444',
    shape: 'Conical (nun, ogival)',
    topmark: 'Cone, point up',
    topmarkMeaning: 'Starboard-hand mark',
    category: 'Starboard-hand lateral mark',
    lightCharacter: null,
    notation: '',
    coordinates: [-71.4, 41.5],
    sectors: [],
  });
});

it('describes a sectored light with its one sector', () => {
  const light = {
    LITCHR: 2,
    SIGGRP: '(2)',
    COLOUR: '["1","3"]',
    SIGPER: 10,
    HEIGHT: 12,
    VALNMR: 15,
    SECTR1: 0,
    SECTR2: 120,
    CATLIT: 1,
  };
  const aid = describeNavAid('LIGHTS', light);
  expect(aid).toMatchObject({
    lightCharacter: 'Fl',
    lightCharacterFull: 'Flashing',
    group: [2],
    period: 10,
    notation: 'Dir Fl(2) WR 10s 12m 15M',
    isDirectional: true,
    isSectorLight: true,
    sectors: [{ sectorStart: 0, sectorEnd: 120, notation: 'Dir Fl(2) WR 10s 12m 15M' }],
  });
  expect(describeNavAid('LIGHTS', light, null, { units: 'feet' }).notation).toBe(
    'Dir Fl(2) WR 10s 39ft 15M',
  );
  const half = describeNavAid('LIGHTS', { ...light, SECTR2: undefined });
  expect(half).toMatchObject({ isSectorLight: false, sectors: [] });
});

it.each([
  {
    what: 'the colours of the light apart from those of the mark',
    layer: 'BCNLAT',
    values: { LIGHT_COLOUR: '[1,3]', COLOUR: '[2]', SIGPER: 'x' },
    reads: {
      colour: 'Black',
      colourHex: '#333333',
      colourHexList: ['#ffffff', '#ef4444'],
      lightColourHex: '#ffffff',
      period: null,
    },
  },
  {
    what: 'the linked topmark and the linked boards',
    layer: 'BCNLAT',
    values: {
      _topmark_topshp: 5,
      _daymark_topshp: 19,
      _daymark_colour: '3,1',
      _daymark_colpat: 2,
      _daymark_count: 2,
    },
    reads: {
      topmarkMeaning: 'Port-hand mark',
      dayboard: { shape: 'Square', colour: 'Red, White', pattern: 'Vertical stripes', count: 2 },
    },
  },
  {
    what: 'a daymark as a shape of its own',
    layer: 'DAYMAR',
    values: { TOPSHP: 6, _daymark_topshp: 19 },
    reads: { shape: 'Board', topmark: null, dayboard: null },
  },
  {
    what: 'no beacon shape for a buoy of unknown shape',
    layer: 'BOYLAT',
    values: { BOYSHP: 99, BCNSHP: 1, CATLAM: 99, CATSPM: 27 },
    reads: { shape: null, category: null },
  },
  {
    what: 'several landmark categories and a sound signal in the name',
    layer: 'LNDMRK',
    values: { CATLMK: '17,99,3', OBJNAM: 'Race Rock Whistle Buoy', RETRFL: '0' },
    reads: {
      category: 'Tower / Chimney',
      fogSignal: 'Whistle',
      fogSignalAbbr: 'WHIS',
      fullName: null,
      radarReflector: false,
    },
  },
])('reads $what', ({ layer, values, reads }) => {
  expect(describeNavAid(layer, values)).toMatchObject(reads);
});

it.each([
  { topshp: 13, aid: 'BOYCAR', meaning: 'North cardinal — pass to the north' },
  { topshp: 13, aid: 'BOYLAT', meaning: 'North cardinal — pass to the north' },
  { topshp: 3, aid: 'BCNSAW', meaning: 'Safe water — navigable water all around' },
  { topshp: 3, aid: 'BOYLAT', meaning: null },
  { topshp: 1, aid: 'LNDMRK', meaning: null },
  { topshp: null, aid: 'BOYCAR', meaning: null },
])('the topmark $topshp of a $aid means "$meaning"', ({ topshp, aid, meaning }) => {
  expect(topmarkMeaning(topshp, aid)).toBe(meaning);
});
