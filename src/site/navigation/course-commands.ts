import { isValidPosition } from '../../instruments/position-fix/live-bearing.ts';
import type { Position } from '../../lib/geodesy.ts';
import { asRecord, isFiniteNumber } from '../../lib/unknown-values.ts';
import { isCourseName, isIndex, type PushedRoute, parsePushedFollow } from './pushed-route.ts';

/** What a paired device may ask of the chart. */
export type CourseCommand =
  | { kind: 'goto'; point: Position; name: string | null }
  | { kind: 'follow'; pushed: PushedRoute }
  | { kind: 'step'; delta: 1 | -1 }
  | { kind: 'jump'; pointIndex: number }
  | { kind: 'stop' };

export interface CourseOrder {
  id: string;
  command: CourseCommand;
}

const LONGEST_ID = 32;

/** Null for an order that isn't wholly understood: none is carried out in part. */
export function parseCourseCommand(value: unknown): CourseOrder | null {
  const { id, command } = asRecord(value) ?? {};
  if (typeof id !== 'string' || id.length > LONGEST_ID) return null;
  const read = readCommand(command);
  return read && { id, command: read };
}

function readCommand(value: unknown): CourseCommand | null {
  const { kind, latitude, longitude, name, delta, pointIndex } = asRecord(value) ?? {};
  switch (kind) {
    case 'goto': {
      if (!isFiniteNumber(latitude) || !isFiniteNumber(longitude)) return null;
      const point = { latitude, longitude };
      const isNamed = name === null || isCourseName(name);
      return isNamed && isValidPosition(point) ? { kind, point, name } : null;
    }
    case 'follow': {
      const pushed = parsePushedFollow(value);
      return pushed && { kind, pushed };
    }
    case 'step':
      return delta === 1 || delta === -1 ? { kind, delta } : null;
    case 'jump':
      return isIndex(pointIndex) ? { kind, pointIndex } : null;
    case 'stop':
      return { kind };
    default:
      return null;
  }
}
