import { readHostGpsBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { asHostGpsMessage, type HostGpsFix } from '../../desktop-bridge/host-gps.ts';
import type { FixSample } from '../../instruments/position-fix/fix-sample.ts';
import { PHONE_SILENT_AFTER_MS } from '../../instruments/silent-after.ts';
import type { PositionReading } from './position-reading.ts';
import { hostPhoneVoice } from './words/host-phone-voice.ts';

/** The position of the phone that the application serves to the boat's phones as the boat's own. */
export interface ServedPhone {
  fix: HostGpsFix;
  /** The Host no longer counts on the phone either. */
  stale: boolean;
}

/** Tells of each fix of the served phone, and of its silence; null when none is served any more. */
export function followHostPhone(
  tell: (phone: ServedPhone | null) => void,
  scope?: object,
): () => void {
  let heard = 'null';
  let silence: ReturnType<typeof setTimeout> | undefined;
  const end = readHostGpsBridge(scope)?.subscribe((message) => {
    const relay = asHostGpsMessage(message);
    const fix = relay?.serving ? relay.fix : null;
    const text = JSON.stringify(fix);
    if (text === heard) return;
    heard = text;
    clearTimeout(silence);
    tell(fix && { fix, stale: false });
    if (!fix) return;
    // A page that has just been loaded hears of a fix that may be old already.
    const ageMs = Math.max(0, Date.now() - fix.at);
    const leftMs = Math.max(0, PHONE_SILENT_AFTER_MS - ageMs);
    silence = setTimeout(() => tell({ fix, stale: true }), leftMs);
  });
  return () => {
    clearTimeout(silence);
    end?.();
  };
}

/** The Host has judged the fix: here it is not held. */
export function withHostPhoneFix(
  reading: PositionReading,
  { fix, stale }: ServedPhone,
): PositionReading {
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
    state: { kind: 'fixed', sample },
    quality: { tier, accuracyM, ...(isUnstated && basis !== null && { basis }) },
    sample,
    stale,
    running: true,
    gate: null,
    voice: hostPhoneVoice(fix.label),
    replaced: reading,
  };
}
