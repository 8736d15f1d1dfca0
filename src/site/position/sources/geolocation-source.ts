import type { FixSample } from '../../../instruments/position-fix/fix-sample.ts';
import type {
  PositionListener,
  PositionSource,
  PositionState,
} from '../../../instruments/position-fix/position-state.ts';
import type { PermissionAnswer } from '../../../instruments/signalk/reach.ts';
import { finiteOrNull } from '../../../lib/unknown-values.ts';
import { askPagePermission } from './page-permission.ts';

export const GEOLOCATION_WATCH_OPTIONS: PositionOptions = {
  enableHighAccuracy: true,
  maximumAge: 0,
  timeout: 30_000,
};

interface Deps {
  secureContext?: boolean;
  geolocation?: Pick<Geolocation, 'watchPosition' | 'clearWatch'>;
}

/** The location of the device, as the browser tells it. */
export class GeolocationSource implements PositionSource {
  readonly #isSecure: boolean;
  readonly #geolocation: Deps['geolocation'];
  #listener: PositionListener | null = null;
  #watch: number | null = null;

  constructor({
    secureContext = globalThis.isSecureContext ?? true,
    geolocation = globalThis.navigator?.geolocation,
  }: Deps = {}) {
    this.#isSecure = secureContext;
    this.#geolocation = geolocation;
  }

  start(listener: PositionListener): void {
    if (this.#listener) return;
    this.#listener = listener;
    if (!this.#isSecure) {
      listener({ kind: 'insecure' });
    } else if (!this.#geolocation) {
      listener({ kind: 'unsupported' });
    } else {
      listener({ kind: 'acquiring' });
      const report = (state: PositionState) => {
        if (this.#listener === listener) listener(state);
      };
      const timeOf = deviceTime();
      this.#watch = this.#geolocation.watchPosition(
        (position) => report({ kind: 'fixed', sample: sampleFromGeolocation(position, timeOf) }),
        ({ code }) => {
          report({ kind: geolocationErrorKind(code) });
          if (code === 1) void this.#beginWhenAllowed();
        },
        GEOLOCATION_WATCH_OPTIONS,
      );
    }
  }

  stop(): void {
    if (this.#watch !== null) this.#geolocation?.clearWatch(this.#watch);
    this.#watch = null;
    this.#listener = null;
  }

  /** A watch that was refused hears nothing more, though the user allows it later. */
  async #beginWhenAllowed(): Promise<void> {
    const [watch, listener] = [this.#watch, this.#listener];
    const permission = await globalThis.navigator?.permissions?.query({ name: 'geolocation' });
    permission?.addEventListener('change', () => {
      if (permission.state !== 'granted' || this.#watch !== watch || !listener) return;
      this.stop();
      this.start(listener);
    });
  }
}

/** A fix may be so late. */
const LATE_MS = 2000;

/**
 * Android tells the satellites' time of a fix, and the clock of a tablet that was long at sea is another.
 * Fixes that are off by the same for a while are not late: the clocks differ. A phone that wakes may tell
 * a few old ones in one go, though.
 */
function deviceTime(): (timestamp: number) => number {
  let differsBy = 0;
  let steady = { since: Number.NaN, off: Number.NaN };
  return (timestamp) => {
    const now = Date.now();
    const off = now - timestamp;
    if (!(Math.abs(off - steady.off) <= LATE_MS)) steady = { since: timestamp, off };
    if (timestamp - steady.since > LATE_MS) differsBy = Math.abs(off) > LATE_MS ? off : 0;
    return Math.min(now, timestamp + differsBy);
  };
}

const sampleFromGeolocation = (
  { coords, timestamp }: GeolocationPosition,
  timeOf: (timestamp: number) => number,
): FixSample => ({
  latitude: coords.latitude,
  longitude: coords.longitude,
  accuracyM: coords.accuracy,
  speedMps: coords.speed ?? null,
  // A device at rest has a heading that is no number.
  courseDegreesTrue: finiteOrNull(coords.heading),
  at: timeOf(timestamp),
});

/** The codes of the platform's own errors. */
function geolocationErrorKind(code: number): 'denied' | 'timeout' | 'unavailable' {
  if (code === 1) return 'denied';
  return code === 3 ? 'timeout' : 'unavailable';
}

export const queryGeolocationPermission = (): Promise<PermissionAnswer> =>
  askPagePermission('geolocation');
