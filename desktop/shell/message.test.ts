/*
 * Checks the message format by packing values and reading them back, and checks that values it
 * can't carry and pieces in the wrong order throw.
 */
import { expect, it } from 'vitest';
import { MessageReader, packMessage } from './message.ts';

/**
 * Feeds the text first, then each byte array, and expects exactly one piece to complete a message.
 * The reader wraps its result, so a message of null still passes the filter.
 */
function across(value: unknown): unknown {
  const { text, bytes } = packMessage(value);
  const reader = new MessageReader();
  const done = [text, ...bytes].map((piece) => reader.take(piece)).filter((message) => message);
  expect(done).toHaveLength(1);
  return done[0]?.value;
}

// The `__proto__` case goes through JSON.parse because in an object literal that name would set
// the prototype instead of a member.
it.each([
  ['nothing', null],
  ['an absent value', undefined],
  ['numbers JSON has no word for', [Number.NaN, Infinity, -Infinity, 0.1]],
  ['absent members', { a: undefined, b: [undefined, 1] }],
  ['records that look like the wire’s own marks', { $: ['bytes', 0], b: { $: { $: 1 } } }],
  ['a member named like the prototype', JSON.parse('{"__proto__": {"polluted": true}}')],
  ['several byte arrays', { a: new Uint8Array([1, 2]), b: [new Uint8Array(0), 'x'] }],
])('%s arrives as it was sent', (_, value) => {
  expect(across(value)).toEqual(value);
});

it('sends the own bytes of a view only', () => {
  const whole = new Uint8Array([0, 1, 2, 3, 4]);
  expect(across(whole.subarray(1, 3))).toEqual(new Uint8Array([1, 2]));
  // A bare ArrayBuffer arrives as a Uint8Array.
  expect(across(whole.buffer)).toEqual(whole);
});

it.each([
  ['a function', { f: () => 1 }, /function/],
  ['a symbol', [Symbol('x')], /symbol/],
  ['an object of a class', new Map([[1, 2]]), /Map/],
])('%s is refused', (_, value, words) => {
  expect(() => packMessage(value)).toThrow(words);
});

// In turn: bytes before any text, a second text while one array is due, and JSON that isn't an
// array.
it('refuses pieces that come out of order', () => {
  const { text, bytes } = packMessage([new Uint8Array(1)]);
  expect(() => new MessageReader().take(bytes[0]!)).toThrow();
  const reader = new MessageReader();
  reader.take(text);
  expect(() => reader.take(text)).toThrow();
  expect(() => new MessageReader().take('{"a":1}')).toThrow();
});
