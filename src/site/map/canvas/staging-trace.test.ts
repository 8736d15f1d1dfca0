import { expect, it } from 'vitest';
import { type BandTrace, summariseTraces } from './staging-trace.ts';

const trace = (settleMs: number, frameGapsMs: number[] = []): BandTrace => ({
  kind: 'zoom-band',
  from: 'Coastal',
  to: 'Approach',
  startedAt: 0,
  styleBuildMs: 0,
  planMs: 0,
  applyMs: settleMs / 10,
  removed: 0,
  updated: 0,
  added: 0,
  addsDoneMs: 0,
  settleMs,
  outcome: 'settled',
  longTasksMs: [settleMs / 2],
  frameGapsMs,
  requests: 0,
  fastRequests: 0,
});

it('sums up each kind of switch by its middle and its slow end', () => {
  const traces = [400, 100, 300, 200].map((ms) => trace(ms));
  traces.push({ ...trace(50, [40, 60]), kind: 'mode-switch' });
  expect(summariseTraces(traces)).toEqual([
    {
      kind: 'zoom-band',
      count: 4,
      settle50: 200,
      settle95: 400,
      apply95: 40,
      longestTask: 200,
      stall95: 0,
    },
    {
      kind: 'mode-switch',
      count: 1,
      settle50: 50,
      settle95: 50,
      apply95: 5,
      longestTask: 25,
      stall95: 100,
    },
  ]);
});
