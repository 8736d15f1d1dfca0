import type { Position } from '../../lib/geodesy.ts';
import type { AisAton, AisPosition } from './ais-report.ts';
import type { Staleness } from './report-age.ts';

interface Heard {
  ageMs: number;
  staleness: Staleness;
}

/** A vessel or beacon as last heard, with what it has said of itself before. */
export interface AisTarget extends Omit<AisPosition, 'kind' | keyof Position>, Heard {
  /** Both are null for a distress beacon that doesn't know yet where it is. */
  latitude: number | null;
  longitude: number | null;
  callSign: string | null;
  /** She stays where she is, whatever speed and course she sends. */
  isAtRest: boolean;
}

export type PlacedTarget = AisTarget & Position;

export const isPlaced = <Item extends Pick<AisTarget, keyof Position>>(
  item: Item,
): item is Item & Position => item.latitude !== null && item.longitude !== null;

/** An aid to navigation as last heard. */
export interface AisAid extends Omit<AisAton, 'kind'>, Heard {}
