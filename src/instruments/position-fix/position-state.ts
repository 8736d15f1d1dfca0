import type { FixSample, NotMeasured } from './fix-sample.ts';

/** What a position source of the chart page has to say. */
export type PositionState =
  /** Not running. */
  | { kind: 'idle' }
  /** Started, with nothing amiss so far. */
  | { kind: 'acquiring' }
  | { kind: 'fixed'; sample: FixSample }
  /** The user or the browser refused. */
  | { kind: 'denied' }
  /** No position is coming; an instrument may have said so, or what it sends in place of one. */
  | { kind: 'unavailable'; said?: NotMeasured | 'none' }
  /** Connected, and no position came in time. */
  | { kind: 'timeout' }
  /** Not reached yet, and being tried again. */
  | { kind: 'waiting'; cause?: 'windowsFirewall' }
  /** The page has no such source. */
  | { kind: 'unsupported' }
  /** The way the page was served forbids the source. */
  | { kind: 'insecure' };

export type PositionListener = (state: PositionState) => void;

export interface PositionSource {
  start(listener: PositionListener): void;
  /** Nothing is reported from then on. */
  stop(): void;
}
