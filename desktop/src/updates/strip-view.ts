import * as v from 'valibot';
import { eachOf, finite, flag, readerOf, record } from '../../../src/lib/schema.ts';

// What the core tells the chart window's update strip to show. The core and the window's bridge script
// both read this module.

export const PHASES = [
  ...(['offer', 'starting', 'downloading', 'stalled', 'offline'] as const),
  ...(['verifying', 'ready', 'failed', 'cancelled'] as const),
] as const;
export type StripPhase = (typeof PHASES)[number];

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

const actionId = v.picklist(STRIP_ACTION_IDS);
export const isActionId = (value: unknown): value is StripActionId => v.is(actionId, value);

/** Anything as text, and nothing as an empty one. */
const text = v.optional(
  v.pipe(
    v.unknown(),
    v.transform((value) => (value === null ? '' : String(value))),
  ),
  '',
);

const within = (most: number) =>
  v.pipe(
    finite,
    v.transform((value) => Math.min(most, Math.max(0, value))),
  );

const bar = v.union([
  record({ kind: v.literal('none') }),
  record({ kind: v.literal('indeterminate'), moving: flag }),
  record({
    kind: v.literal('determinate'),
    fraction: within(1),
    percent: v.pipe(within(100), v.transform(Math.floor)),
    /** The download doesn't advance. */
    held: flag,
  }),
]);
export type StripBar = v.InferOutput<typeof bar>;

const action = v.pipe(
  record({ id: actionId, label: text, primary: flag }),
  v.transform((read) => ({ ...read, label: read.label || LABELS[read.id] })),
);
export type StripAction = v.InferOutput<typeof action>;

const view = record({
  phase: v.picklist(PHASES),
  headline: text,
  detail: text,
  tone: v.fallback(v.picklist(['calm', 'warning']), 'calm'),
  bar,
  /** The bar's value as it is spoken. */
  valueText: text,
  actions: v.pipe(eachOf(action), v.transform(firstOfEach)),
});
export type StripView = v.InferOutput<typeof view>;

function firstOfEach(actions: StripAction[]): StripAction[] {
  return actions.filter(({ id }, at) => actions.findIndex((other) => other.id === id) === at);
}

export const narrowBar = readerOf(bar);

/** A view that doesn't fit is dropped whole. */
export const narrowStripView = readerOf(view);
