import { METRES_PER_NM } from '../../lib/geodesy.ts';
import { passageDistanceMetres } from './passage-model.ts';
import type { PassageRecord } from './passage-record.ts';

/** The distance of a passage that grows: only what is new is measured. */
export function createDistanceCount(): (passage: PassageRecord) => number {
  let counted = { id: '', points: 0, metres: 0 };
  return (passage) => {
    const { id, points } = passage;
    if (counted.id !== id || points.length < counted.points) counted = { id, points: 0, metres: 0 };
    if (points.length > counted.points) {
      const added = { ...passage, points: points.slice(Math.max(0, counted.points - 1)) };
      const metres = counted.metres + passageDistanceMetres(added);
      counted = { id, points: points.length, metres };
    }
    return counted.metres / METRES_PER_NM;
  };
}
