import type { Map as RendererMap } from 'maplibre-gl';
import { inViewTiles, tileOfEvent, tileStateOf } from './renderer-questions.ts';

/**
 * "unavailable": the renderer can't be asked. "starting": tiles are out, but too short a time to say
 * so. "failed": all tiles are in, and at least one of them never came.
 */
export type TileProgressPhase =
  'unavailable' | 'idle' | 'starting' | 'loading' | 'stalled' | 'settled' | 'failed';

/** How far the tiles of the view have come. */
export interface TileProgress {
  phase: TileProgressPhase;
  settled: number;
  total: number;
  /** Grows by one with each new set of tiles. */
  run: number;
}

export interface TileSample {
  total: number;
  settled: number;
  /** A key that stays the same for the same set of tiles. */
  coverKey: string;
}

export interface TileProgressState {
  progress: TileProgress;
  coverKey: string;
  /** When the set of tiles or the number of those in last changed. */
  changedAt: number;
  outstandingSince: number;
  /** Tiles in view that failed, have not come since, and are missed. */
  failed: ReadonlySet<string>;
}

interface TileProgressSettings {
  stallAfterMs: number;
  quietMs: number;
  pollMs: number;
  emitEveryMs: number;
  /** Whether the view is whole without the tiles of a source: their failures are none then. */
  isDispensable(sourceId: string): boolean;
}

const SETTINGS: TileProgressSettings = {
  stallAfterMs: 12_000,
  quietMs: 250,
  pollMs: 500,
  emitEveryMs: 250,
  isDispensable: () => false,
};

const SAMPLED_EVENTS = ['sourcedata', 'dataloading', 'data', 'moveend', 'idle'] as const;

const FIRST_TILE_PROGRESS: TileProgressState = {
  progress: { phase: 'unavailable', settled: 0, total: 0, run: 0 },
  coverKey: '',
  changedAt: 0,
  outstandingSince: 0,
  failed: new Set(),
};

/** Null when the renderer's tiles can't be read. */
function sampleTiles(map: object): TileSample | null {
  const sources = inViewTiles(map);
  if (sources === 'unrecognised') return null;
  const keys: string[] = [];
  let settled = 0;
  for (const source of sources) {
    if (source === 'unrecognised') return null;
    for (const { key, state } of source.tiles) {
      keys.push(key === null ? String(keys.length) : `${source.sourceId}/${key}`);
      if (state === 'loaded' || state === 'errored') settled += 1;
    }
  }
  return { total: keys.length, settled, coverKey: keys.sort().join(',') };
}

function nextTileProgress(
  state: TileProgressState,
  sample: TileSample | null,
  now: number,
  { stallAfterMs, quietMs }: Pick<TileProgressSettings, 'stallAfterMs' | 'quietMs'> = SETTINGS,
): TileProgressState {
  const { progress } = state;
  if (!sample) {
    const nothing = { phase: 'unavailable', settled: 0, total: 0, run: progress.run } as const;
    return { ...state, progress: nothing, coverKey: '', changedAt: now, outstandingSince: now };
  }
  const { settled, total, coverKey } = sample;
  const isNewCover = coverKey !== state.coverKey;
  const run = progress.run + (isNewCover ? 1 : 0);
  const changedAt = isNewCover || settled !== progress.settled ? now : state.changedAt;
  const isOutstanding = settled < total;
  const wasOutstanding = ['starting', 'loading', 'stalled'].includes(progress.phase);
  const outstandingSince = isOutstanding && wasOutstanding ? state.outstandingSince : now;
  const phase = (): TileProgressPhase => {
    if (total === 0) return 'idle';
    if (!isOutstanding) return state.failed.size > 0 ? 'failed' : 'settled';
    if (now - outstandingSince < quietMs) return 'starting';
    return now - changedAt >= stallAfterMs ? 'stalled' : 'loading';
  };
  return {
    ...state,
    progress: { phase: phase(), settled, total, run },
    coverKey,
    changedAt,
    outstandingSince,
  };
}

/** Follows the tiles of a map until the returned function is called. */
export function trackTileProgress(
  map: Pick<RendererMap, 'on' | 'off'>,
  emit: (progress: TileProgress) => void,
  settings: Partial<TileProgressSettings> = {},
): () => void {
  const { stallAfterMs, quietMs, pollMs, emitEveryMs, isDispensable } = {
    ...SETTINGS,
    ...settings,
  };
  let state = FIRST_TILE_PROGRESS;
  let allFailed = state.failed;
  let emitted = state.progress;
  let emittedAt = Number.NEGATIVE_INFINITY;
  let poll: ReturnType<typeof setInterval> | undefined;
  let quietEnd: ReturnType<typeof setTimeout> | undefined;
  let stopped = false;

  const take = () => {
    if (stopped) return;
    const now = Date.now();
    allFailed = stillFailed(map, allFailed);
    const failed = new Set([...allFailed].filter((id) => !isDispensable(id.split('/', 1)[0]!)));
    state = nextTileProgress({ ...state, failed }, sampleTiles(map), now, {
      stallAfterMs,
      quietMs,
    });
    setTimers(now);
    report(now);
  };
  const setTimers = (now: number) => {
    const { phase } = state.progress;
    if (phase === 'starting' || phase === 'loading' || phase === 'stalled') {
      poll ??= setInterval(take, pollMs);
    } else {
      clearInterval(poll);
      poll = undefined;
    }
    clearTimeout(quietEnd);
    if (phase === 'starting') {
      quietEnd = setTimeout(take, Math.max(0, state.outstandingSince + quietMs - now));
    }
  };
  const report = (now: number) => {
    const { phase, settled, total, run } = state.progress;
    const isSameStory = phase === emitted.phase && run === emitted.run;
    if (isSameStory && settled === emitted.settled && total === emitted.total) return;
    if (isSameStory && now - emittedAt < emitEveryMs) return;
    emitted = state.progress;
    emittedAt = now;
    emit(emitted);
  };
  const noteFailure = (event: object) => {
    const tile = tileOfEvent(event);
    const sourceId = String(Reflect.get(event, 'sourceId'));
    if (tile) allFailed = new Set([...allFailed, `${sourceId}/${tile.key}`]);
    take();
  };

  for (const name of SAMPLED_EVENTS) map.on(name, take);
  map.on('error', noteFailure);
  take();
  return () => {
    stopped = true;
    clearInterval(poll);
    clearTimeout(quietEnd);
    for (const name of SAMPLED_EVENTS) map.off(name, take);
    map.off('error', noteFailure);
  };
}

/** A tile that came later is no loss any more, and one that is out of view is none here. */
function stillFailed(map: object, failed: ReadonlySet<string>): ReadonlySet<string> {
  if (failed.size === 0) return failed;
  const left = [...failed].filter((id) => {
    const cut = id.indexOf('/');
    const tile = tileStateOf(map, id.slice(0, cut), id.slice(cut + 1));
    return tile !== 'loaded' && tile !== 'gone';
  });
  return left.length === failed.size ? failed : new Set(left);
}
