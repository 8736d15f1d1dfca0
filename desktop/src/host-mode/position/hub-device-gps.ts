import {
  FixPlausibilityGate,
  isAccepted,
} from '../../../../src/instruments/position-fix/fix-plausibility.ts';
import { FixQualityClassifier } from '../../../../src/instruments/position-fix/fix-quality.ts';
import type {
  FixSample,
  UnstatedQuality,
} from '../../../../src/instruments/position-fix/fix-sample.ts';
import { PHONE_SILENT_AFTER_MS } from '../../../../src/instruments/silent-after.ts';
import { elapsedMs } from '../../../../src/lib/elapsed.ts';
import { toDegrees } from '../../../../src/lib/geodesy.ts';
import { Listeners } from '../../../../src/lib/listeners.ts';
import {
  eventOf,
  type HubFix,
  type HubFixEvent,
  type HubFixReading,
  type HubSource,
  noFix,
  type PickedGps,
  type UnusableFix,
} from '../hub-fix.ts';
import { deviceGpsLabel } from '../hub-words.ts';
import type { PhoneFix } from './gps-fix-body.ts';
import type { HubFixTap } from './hub-fix-tap.ts';

const GPS_FIXES_PER_S = 1;
/** A phone's own clock wavers. */
const MIN_FIX_GAP_MS = (1000 / GPS_FIXES_PER_S) * 0.8;
/** iPhones give a radius, but don't say how often the position lies within it. */
const IOS_UNSTATED_CEILING_M = 30;
const IOS_UNSTATED_BASIS = 'iOS radius · confidence not stated';

type Judged =
  { kind: 'held' } | { kind: 'unusable'; unusable: UnusableFix } | { kind: 'fix'; fix: HubFix };

/** Judges the positions of one phone as the chart judges those of its own device. */
export class DeviceReader {
  readonly #source: HubSource;
  readonly #gate = new FixPlausibilityGate();
  readonly #quality = new FixQualityClassifier();

  constructor(source: HubSource) {
    this.#source = source;
  }

