import { isFiniteNumber, membersOf } from '../../lib/unknown-values.ts';
import type { ChartTheme } from './chart-theme.ts';
import { type BandMark, pauseStillHolds } from './sun-band.ts';
import type { SunPlace } from './sun-place.ts';

/** What the last look at the sun gave. */
export interface SkyReading {
  band: ChartTheme | null;
  place: SunPlace;
  at: number;
}

/** What night watch did about red night on one night: whether it was the one to switch it on. */
export interface NightRecord {
  at: number;
  owned: boolean;
}

export function asNightRecord(value: unknown): NightRecord | null {
  const { at, owned } = membersOf(value);
  return isFiniteNumber(at) && typeof owned === 'boolean' ? { at, owned } : null;
}

/** How far the controls around the chart step back: not at all by day. */
export function nightWatchStage(
  enabled: boolean,
  pause: BandMark | null,
  { band, at, place }: SkyReading,
): ChartTheme {
  return !enabled || band === null || pauseStillHolds(pause, band, at, place) ? 'day' : band;
}

export interface RedNightStep {
  record: NightRecord | null;
  /** Switch red night on or off; null leaves it. */
  redNight: boolean | null;
}

/** Red night comes with the night and goes with it, unless the user has had a hand in it. */
export function redNightAtNight(
  isWanted: boolean,
  isRedNight: boolean,
  record: NightRecord | null,
  { at, place }: SkyReading,
): RedNightStep {
  if (isWanted) {
    const isTonights = pauseStillHolds(
      record && { band: 'night', at: record.at },
      'night',
      at,
      place,
    );
    if (isTonights) return { record, redNight: null };
    // What it switched on in an earlier night is still its own to switch off.
    return isRedNight
      ? { record: { at, owned: record?.owned ?? false }, redNight: null }
      : { record: { at, owned: true }, redNight: true };
  }
  return record?.owned
    ? { record: null, redNight: isRedNight ? false : null }
    : { record, redNight: null };
}
