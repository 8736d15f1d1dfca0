/*
 * Checks how raw frames become hellos, deltas, refusals or frames to pass over. Sizes sit on or
 * just beyond the limits, so a limit moved by one breaks a test.
 */
import { expect, it } from 'vitest';
import { readSignalKFrame } from './frames.ts';

const delta = (updates: unknown[], context?: string) => JSON.stringify({ context, updates });
const values = (count: number) => Array.from({ length: count }, () => ({ path: 'a', value: 1 }));

it('reads what a server says of itself and of the boat', () => {
  // A `self` of null is enough for a hello, since only undefined counts as absent; the name loses
  // its 121st character, and a number is no version.
  const hello = { self: null, name: 'n'.repeat(121), version: 2 };
  expect(readSignalKFrame(JSON.stringify(hello))).toEqual({
    kind: 'hello',
    self: null,
    name: 'n'.repeat(120),
    version: null,
  });
  const updates = [
    {
      $source: 'gps.GP',
      timestamp: 't',
      values: [{ path: 'a', value: { b: 1 } }, { path: '' }, 5],
    },
    { source: { label: 'can', src: '3', talker: 'GP' }, values: 'none' },
    { source: { label: 'usb', talker: 'GP' } },
    { source: { src: '3' } },
    null,
  ];
  expect(readSignalKFrame(delta(updates, 'vessels.self'))).toEqual({
    kind: 'delta',
    context: 'vessels.self',
    updates: [
      { source: 'gps.GP', timestamp: 't', values: [{ path: 'a', value: { b: 1 } }] },
      { source: 'can.3', timestamp: null, values: [] },
      { source: 'usb.GP', timestamp: null, values: [] },
      { source: null, timestamp: null, values: [] },
    ],
  });
});

// The quotes count too: 65,535 letters make 65,537 characters, while 65,534 make exactly the
// permitted 65,536 and fail only for being a string.
it.each([
  [new ArrayBuffer(2), 'notText'],
  [`"${'x'.repeat(65_535)}"`, 'tooLong'],
  [`"${'x'.repeat(65_534)}"`, 'notAnObject'],
  ['{', 'notJson'],
  ['null', 'notAnObject'],
  ['[]', 'notAnObject'],
  [delta(values(65)), 'tooMany'],
  [delta([{ values: values(1) }, { values: values(257) }]), 'tooMany'],
])('refuses frame %#: %2$s', (data, reason) => {
  expect(readSignalKFrame(data)).toEqual({ kind: 'refused', reason });
});

// A name without a version makes no hello, and `updates` must be an array to make a delta.
it.each(['{}', '{"name":"server"}', '{"updates":{}}'])('passes over %s', (data) => {
  expect(readSignalKFrame(data)).toEqual({ kind: 'other' });
});
