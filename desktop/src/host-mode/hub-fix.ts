import {
  type NmeaSource,
  type SourceTier,
  whereOf,
} from '../../../src/instruments/feeds/feed-records.ts';
import type { NotMeasured } from '../../../src/instruments/position-fix/fix-sample.ts';
import type { InstrumentRecord } from '../instruments/instrument-registry.ts';
import { formatOf } from '../instruments/records/nmea-source.ts';
import { sourceLabel } from '../instruments/source-label.ts';

/** The boat's position as phones get it: in radians and metres per second, and where it comes from. */

export interface HubSource {
  id: string;
  label: string;
  tier: SourceTier | 'phone';
  /** False for a Signal K server, which the chart page reads. */
  readInMain: boolean;
}

export type AccuracyBasis = 'gst' | 'android-r68-scaled' | 'ios-unstated';

interface Accuracy {
  /** The radius that holds 95 of 100 fixes. */
  accuracyM: number | null;
  accuracyBasis: AccuracyBasis | null;
  reportedRadiusM: number | null;
  /** What the quality rests on where no metres are stated. */
  qualityBasis: string | null;
}

export interface HubFix extends Accuracy {
  at: number;
  latitude: number;
  longitude: number;
  courseOverGroundTrue: number | null;
  speedOverGround: number | null;
  quality: 'ordinary' | 'degraded';
  source: HubSource;
}

export interface UnusableFix extends Accuracy {
  why: 'unusable';
  at: number;
  source: HubSource;
}

export type HubNoFix =
  | { why: 'noSource' | 'noFixYet' | 'held' | 'stale' }
  | { why: 'refused'; said: NotMeasured | null }
  | UnusableFix;

export type HubFixReading = { fix: HubFix } | { fix: null; none: HubNoFix };

export interface PickedGps {
  deviceId: string;
  name: string;
  state: 'waiting' | 'live' | 'quiet';
  /** Whether this source's position is the one that phones get now. */
  serving: boolean;
}

export type HubFixEvent =
  { kind: 'fix'; fix: HubFix } | { kind: 'unusable'; unusable: UnusableFix };

export const noFix = (none: HubNoFix): HubFixReading => ({ fix: null, none });

/** What a new reading is worth telling of; null for silence. */
export function eventOf(reading: HubFixReading): HubFixEvent | null {
  if (reading.fix) return { kind: 'fix', fix: reading.fix };
  const { none } = reading;
  return none.why === 'unusable' ? { kind: 'unusable', unusable: none } : null;
}

export function hubSourceOfPinned(source: NmeaSource): HubSource {
  const { kind } = source;
  const where = whereOf(source);
  const protocol = formatOf(source) ?? null;
  return {
    id: `${kind}:${where}`,
    label: sourceLabel({ transport: kind, protocol, where, talkers: [] }),
    tier: kind === 'serial' || kind === 'can' ? 'wired' : 'network',
    readInMain: kind !== 'signalk',
  };
}

export const hubSourceOfRecord = ({
  id,
  label,
  tier,
  transport,
}: Pick<InstrumentRecord, 'id' | 'label' | 'tier' | 'transport'>): HubSource => ({
  id,
  label,
  tier,
  readInMain: transport !== 'signalk',
});
