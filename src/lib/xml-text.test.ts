/*
 * Encodes one short XML text in several ways, some with a declaration that is wrong or unknown,
 * and expects decodeXml to bring back the same letters.
 */
import { expect, it } from 'vitest';
import { decodeXml } from './xml-text.ts';

const xml = (encoding: string) => `<?xml version="1.0" encoding="${encoding}"?><name>Øyvær</name>`;
/**
 * One byte per letter, which is ISO-8859-1 for codes below 256: Ø becomes 0xD8.
 */
const narrow = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));
const wide = (text: string) =>
  new Uint8Array(Uint16Array.from(`\ufeff${text}`, (letter) => letter.charCodeAt(0)).buffer);

it.each([
  ['UTF-8', new TextEncoder().encode(xml('UTF-8'))],
  ['ISO-8859-1', narrow(xml('ISO-8859-1'))],
  ['UTF-8 that says it were ISO-8859-1', new TextEncoder().encode(xml('ISO-8859-1'))],
  ['ISO-8859-1 that says it were UTF-8', narrow(xml('UTF-8'))],
  ['an encoding that nobody knows', narrow(xml('of-my-own'))],
  ['UTF-16', wide(xml('UTF-16'))],
])('keeps the letters of %s', (_, bytes) => {
  expect(decodeXml(bytes)).toContain('<name>Øyvær</name>');
});
