import * as v from 'valibot';
import { eachOfList, finite, flag, orNull, readerOf, record } from '../lib/schema.ts';

/** Downloads that the desktop's core process makes by itself, as the pages know them. */

/** Where a download stands. */
export const OVERNIGHT_PHASES = [
  'queued',
  'waiting-power',
  'waiting-network',
  'waiting-window',
  'waiting-app',
  'downloading',
  'paused',
  'checking',
  'verified',
  'failed',
] as const;

export type OvernightPhase = (typeof OVERNIGHT_PHASES)[number];

/** Hours of the day in which downloads may run, in minutes after local midnight. */
const nightWindow = record({ startMinute: finite, endMinute: finite });
export type NightWindow = v.InferOutput<typeof nightWindow>;

const bytes = v.fallback(
  v.pipe(
    finite,
    v.transform((given) => Math.max(0, given)),
  ),
  0,
);

const overnightJob = record({
  id: v.string(),
  userId: v.string(),
  bundle: v.string(),
  format: v.fallback(v.picklist(['pmtiles', 'mbtiles']), 'pmtiles'),
  phase: v.picklist(OVERNIGHT_PHASES),
  buildId: orNull(v.string()),
  path: orNull(v.string()),
  expectedBytes: bytes,
  bytesOnDisk: bytes,
  /** One sentence about what happened last. */
  note: orNull(v.string()),
});
export type OvernightPageJob = v.InferOutput<typeof overnightJob>;
export const readOvernightJob = readerOf(overnightJob);

const network = v.fallback(record({ online: flag, metered: orNull(v.boolean()) }), {
  online: false,
  metered: null,
});

const overnightSnapshot = v.pipe(
  record({
    jobs: eachOfList(overnightJob),
    window: orNull(nightWindow),
    onBattery: flag,
    /** `metered` is null when the computer can't tell. */
    network,
    /** Whether a page is open that can ask the service for packs. */
    appAttached: flag,
  }),
  v.transform(({ network: { online, metered }, ...rest }) => ({ ...rest, online, metered })),
);
export type OvernightPageSnapshot = Readonly<v.InferOutput<typeof overnightSnapshot>>;
export const readOvernightSnapshot = readerOf(overnightSnapshot);

const isWaitingPhase = (phase: OvernightPhase): boolean =>
  phase === 'queued' || phase.startsWith('waiting-');

export const isWaiting = ({ phase }: { phase: OvernightPhase }): boolean => isWaitingPhase(phase);
