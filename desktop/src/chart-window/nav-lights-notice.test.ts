import { expect, it } from 'vitest';
import { NavLightsNotice } from './nav-lights-notice.ts';

const MINUTE = 60_000;
const SUNSET = Date.parse('2026-05-01T19:04:40Z');

const ask = (notice: NavLightsNotice, minute: number, leadMinutes = 30, sunsetAt = SUNSET) => {
  const decision = notice.decide({ sunsetAt, leadMinutes }, SUNSET + minute * MINUTE, 'UTC');
  return decision.kind === 'refuse' ? decision.reason : decision.body.slice(0, 20);
};

it.each([
  [-33, 'notDue'],
  [-32, 'Sunset at 19:05. Don'],
  [10, 'Sunset was at 19:05.'],
  [62, 'Sunset was at 19:05.'],
  [63, 'notDue'],
])('%s minutes from sunset: %s', (minute, outcome) => {
  expect(ask(new NavLightsNotice(), minute)).toBe(outcome);
});

it('reminds once in six hours, however the clock is set', () => {
  const notice = new NavLightsNotice();
  expect(ask(notice, 0, 45)).toBe('invalid');
  expect(ask(notice, 0, 0, Number.NaN)).toBe('invalid');
  expect(ask(notice, 0)).toMatch('Sunset');
  const later = (minutes: number) => ask(notice, minutes, 0, SUNSET + minutes * MINUTE);
  expect(later(5 * 60 + 59)).toBe('tooSoon');
  expect(later(-60)).toBe('tooSoon');
  expect(later(6 * 60)).toMatch('Sunset');
});
