/*
 * Checks the lookups from an attribute's acronym and code to its name and its chart abbreviation.
 * Sample names are pinned first, then the exact set of codes, so a code added or dropped by
 * mistake shows up as well. The last case feeds a generated match expression to evaluate, which
 * ties the abbreviation table to what a style expression returns for a feature.
 */
import { describe, expect, it } from 'vitest';
import { evaluate } from '../language/evaluate.fixture.ts';
import {
  abbreviationMatchExpression,
  attributeValueAbbreviations,
  attributeValueEntries,
} from './attribute-abbreviations.ts';
import { attributeValueNames } from './attribute-names.ts';
import { S57_ATTRIBUTE_VALUES } from './attribute-values.ts';

/**
 * Object keys are strings, and integer-like ones come out in ascending order, so the expected
 * lists must ascend too.
 */
const codes = (texts: object) => Object.keys(texts).map(Number);
/**
 * Counts from 1 to last without the gaps: upTo(20, [2, 3]) gives 1 and then 4 to 20, 18 codes.
 */
const upTo = (last: number, gaps: number[] = []) =>
  Array.from({ length: last }, (_, index) => index + 1).filter((code) => !gaps.includes(code));

describe('attributeValueNames', () => {
  it.each([
    ['LITCHR', 2, 'Flashing'],
    ['LITCHR', 29, 'Fixed and alternating flashing'],
    ['LITCHR', 21, undefined],
    ['CATWRK', 2, 'Dangerous wreck'],
    ['CATLIT', 16, 'Moiré effect'],
    ['CATSCF', 1, "Visitors' berth"],
    ['CATSPM', 29, 'Restricted vertical clearance mark'],
    ['CATSPM', 39, 'Pipeline mark'],
    ['TOPSHP', 33, 'Other shape (see INFORM)'],
    // A boat must not read "speed restricted" where drilling is, nor miss it where it holds.
    ['RESTRN', 21, 'Drilling restricted'],
    ['RESTRN', 25, 'Stopping prohibited'],
    ['RESTRN', 27, 'Speed restricted'],
    ['CATREA', 28, 'Particularly sensitive sea area'],
    ['CATMFA', 5, 'Pearl culture farm'],
    ['CATCOA', 11, 'Shelly shore'],
    ['CATMOR', 7, 'Mooring buoy'],
  ])('%s %i is %s', (acronym, code, name) => {
    expect(attributeValueNames(acronym)[code]).toBe(name);
  });

  it.each([
    ['CATSPM', upTo(56, [38])],
    ['CATLIT', upTo(20, [2, 3])],
    ['CATREA', upTo(28, [11, 13, 15, 16, 17])],
    ['LITCHR', upTo(29, [21, 22, 23, 24])],
    ['MARSYS', [1, 2, 9, 10]],
    ['NATSUR', [1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 14, 17, 18]],
    ['STATUS', upTo(18, [10])],
    ['RESTRN', upTo(27)],
    ['NOSUCH', []],
  ])('%s has no code but its own', (acronym, expected) => {
    expect(codes(attributeValueNames(acronym))).toEqual(expected);
  });

  it('shares one frozen table among its callers', () => {
    // 'constructor' would find an inherited member in a plain object; the lookup must treat it
    // like 'NOSUCH' and give the shared empty table.
    for (const acronym of ['COLOUR', 'NOSUCH', 'constructor']) {
      expect(attributeValueNames(acronym)).toBe(attributeValueNames(acronym));
      expect(Object.isFrozen(attributeValueNames(acronym))).toBe(true);
    }
  });

  it('covers 37 attributes', () => {
    expect(Object.keys(S57_ATTRIBUTE_VALUES)).toHaveLength(37);
  });
});

describe('abbreviations', () => {
  it('exist for fog signals, colours, light characters and what is conspicuous', () => {
    const abbreviated = Object.keys(S57_ATTRIBUTE_VALUES).flatMap((acronym) => {
      const count = codes(attributeValueAbbreviations(acronym)).length;
      // The outer array is flattened away, which leaves one pair per attribute; the empty array
      // drops attributes without abbreviations.
      return count > 0 ? [[acronym, count]] : [];
    });
    expect(abbreviated).toEqual([
      ['CATFOG', 10],
      ['COLOUR', 13],
      ['CONVIS', 1],
      ['LITCHR', 25],
    ]);
    expect(attributeValueAbbreviations('CONVIS')).toEqual({ 1: 'conspic' });
    expect(attributeValueAbbreviations('LITCHR')).toMatchObject({ 17: 'Al.Oc', 25: 'Q+LFl' });
    expect(attributeValueEntries('COLOUR')).toMatchObject({
      1: { name: 'White', abbr: 'W' },
      13: { name: 'Pink', abbr: 'Pk' },
    });
    expect(attributeValueEntries('BCNSHP')).toEqual({});
  });

  it('are matched by the renderer', () => {
    const fog = abbreviationMatchExpression('CATFOG', 'abbr', ['get', 'CATFOG']);
    // The operator and its input come first, then code and text in turn, so six elements reach the
    // second pair.
    expect(fog.slice(0, 6)).toEqual(['match', ['get', 'CATFOG'], 1, 'EXPLOS', 2, 'DIA']);
    // Code 11 lies past the last fog signal, 10, and takes the fallback of the match.
    expect([10, 1, 11].map((CATFOG) => evaluate(fog, { CATFOG }))).toEqual(['HORN', 'EXPLOS', '']);
  });
});
