/** What the chart is drawn from while the broker gives no token. */
export type Drawing =
  /** Live tiles, signed with the old token until it runs out. */
  | 'live'
  /** A stored pack that the user prefers. */
  | 'chosen'
  /** A stored pack, for want of a network. */
  | 'pack'
  /** A preferred pack, while the broker has not yet said anything. */
  | 'unheard'
  /** Tiles that were kept when they were last drawn, for want of a network and a pack. */
  | 'stored'
  /** The world basemap that ships with the application. */
  | 'world'
  | 'nothing';

export interface ReconnectState {
  drew: Drawing;
  /** The broker is being asked, has answered again, or gives no token. */
  phase: 'waiting' | 'back' | 'refused';
  /** The old token has run out: no new tiles until the broker answers. */
  starved?: true;
}

/** What the chart screen does when the broker has answered. */
export type RecoveryAction = 'refetch' | 'prompt' | 'rebuild' | 'settle' | 'retry-card' | 'none';

const PROBE_WAITS_MS = [0, 2_000, 5_000, 15_000, 30_000];

/** The least time between two probes that a sign of a better network may cause. */
export const MIN_REASK_MS = 5_000;

/** The wait before the probe that follows so many failed ones. */
export function reconnectDelayMs(attempt: number): number {
  return PROBE_WAITS_MS[Math.min(attempt, PROBE_WAITS_MS.length - 1)]!;
}

const WHEN_BACK: Record<Drawing, RecoveryAction> = {
  live: 'refetch',
  chosen: 'refetch',
  unheard: 'refetch',
  stored: 'refetch',
  pack: 'prompt',
  world: 'rebuild',
  nothing: 'retry-card',
};

/** True while a chart gets no new tiles, because the tile service is out of reach. */
export const isCutOff = (state: ReconnectState | null): boolean =>
  state?.phase === 'waiting' &&
  (state.drew === 'stored' || state.drew === 'world' || state.starved === true);

export function tileRecoveryPlan(state: ReconnectState | null): RecoveryAction {
  if (!state || state.phase === 'waiting') return 'none';
  if (state.phase === 'back') return WHEN_BACK[state.drew];
  // A chart that is on the screen is never taken away; the card says why there is none.
  if (state.drew === 'nothing') return 'retry-card';
  return state.drew === 'world' ? 'rebuild' : 'settle';
}
