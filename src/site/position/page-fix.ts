import { readHostSignalKBridge } from '../../desktop-bridge/desktop-bridge.ts';
import type { QualityTier } from '../../instruments/position-fix/fix-sample.ts';
import type { SignalKServer } from '../../instruments/signalk/address.ts';
import type { PositionReading } from './position-reading.ts';

/**
 * The page reads a Signal K server by itself. When the application serves the same boat to phones, it
 * gets the position from here.
 */
export interface PageFix {
  v: 1;
  server: SignalKServer;
  /** Null while there is no position. */
  fix: {
    at: number;
    latitude: number;
    longitude: number;
    courseDegreesTrue: number | null;
    speedMps: number | null;
    tier: QualityTier;
    basis: string | null;
    /** The position is held at the last good fix. */
    held: boolean;
  } | null;
}

type Judged = Pick<PositionReading, 'state' | 'quality' | 'gate'>;

export function toPageFix(
  { state, quality, gate }: Judged,
  { host, port }: SignalKServer,
): PageFix {
  const server = { host, port };
  if (state.kind !== 'fixed' || !quality) return { v: 1, server, fix: null };
  const { at, latitude, longitude, courseDegreesTrue, speedMps } = state.sample;
  return {
    v: 1,
    server,
    fix: {
      at,
      latitude,
      longitude,
      courseDegreesTrue,
      speedMps,
      tier: quality.tier,
      basis: quality.basis ?? null,
      held: gate?.kind === 'held',
    },
  };
}

interface ReadPosition {
  get(): Judged;
  subscribe(listener: () => void): () => void;
}

/** Hands over each change of the reading, when the application takes them. Returns the end of that. */
export function publishPageFix(
  { get, subscribe }: ReadPosition,
  server: SignalKServer | null,
  scope?: object,
): () => void {
  const host = server && readHostSignalKBridge(scope);
  if (!host) return () => {};
  let published = '';
  const publish = () => {
    const fix = toPageFix(get(), server);
    const text = JSON.stringify(fix);
    if (text === published) return;
    published = text;
    try {
      host.publish(fix);
    } catch {
      // The chart's own position doesn't depend on it.
    }
  };
  publish();
  return subscribe(publish);
}
