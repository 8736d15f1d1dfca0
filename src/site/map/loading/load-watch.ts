/** Tells a wait that goes on from one that will never end. Only time in which the page is seen counts. */

export const LOAD_WATCHDOG_TUNING = {
  noteMs: 8_000,
  stallMs: 40_000,
  ceilingMs: 120_000,
  tickMs: 1_000,
  /** A tick this late means that the page was at work. */
  gapMs: 2_000,
} as const;

export interface LoadWatchState {
  visibleMs: number;
  realAt: number;
  hidden: boolean;
  /** When loading last advanced, counted in visible time like `errorAt`. */
  movedAt: number;
  lastTickAt: number;
  errorAt: number | null;
  error: string | null;
}

export interface LoadVerdict {
  verdict: 'working' | 'slow' | 'stopped';
  cause: 'ceiling' | 'stalled' | 'error' | null;
  error: string | null;
}

export const WORKING: LoadVerdict = { verdict: 'working', cause: null, error: null };

export const startWatch = (at: number, hidden: boolean): LoadWatchState => ({
  visibleMs: 0,
  realAt: at,
  hidden,
  movedAt: 0,
  lastTickAt: at,
  errorAt: null,
  error: null,
});

export function noteProgress(state: LoadWatchState, at: number): LoadWatchState {
  const now = broughtUpTo(state, at);
  return { ...now, movedAt: now.visibleMs };
}

export function noteError(state: LoadWatchState, error: string, at: number): LoadWatchState {
  const now = broughtUpTo(state, at);
  return { ...now, errorAt: now.visibleMs, error };
}

export function tick(state: LoadWatchState, at: number): LoadWatchState {
  const now = broughtUpTo(state, at);
  const wasBusy = !state.hidden && at - state.lastTickAt >= LOAD_WATCHDOG_TUNING.gapMs;
  return { ...now, movedAt: wasBusy ? now.visibleMs : now.movedAt, lastTickAt: at };
}

export const hide = (state: LoadWatchState, at: number): LoadWatchState =>
  state.hidden ? state : { ...broughtUpTo(state, at), hidden: true };

export function show(state: LoadWatchState, at: number): LoadWatchState {
  if (!state.hidden) return state;
  const now = { ...broughtUpTo(state, at), hidden: false, lastTickAt: at };
  return judge(now, at).verdict === 'stopped' ? now : { ...now, movedAt: now.visibleMs };
}

export function judge(state: LoadWatchState, at: number): LoadVerdict {
  const { visibleMs, movedAt, errorAt, error } = broughtUpTo(state, at);
  const since = visibleMs - movedAt;
  const { noteMs, stallMs, ceilingMs } = LOAD_WATCHDOG_TUNING;
  const stopped = (cause: LoadVerdict['cause']) => ({ verdict: 'stopped' as const, cause, error });
  if (visibleMs >= ceilingMs) return stopped('ceiling');
  if (since >= stallMs) return stopped('stalled');
  if (errorAt !== null && errorAt >= movedAt && since >= noteMs) return stopped('error');
  return { verdict: visibleMs >= noteMs ? 'slow' : 'working', cause: null, error };
}

const broughtUpTo = (state: LoadWatchState, at: number): LoadWatchState => ({
  ...state,
  visibleMs: state.visibleMs + (state.hidden ? 0 : at - state.realAt),
  realAt: at,
});
