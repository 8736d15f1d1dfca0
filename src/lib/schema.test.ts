import * as v from 'valibot';
import { expect, it } from 'vitest';
import {
  addedLater,
  count,
  eachOf,
  filledText,
  finite,
  orNull,
  readerOf,
  record,
  textUpTo,
} from './schema.ts';

const readBuoy = readerOf(
  record({
    name: filledText,
    depth: orNull(finite),
    note: v.optional(textUpTo(4)),
    tops: eachOf(record({ sides: count }), 3),
  }),
);

it.each([
  ['a list', []],
  ['nothing', null],
  ['a text', 'buoy'],
  ['a member that must be there', { name: '' }],
])('reads no record from %s', (_, value) => {
  expect(readBuoy(value)).toBeNull();
});

it('keeps what fits and leaves the rest', () => {
  const tops = [{ sides: 3 }, { sides: -1 }, { sides: 4, odd: true }, { sides: 5 }];
  expect(readBuoy({ name: 'Red 2', depth: Number.NaN, note: 'lit, bell', tops, odd: 1 })).toEqual({
    name: 'Red 2',
    depth: null,
    note: 'lit,',
    tops: [{ sides: 3 }, { sides: 4 }],
  });
  expect(readBuoy({ name: 'Red 4', tops: 'none' })).toEqual({
    name: 'Red 4',
    depth: null,
    tops: [],
  });
});

it.each([
  [{}, {}],
  [{ top: null }, { top: null }],
  [{ top: 'can' }, { top: 'can' }],
  [{ top: 'light float' }, {}],
])('reads %j, whatever a later release has put there', (given, read) => {
  const readMark = readerOf(record({ top: addedLater(v.picklist(['can', 'cone'])) }));
  expect(readMark(given)).toEqual(read);
});
