import { describe, expect, it } from 'vitest';
import { type MenuFacts, menuStatuses, observationAge } from './menu-statuses.ts';

const NOTHING: MenuFacts = {
  recorder: null,
  marks: null,
  routes: null,
  warnings: null,
  conditions: null,
  activeBoatName: null,
};

it.each([
  [59_999, 'UNDER 1 MIN AGO'],
  [3_540_000, '59 MIN AGO'],
  [3_600_000, '1 H AGO'],
  [5_460_000, '1 H 31 MIN AGO'],
])('an observation of %s ms is %s', (ms, text) => {
  expect(observationAge(ms)).toBe(text);
});

describe('the weather in the menu', () => {
  const conditions = { observation: {}, ageMs: 120_000, stale: false };
  const live = [{ event: { text: 'Gale Warning' } }];

  it('is the warning in force, and the age of the observation once warnings are stale', () => {
    const warned = { ...NOTHING, conditions, warnings: { live, stale: false } };
    expect(menuStatuses(warned).weather).toEqual({ text: 'GALE WARNING', tier: 'warning' });
    const stale = { ...warned, warnings: { live, stale: true } };
    expect(menuStatuses(stale).weather).toEqual({ text: '2 MIN AGO', tier: 'calm' });
  });
});

it('counts only what has been read', () => {
  const marks = { syncActivity: 'unreadable', waypoints: [1, 2] };
  const recorder = { phase: 'recording', failed: false, passages: [1] };
  const statuses = menuStatuses({ ...NOTHING, marks, recorder });
  expect(statuses).toMatchObject({
    waypoints: null,
    nav: { text: 'REC' },
    logbook: { text: '1' },
  });
});
