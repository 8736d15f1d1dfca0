import {
  asHostGpsMessage,
  type HostGpsFix,
  readHostGpsBridge,
} from '../../desktop-bridge/desktop-bridge.ts';
import type { FixSample } from '../../instruments/position-fix/fix-sample.ts';
import { createValueStore, derivedStore, type ReadStore } from '../../lib/value-store.ts';
import type { PositionReading } from './position-reading.ts';
import { hostPhoneVoice } from './words/host-phone-voice.ts';

/**
 * While the application serves the boat's phones the position of one of them, the chart shows the same
 * position. `follow` hears of it until the returned function is called.
 */
export function orHostPhone(own: ReadStore<PositionReading>) {
  const phone = createValueStore<HostGpsFix | null>(null);
  const both = createValueStore({ reading: own.get(), fix: phone.get() });
  const combine = () => both.set({ reading: own.get(), fix: phone.get() });
  const { get, subscribe } = derivedStore(both, ({ reading, fix }) =>
    fix ? withHostPhoneFix(reading, fix) : reading,
  );
  return {
    get,
    subscribe,
    follow(scope?: object): () => void {
      let heard = 'null';
      const hear = (message: unknown) => {
        const relay = asHostGpsMessage(message);
        const fix = relay?.serving ? relay.fix : null;
        const text = JSON.stringify(fix);
        if (text === heard) return;
        heard = text;
        phone.set(fix);
      };
      combine();
      const ends = [own.subscribe(combine), phone.subscribe(combine)];
      const endRelay = readHostGpsBridge(scope)?.subscribe(hear);
      return () => {
        endRelay?.();
        phone.set(null);
        for (const end of ends) end();
      };
    },
  };
}

/** The Host has judged the fix: here it is neither held nor stale. */
export function withHostPhoneFix(reading: PositionReading, fix: HostGpsFix): PositionReading {
  const { latitude, longitude, speedMps, courseDegreesTrue, at, tier, basis } = fix;
  const isUnstated = fix.accuracyBasis === 'ios-unstated';
  const accuracyM = isUnstated ? null : fix.accuracyM;
  const sample: FixSample = {
    latitude,
    longitude,
    speedMps,
    courseDegreesTrue,
    at,
    accuracyM,
    ...(isUnstated && { unstated: { tier, basis: basis ?? '' } }),
  };
  return {
    ...reading,
    state: { kind: 'fixed', sample },
    quality: { tier, accuracyM, ...(isUnstated && basis !== null && { basis }) },
    sample,
    stale: false,
    gate: null,
    voice: hostPhoneVoice(fix.label),
  };
}
