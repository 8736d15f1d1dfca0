/*
 * Checks which layers `chartLayerFilter` lets through, using bare layers that differ in their
 * metadata alone. The first table goes through the levels with both switches off; the second stays
 * at full detail and turns on one switch at a time.
 */
import type { LayerSpecification } from '@maplibre/maplibre-gl-style-spec';
import { describe, expect, it } from 'vitest';
import { COMPLEXITY_LEVELS } from '../preferences/chart-detail.ts';
import { chartLayerFilter } from './chart-layer-filter.ts';

const layer = (objectClass?: string, labelPriority?: number, category?: string) =>
  ({
    id: 'any',
    type: 'background',
    metadata: {
      's52:objectClass': objectClass,
      's52:category': category,
      'zavo:labelPriority': labelPriority,
    },
  }) satisfies LayerSpecification;

// The lower-case class checks that case is ignored. Priorities 400 and 500 mark minor names and
// 450 does not, yet a sounding at 500 stays, because its class is always kept.
it.each([
  { what: 'an anchorage', drawn: layer('achare'), at: ['advanced', 'everything'] },
  { what: 'a caution area', drawn: layer('CTNARE'), at: ['everything'] },
  {
    what: 'infrastructure',
    drawn: layer('HRBFAC', undefined, 'Infrastructure'),
    at: ['medium', 'advanced', 'everything'],
  },
  { what: 'a minor name', drawn: layer('SEAARE', 500), at: ['medium', 'advanced', 'everything'] },
  { what: 'another name', drawn: layer('SEAARE', 450), at: COMPLEXITY_LEVELS },
  { what: 'the words of a sounding', drawn: layer('SOUNDG', 500), at: COMPLEXITY_LEVELS },
  { what: 'a place ashore', drawn: layer(undefined, 400), at: COMPLEXITY_LEVELS },
])('$what is drawn at $at', ({ drawn, at }) => {
  const levels = COMPLEXITY_LEVELS.filter((level) =>
    chartLayerFilter(level, false, false).include(drawn),
  );
  expect(levels).toEqual(at);
});

describe('at full detail', () => {
  const drawnWith = (thins: boolean, isHorizon: boolean, drawn: LayerSpecification) =>
    chartLayerFilter('everything', thins, isHorizon).include(drawn);

  // A wreck's name survives the thinning at night because of its class, but not the view from the
  // deck, where depths are the one label left.
  it.each([
    { what: 'a minor name', drawn: layer('SEAARE', 400), atNight: false, fromDeck: false },
    { what: 'the name of a wreck', drawn: layer('WRECKS', 400), atNight: true, fromDeck: false },
    { what: 'a sounding', drawn: layer('SOUNDG', 400), atNight: true, fromDeck: true },
    { what: 'an anchorage', drawn: layer('ACHARE'), atNight: true, fromDeck: true },
  ])('$what', ({ drawn, atNight, fromDeck }) => {
    expect([drawnWith(true, false, drawn), drawnWith(false, true, drawn)]).toEqual([
      atNight,
      fromDeck,
    ]);
  });
});
