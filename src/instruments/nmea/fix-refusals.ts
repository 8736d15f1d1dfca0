import type { NotMeasured } from '../position-fix/fix-sample.ts';
import type { GgaReading, RmcReading } from './sentences.ts';

/** How a sentence says that its position is not a fix. */
export interface FixRefusal {
  field: 'status' | 'mode' | 'quality';
  stated: string;
  /** Null when there is no position at all. */
  said: NotMeasured | null;
}

const MODES = new Map<string | null, NotMeasured | null>([
  ['E', 'estimated'],
  ['M', 'manual'],
  ['S', 'simulated'],
  ['N', null],
]);

const QUALITIES = new Map<number | null, NotMeasured | null>([
  [0, null],
  [6, 'estimated'],
  [7, 'manual'],
  [8, 'simulated'],
]);

export function rmcRefusals({ valid, mode }: RmcReading): FixRefusal[] {
  const refusals: FixRefusal[] = [];
  if (!valid) refusals.push({ field: 'status', stated: 'V', said: null });
  const said = MODES.get(mode);
  if (said !== undefined) refusals.push({ field: 'mode', stated: String(mode), said });
  return refusals;
}

/** Whether an RMC says that its position is not a fix. */
export const isRefused = ({ valid, mode }: RmcReading): boolean => !valid || MODES.has(mode);

/** Whether it says that there is no position at all, as that of a unit without an aerial does. */
export const isVoid = (rmc: RmcReading): boolean =>
  isRefused(rmc) && rmcRefusals(rmc).every(({ said }) => said === null);

export function ggaRefusal({ quality }: GgaReading): FixRefusal | null {
  const said = QUALITIES.get(quality);
  return said === undefined ? null : { field: 'quality', stated: String(quality), said };
}

/** The refusal worth telling: the first that says what the position is, else the first. */
export const reportedRefusal = <Refused extends { refusal: FixRefusal }>(
  refused: readonly Refused[],
): Refused | undefined => refused.find(({ refusal }) => refusal.said !== null) ?? refused[0];
