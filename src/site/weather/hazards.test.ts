import { describe, expect, it } from 'vitest';
import { hazardState, isShortFuse, liveHazards } from './hazard-state.ts';
import { parseNwsAlerts } from './hazards.ts';

const NOW = Date.UTC(2025, 11, 15, 21, 55);
const at = (minutes: number) => new Date(NOW + minutes * 60_000).toISOString();
const vtec = (action: string, phenomenon: string, from: string, to: string) =>
  `/O.${action}.KZVO.${phenomenon}.0001.${from}-${to}/`;

const OPEN = '000000T0000Z';
const BEGUN = '251215T0500Z';
const TOMORROW = '251216T0200Z';
const GALE = {
  event: 'Gale Warning',
  status: 'Actual',
  messageType: 'Alert',
  sent: at(-600),
  onset: at(-600),
  expires: at(300),
  ends: at(600),
  parameters: { VTEC: [vtec('NEW', 'GL.W', BEGUN, TOMORROW)] },
};
const read = (...alerts: object[]) =>
  parseNwsAlerts({ features: alerts.map((properties) => ({ properties })) }).hazards;

it('leaves out tests, and takes an alert without a status in earnest', () => {
  const { status: _, ...unmarked } = GALE;
  expect(read({ ...GALE, status: 'Test' }, { status: 'Actual' }, unmarked)).toHaveLength(1);
  expect(parseNwsAlerts({ title: 'Nothing' }).hazards).toEqual([]);
});

describe('a warning', () => {
  it.each([
    { state: 'inForce', change: {} },
    // Sent anew as another one; nobody cancelled it.
    { state: 'ended', change: { expires: at(-1) } },
    { state: 'ended', change: { parameters: {}, ends: at(0) } },
    { state: 'withdrawn', change: { messageType: 'Cancel' } },
    {
      state: 'withdrawn',
      change: { parameters: { VTEC: [vtec('UPG', 'SC.Y', BEGUN, TOMORROW)] } },
    },
    {
      state: 'inForce',
      change: {
        parameters: {
          VTEC: [vtec('UPG', 'SC.Y', BEGUN, TOMORROW), vtec('NEW', 'GL.W', BEGUN, TOMORROW)],
        },
      },
    },
    {
      state: 'inForce',
      change: {
        parameters: {
          VTEC: [vtec('EXP', 'SC.Y', OPEN, '251215T2100Z'), vtec('NEW', 'GL.W', BEGUN, TOMORROW)],
        },
      },
    },
    { state: 'pending', change: { parameters: {}, onset: at(1) } },
    {
      state: 'inForce',
      change: { parameters: { VTEC: [vtec('CON', 'GL.W', OPEN, '251330T0000Z')] } },
    },
    { state: 'indeterminate', change: { parameters: {}, ends: null, expires: null } },
  ])('is $state with $change', ({ state, change }) => {
    const [hazard] = read({ ...GALE, ...change });
    expect(hazardState(hazard!, NOW)).toBe(state);
  });
});

it('puts a moving storm first, and calls nothing else one', () => {
  const storm = {
    event: 'Special Marine Warning',
    ends: at(80),
    parameters: { VTEC: [vtec('NEW', 'MA.W', BEGUN, '251215T2315Z')] },
  };
  const statement = {
    event: 'Marine Weather Statement',
    ends: at(90),
    parameters: { eventMotionDescription: ['2155Z...storm...245DEG...25KT'] },
  };
  const resent = {
    event: 'Small Craft Advisory',
    sent: at(-5),
    ends: at(60),
    parameters: { VTEC: [vtec('CON', 'SC.Y', OPEN, '251215T2255Z')] },
  };
  const live = liveHazards(read(GALE, resent, statement, storm), NOW);
  expect(live.map((hazard) => [hazard.event.text, isShortFuse(hazard)])).toEqual([
    ['Special Marine Warning', true],
    ['Marine Weather Statement', true],
    ['Small Craft Advisory', false],
    ['Gale Warning', false],
  ]);
});
