import type { CHROME_CONTROL_NAMES } from '../../chart-frame/controls/control-names.ts';
import type { OwnSwitch } from '../../position/boat-position.ts';
import { currentFix, type PositionReading } from '../../position/position-reading.ts';
import type { FollowState } from './boat-follower.ts';

export interface LocateButtonModel {
  /** What it is called. */
  entry: keyof typeof CHROME_CONTROL_NAMES;
  face?: 'on' | 'pending' | 'paused';
  isAvailable: boolean;
  /** There is no position to go to before it is switched on. */
  turnsOn: boolean;
}

const FOLLOWING = {
  following: { entry: 'locateOn', face: 'on' },
  pending: { entry: 'locatePending', face: 'pending' },
  paused: { entry: 'locatePaused', face: 'paused' },
} as const;

export function describeLocateButton(
  follow: FollowState,
  reading: PositionReading,
  ownSwitch: OwnSwitch,
): LocateButtonModel {
  const able = { isAvailable: true, turnsOn: false };
  if (follow !== 'off') return { ...FOLLOWING[follow], ...able };
  const { kind } = reading.state;
  if (kind === 'unsupported' || kind === 'insecure')
    return { entry: 'locateUnavailable', isAvailable: false, turnsOn: false };
  if (currentFix(reading)) return { entry: 'locate', ...able };
  if (!reading.running || ownSwitch === 'off' || kind === 'denied')
    return { entry: 'locateStart', isAvailable: true, turnsOn: true };
  return { entry: 'locateNoFix', ...able };
}