  /** Null while nothing can be judged. */
  accept(phone: PhoneFix, at: number): Judged | null {
    const sample = sampleOf(phone, at);
    if (!isAccepted(this.#gate.consider(sample))) return { kind: 'held' };
    this.#quality.ingest(sample);
    const quality = this.#quality.quality();
    if (!quality) return null;
    const isIos = phone.accuracyBasis === 'ios-unstated';
    const judged = {
      at,
      source: this.#source,
      accuracyM: quality.accuracyM,
      accuracyBasis: phone.accuracyBasis,
      reportedRadiusM: isIos ? phone.reportedRadiusM : null,
      qualityBasis: quality.accuracyM === null ? (quality.basis ?? null) : null,
    };
    if (quality.tier === 'unusable') {
      return { kind: 'unusable', unusable: { why: 'unusable', ...judged } };
    }
    const { latitude, longitude, speedOverGround, courseOverGroundTrue } = phone;
    const motion = { latitude, longitude, speedOverGround, courseOverGroundTrue };
    return { kind: 'fix', fix: { ...judged, ...motion, quality: quality.tier } };
  }
}

function sampleOf(phone: PhoneFix, at: number): FixSample {
  const { latitude, longitude, accuracyBasis, courseOverGroundTrue, speedOverGround } = phone;
  const isIos = accuracyBasis === 'ios-unstated';
  return {
    latitude,
    longitude,
    at,
    accuracyM: isIos ? null : phone.accuracyM,
    speedMps: speedOverGround,
    courseDegreesTrue: courseOverGroundTrue === null ? null : toDegrees(courseOverGroundTrue),
    ...(isIos && { unstated: unstatedQuality(phone.reportedRadiusM) }),
  };
}

const unstatedQuality = (radiusM: number | null): UnstatedQuality => ({
  tier: radiusM !== null && radiusM <= IOS_UNSTATED_CEILING_M ? 'degraded' : 'unusable',
  basis: IOS_UNSTATED_BASIS,
});

export type ServedSource = 'instrument' | 'phone' | 'none';

/** Whose position phones get: an instrument's, as long as one has any that can be used. */
export function servedPositionSource({
  instrument,
  phone,
}: {
  instrument: 'usable' | 'unusable' | 'none';
  phone: 'none' | 'live' | 'quiet';
}): ServedSource {
  if (instrument === 'usable') return 'instrument';
  if (phone === 'live') return 'phone';
  return instrument === 'unusable' ? 'instrument' : 'none';
}

export type HubPositionSource =
  { kind: 'instrument' | 'device'; label: string } | { kind: 'none'; label: null };

interface Pick {
  deviceId: string;
  name: string;
  source: HubSource;
  reader: DeviceReader;
  acceptedAt: number | null;
  last: { judged: Judged; at: number } | null;
}

/** The one position that phones get, from the boat's instruments or a phone that the captain picked. */
export class HostPositionFeed {
  readonly #instruments: HubFixTap;
  readonly #now: () => number;
  readonly #quietAfterMs: number;
  readonly #listeners = new Listeners<HubFixEvent>();
  readonly #changeListeners = new Listeners();
  #pick: Pick | null = null;

  constructor(
    instruments: HubFixTap,
    now: () => number = Date.now,
    quietAfterMs: number = PHONE_SILENT_AFTER_MS,
  ) {
    this.#instruments = instruments;
    this.#now = now;
    this.#quietAfterMs = quietAfterMs;
    instruments.subscribe((event) => {
      if (this.#served() === 'instrument') this.#tell(event);
    });
    instruments.onSource(() => this.#changed());
  }

  pick(deviceId: string, name: string): void {
    if (this.#pick?.deviceId === deviceId && this.#pick.name === name) return;
    const label = deviceGpsLabel(name);
    const source = { id: `device:${deviceId}`, label, tier: 'phone', readInMain: true } as const;
    const reader = new DeviceReader(source);
    this.#pick = { deviceId, name, source, reader, acceptedAt: null, last: null };
    this.#changed();
  }

  unpick(): void {
    if (!this.#pick) return;
    this.#pick = null;
    this.#changed();
  }

  picked(): string | null {
    return this.#pick?.deviceId ?? null;
  }

  pickedGps(): PickedGps | null {
    if (!this.#pick) return null;
    const { deviceId, name, last } = this.#pick;
    const standing = this.#phone() === 'live' ? 'live' : 'quiet';
    const state = last ? standing : 'waiting';
    return { deviceId, name, state, serving: this.#served() === 'phone' };
  }

  positionSource(): HubPositionSource {
    const instrument = this.#instruments.source();
    if (instrument) return { kind: 'instrument', label: instrument.label };
    return this.#pick
      ? { kind: 'device', label: this.#pick.source.label }
      : { kind: 'none', label: null };
  }

  accept(deviceId: string, fix: PhoneFix): 'accepted' | 'too_fast' | 'not_gps_source' {
    const pick = this.#pick;
    if (pick?.deviceId !== deviceId) return 'not_gps_source';
    const now = this.#now();
    if (pick.acceptedAt !== null && elapsedMs(pick.acceptedAt, now) < MIN_FIX_GAP_MS) {
      return 'too_fast';
    }
    pick.acceptedAt = now;
    const judged = pick.reader.accept(fix, now);
    if (!judged) return 'accepted';
    pick.last = { judged, at: now };
    const event = this.#served() === 'phone' ? eventOf(readingOf(judged)) : null;
    if (event) this.#tell(event);
    return 'accepted';
  }

  current(): HubFixReading {
    const served = this.#served();
    if (served === 'phone' && this.#pick?.last) return readingOf(this.#pick.last.judged);
    const isQuiet = served === 'none' && this.#phone() === 'quiet';
    return isQuiet ? noFix({ why: 'stale' }) : this.#instruments.current();
  }

  readonly subscribe = this.#listeners.add;

  /** Tells when another source is served, not when the position changes. */
  readonly onChange = this.#changeListeners.add;

  #served(): ServedSource {
    const reading = this.#instruments.current();
    const unusable = !reading.fix && reading.none.why === 'unusable';
    const instrument = reading.fix ? 'usable' : unusable ? 'unusable' : 'none';
    return servedPositionSource({ instrument, phone: this.#phone() });
  }

  #phone(): 'none' | 'live' | 'quiet' {
    if (!this.#pick) return 'none';
    const { last } = this.#pick;
    return last && elapsedMs(last.at, this.#now()) <= this.#quietAfterMs ? 'live' : 'quiet';
  }

  #tell(event: HubFixEvent): void {
    this.#listeners.tell(event);
  }

  #changed(): void {
    this.#changeListeners.tell();
  }
}

function readingOf(judged: Judged): HubFixReading {
  if (judged.kind === 'fix') return { fix: judged.fix };
  return noFix(judged.kind === 'held' ? { why: 'held' } : judged.unusable);
}
