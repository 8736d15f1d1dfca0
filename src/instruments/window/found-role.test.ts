import { expect, it } from 'vitest';
import type { InventorySource } from '../feeds/feed-records.ts';
import { foundRole } from './found-role.ts';
import { INSTRUMENTS } from './instruments-words.ts';

const NOON = 1_800_000_000_000;
const plotter = (id: string): InventorySource => ({
  id,
  label: 'plotter',
  tier: 'network',
  state: 'identified',
  reason: null,
  carries: { position: NOON, wind: NOON - 900_000 },
  devices: [],
  source: null,
});

it('says what a found instrument is used for, and since when one that is read is silent', () => {
  const inventory = { chosen: { position: 'a', ais: null }, picked: ['a', 'b'] };
  const say = (id: string, afterMs: number) =>
    foundRole(plotter(id), inventory, NOON + afterMs).text;
  expect(say('a', 0)).toBe(INSTRUMENTS.foundPosition);
  expect(say('b', 1000)).toBe('');
  expect(say('b', 720_000)).toBe('LAST HEARD 12 min AGO');
  // Nobody listens to it, so nothing can be said.
  expect(say('not picked', 720_000)).toBe('');
});
