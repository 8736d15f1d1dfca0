import { expect, it } from 'vitest';
import { mintRowId } from './uuid.ts';

const ROW_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

it.each([
  { source: 'a complete source', random: undefined },
  {
    source: 'a source of bytes only',
    random: { getRandomValues: <T>(array: T) => (array as Uint8Array).fill(255) as T },
  },
])('gives row ids that the backend takes, from $source', ({ random }) => {
  expect(mintRowId(random)).toMatch(ROW_ID);
});

it('gives no id rather than one that is not random', () => {
  expect(() => mintRowId({})).toThrow('cannot mint a row id');
});
