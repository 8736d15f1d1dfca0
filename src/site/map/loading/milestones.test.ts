import { expect, it } from 'vitest';
import type { TileProgress } from '../../../lib/map/tile-progress.ts';
import { type ActivityInput, activityMilestones, summariseActivity } from './milestones.ts';

const QUIET: ActivityInput = {
  chart: {
    mounted: true,
    ready: true,
    failed: false,
    symbolsPending: false,
    symbolsError: null,
    symbolsRetheme: null,
    symbolsRethemeError: null,
    tiles: null,
  },
  warnings: 'idle',
  forecast: 'ready',
  conditions: 'idle',
  search: 'idle',
  tide: 'reading',
  sync: 'on',
  marks: 'loaded',
};

const tiles = (phase: TileProgress['phase'], settled = 0, total = 0): TileProgress =>
  ({ phase, settled, total, run: 1 }) as TileProgress;

const summary = (chart: Partial<ActivityInput['chart']>, others: Partial<ActivityInput> = {}) =>
  summariseActivity(
    activityMilestones({ ...QUIET, ...others, chart: { ...QUIET.chart, ...chart } }),
  );

it('says nothing while nothing happens', () => {
  expect(summary({})).toMatchObject({ bar: 'absent', progress: null, announcement: null });
});

it('tells how far the tiles are, and what else goes on or has failed', () => {
  const loading = summary(
    { tiles: tiles('loading', 3, 8) },
    { sync: 'syncing', forecast: 'failed', tide: 'unreachable' },
  );
  expect(loading.progress).toEqual({ settled: 3, total: 8, run: 1 });
  expect(loading.announcement).toBe(
    'Loading the chart tiles · Syncing waypoints. Could not read the forecast, nor resolve the nearest tide station.',
  );
});

it('shows a failure once nothing is under way any more', () => {
  const stalled = summary({ tiles: tiles('stalled', 3, 8) }, { forecast: 'failed' });
  expect(stalled).toMatchObject({
    bar: 'failed',
    announcement: 'Could not load the chart tiles, nor read the forecast.',
  });
});

it.each([
  [{ mounted: false, ready: false }, 'Authorising the chart'],
  [{ ready: false }, 'Drawing the chart'],
  [{ ready: false, failed: true }, 'Could not draw the chart.'],
  [{ symbolsRetheme: { done: 5, total: 4, run: 2 } }, 'Rebuilding the symbols'],
])('%o: %s', (chart, announcement) => {
  expect(summary(chart).announcement).toBe(announcement);
});
