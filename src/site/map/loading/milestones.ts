import type { TileProgress } from '../../../lib/map/tile-progress.ts';

/** Work in the background of the chart, as it is told to the user. */

export type MilestonePhase = 'idle' | 'busy' | 'failed' | 'ready';

export interface MilestoneProgress {
  settled: number;
  total: number;
  /** Changes when the work begins anew. */
  run: number;
}

/** The milestones, in the order in which the boot screen lists them. */
const MILESTONE_COPY = {
  'chart.mint': ['Authorising the chart', 'Minting', 'authorise the chart'],
  'chart.boot': ['Drawing the chart', 'Drawing', 'draw the chart'],
  'chart.tiles': ['Loading the chart tiles', 'Tiles', 'load the chart tiles'],
  'chart.symbols': ['Rebuilding the symbols', 'Rebuilding', 'rebuild the symbols'],
  'weather.warnings': ['Checking for warnings', 'Warnings', 'check for warnings'],
  'weather.forecast': ['Reading the forecast', 'Forecast', 'read the forecast'],
  'weather.conditions': ['Reading the nearest station', 'Conditions', 'read the nearest station'],
  search: ['Searching charts', 'Searching', 'search charts'],
  tide: ['Resolving the nearest tide station', 'Tide', 'resolve the nearest tide station'],
  'sync.waypoints': ['Syncing waypoints', 'Syncing', 'sync waypoints'],
  'waypoint.marks': ['Reading your saved marks', 'Marks', 'read your saved marks'],
} as const;

export type MilestoneId = keyof typeof MILESTONE_COPY;

export interface ActivityMilestone {
  id: MilestoneId;
  phase: MilestonePhase;
  label: string;
  shortLabel: string;
  /** What failed, worded to follow "could not". */
  failedClause: string;
  progress?: MilestoneProgress;
}

export interface ChartActivity {
  mounted: boolean;
  ready: boolean;
  failed: boolean;
  symbolsPending: boolean;
  symbolsError: string | null;
  symbolsRetheme: { done: number; total: number; run: number } | null;
  symbolsRethemeError: string | null;
  tiles: TileProgress | null;
}

/** What each feature reports about its own work. */
export interface ActivityInput {
  chart: ChartActivity;
  warnings: string;
  forecast: string;
  conditions: string;
  search: string;
  tide: string;
  sync: string | null;
  marks: string | null;
}

const PHASES: Readonly<Record<string, MilestonePhase>> = {
  loading: 'busy',
  searching: 'busy',
  syncing: 'busy',
  failed: 'failed',
  unreachable: 'failed',
  ready: 'ready',
  reading: 'ready',
  noStationNearby: 'ready',
  greatLakes: 'ready',
  noData: 'ready',
  loaded: 'ready',
};

const TILE_PHASES: Partial<Record<TileProgress['phase'], MilestonePhase>> = {
  loading: 'busy',
  stalled: 'failed',
  failed: 'failed',
  settled: 'ready',
};

export function activityMilestones(input: ActivityInput): ActivityMilestone[] {
  const { warnings, forecast, conditions, search, tide, sync, marks } = input;
  const others: [MilestoneId, string | null][] = [
    ['weather.warnings', warnings],
    ['weather.forecast', forecast],
    ['weather.conditions', conditions],
    ['search', search],
    ['tide', tide],
    ['sync.waypoints', sync],
    ['waypoint.marks', marks],
  ];
  return [
    ...chartMilestones(input.chart),
    ...others.map(([id, word]) => milestone(id, PHASES[word ?? ''] ?? 'idle')),
  ];
}

export function chartMilestones(chart: ChartActivity): ActivityMilestone[] {
  const boot = milestone(
    chart.mounted ? 'chart.boot' : 'chart.mint',
    chart.failed ? 'failed' : chart.ready ? 'ready' : 'busy',
  );
  return [boot, ...tileMilestone(chart.tiles), ...symbolMilestone(chart)];
}

function tileMilestone(tiles: TileProgress | null): ActivityMilestone[] {
  const phase = tiles && TILE_PHASES[tiles.phase];
  if (phase === 'failed') return [milestone('chart.tiles', phase)];
  if (phase !== 'busy' || !tiles) return [];
  const { settled, total, run } = tiles;
  return [milestone('chart.tiles', phase, total > 0 ? { settled, total, run } : undefined)];
}

function symbolMilestone(chart: ChartActivity): ActivityMilestone[] {
  if (chart.symbolsError !== null || chart.symbolsRethemeError !== null) {
    return [milestone('chart.symbols', 'failed')];
  }
  const redraw = chart.symbolsRetheme;
  if (redraw && redraw.total > 0) {
    const { done, total, run } = redraw;
    return [milestone('chart.symbols', 'busy', { settled: Math.min(done, total), total, run })];
  }
  return chart.symbolsPending ? [milestone('chart.symbols', 'busy')] : [];
}

function milestone(
  id: MilestoneId,
  phase: MilestonePhase,
  progress?: MilestoneProgress,
): ActivityMilestone {
  const [label, shortLabel, failedClause] = MILESTONE_COPY[id];
  return { id, phase, label, shortLabel, failedClause, ...(progress && { progress }) };
}

export interface ActivitySummary {
  busy: ActivityMilestone[];
  failed: ActivityMilestone[];
  bar: 'busy' | 'failed' | 'absent';
  progress: MilestoneProgress | null;
  announcement: string | null;
}

export function summariseActivity(milestones: readonly ActivityMilestone[]): ActivitySummary {
  const busy = milestones.filter(({ phase }) => phase === 'busy');
  const failed = milestones.filter(({ phase }) => phase === 'failed');
  const parts = [
    busy.map(({ label }) => label).join(' · '),
    failed.length > 0 && `Could not ${clausesOf(failed)}.`,
  ].filter(Boolean);
  return {
    busy,
    failed,
    bar: busy.length > 0 ? 'busy' : failed.length > 0 ? 'failed' : 'absent',
    progress: busy.find(({ progress }) => progress)?.progress ?? null,
    announcement: parts.length > 0 ? parts.join('. ') : null,
  };
}

export const clausesOf = (failed: readonly ActivityMilestone[]): string =>
  failed.map(({ failedClause }) => failedClause).join(', nor ');
