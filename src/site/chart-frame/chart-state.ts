import type { TileProgress } from '../../lib/map/tile-progress.ts';
import type { ValueStore } from '../../lib/value-store.ts';
import type { ChartCanvasState } from '../map/canvas/ChartCanvas.tsx';
import type { Completeness, CompletenessStore } from './marginalia/ChartMarginalia.tsx';

/** What the frame says of the chart that it stands around. */

export type SoundingsUnit = 'M' | 'FT';

export const soundingsUnit = (chart: ChartCanvasState | null): SoundingsUnit | undefined =>
  chart ? (chart.depthUnits === 'feet' ? 'FT' : 'M') : undefined;

/** APPROACH · Z 12.3 · OFFLINE */
export function scaleBandText(
  chart: ChartCanvasState | null,
  drawsPack: boolean,
): string | undefined {
  if (!chart) return undefined;
  if (!chart.ready) return '—';
  const parts = [chart.band.toUpperCase(), `Z ${chart.zoom.toFixed(1)}`];
  return [...parts, ...(drawsPack ? ['OFFLINE'] : [])].join(' · ');
}

export type TileStore = Pick<ValueStore<TileProgress | null>, 'get' | 'subscribe'>;

/** Without a token that still holds, tiles that are out have stopped arriving. */
export function starvedTiles(tiles: TileStore): TileStore {
  let known: { from: TileProgress | null; stalled: TileProgress | null } | null = null;
  return {
    subscribe: tiles.subscribe,
    get() {
      const from = tiles.get();
      if (known?.from !== from) known = { from, stalled: from && { ...from, phase: 'stalled' } };
      return known.stalled;
    },
  };
}

const COMPLETENESS: Partial<Record<TileProgress['phase'], Completeness>> = {
  stalled: 'stalled',
  failed: 'incomplete',
};

export const tilesCompleteness = (tiles: TileStore): CompletenessStore => ({
  subscribe: tiles.subscribe,
  get: () => COMPLETENESS[tiles.get()?.phase ?? 'idle'] ?? null,
});

export const haveTilesSettled = (tiles: TileProgress | null): boolean =>
  tiles === null || tiles.phase === 'unavailable' || tiles.settled > 0;

export const NO_TILES: TileStore = { get: () => null, subscribe: () => () => {} };
