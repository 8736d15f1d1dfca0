import { isFiniteNumber, isRecord } from '../../../src/lib/unknown-values.ts';

/**
 * What the core tells the chart window's update strip to show. The core and the window's bridge script
 * both read this module.
 */
export interface StripView {
  phase: StripPhase;
  headline: string;
  detail: string;
  tone: 'calm' | 'warning';
  bar: StripBar;
  /** The bar's value as it is spoken. */
  valueText: string;
  actions: StripAction[];
}

export const PHASES = [
  ...(['offer', 'starting', 'downloading', 'stalled', 'offline'] as const),
  ...(['verifying', 'ready', 'failed', 'cancelled'] as const),
];
export type StripPhase = (typeof PHASES)[number];

export type StripBar =
  | { kind: 'none' }
  | { kind: 'indeterminate'; moving: boolean }
  /** `held`: the download doesn't advance. */
  | { kind: 'determinate'; fraction: number; percent: number; held: boolean };

export interface StripAction {
  id: StripActionId;
  label: string;
  primary: boolean;
}

export const LABELS = {
  update: 'Update',
  later: 'Later',
  cancel: 'Cancel',
  retry: 'Retry',
  restart: 'Restart now',
  'install-on-quit': 'Install on quit',
  close: 'Close',
} as const;
export type StripActionId = keyof typeof LABELS;
export const STRIP_ACTION_IDS = Object.keys(LABELS) as StripActionId[];

export const isActionId = (value: unknown): value is StripActionId =>
  STRIP_ACTION_IDS.some((id) => id === value);

/** A view that doesn't fit is dropped whole. */
export function narrowStripView(value: unknown): StripView | null {
  if (!isRecord(value)) return null;
  const phase = PHASES.find((known) => known === value.phase);
  const bar = narrowBar(value.bar);
  if (!phase || !bar) return null;
  const actions: StripAction[] = [];
  for (const action of Array.isArray(value.actions) ? value.actions : []) {
    if (!isRecord(action) || !isActionId(action.id)) continue;
    const { id, label } = action;
    if (actions.some((listed) => listed.id === id)) continue;
    actions.push({ id, label: textOf(label) || LABELS[id], primary: action.primary === true });
  }
  return {
    phase,
    bar,
    actions,
    headline: textOf(value.headline),
    detail: textOf(value.detail),
    valueText: textOf(value.valueText),
    tone: value.tone === 'warning' ? 'warning' : 'calm',
  };
}

export function narrowBar(value: unknown): StripBar | null {
  if (!isRecord(value)) return null;
  const { kind, moving, fraction, percent, held } = value;
  if (kind === 'none') return { kind };
  if (kind === 'indeterminate') return { kind, moving: moving === true };
  if (kind !== 'determinate' || !isFiniteNumber(fraction) || !isFiniteNumber(percent)) return null;
  return {
    kind,
    fraction: Math.min(1, Math.max(0, fraction)),
    percent: Math.min(100, Math.max(0, Math.floor(percent))),
    held: held === true,
  };
}

const textOf = (value: unknown): string =>
  value === undefined || value === null ? '' : String(value);
