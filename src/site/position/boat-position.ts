import type { FixQualityTuning } from '../../instruments/position-fix/fix-quality.ts';
import type { PositionReading } from './position-reading.ts';
import type { PositionSourceDescriptor } from './sources/position-source.ts';
import type { SourceWatch } from './sources/source-in-force.ts';

/** Whether the computer's own position is on; null where instruments run by themselves. */
export type OwnSwitch = 'on' | 'off' | null;

/** The boat's position on the chart screen: to be read, followed and switched. */
export interface BoatPosition {
  get(): PositionReading;
  subscribe(listener: () => void): () => void;
  comesFrom: PositionSourceDescriptor['kind'];
  /** Which instrument gives it now, if one does. */
  inForce: SourceWatch;
  /** That of the source which speaks now: the computer may be silent for longer than an instrument. */
  readonly tuning: FixQualityTuning;
  /** Subscribers hear of its changes, too. */
  readonly ownSwitch: OwnSwitch;
  /** Starts the position; asks again if the user or the browser had refused. */
  turnOn(): void;
  turnOff(): void;
  /** Starts it whatever the user chose; answers the function that gives it back. */
  borrow(): () => void;
}
