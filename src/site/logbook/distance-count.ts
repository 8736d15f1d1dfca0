import { METRES_PER_NM } from '../../lib/geodesy.ts';
import { passageDistanceMetres } from './passage-model.ts';
import type { PassageRecord } from './passage-record.ts';

/** The distance of a passage that grows: only what is new is measured. */
export function createDistanceCount(): (passage: PassageRecord) => number {
  const none = { id: '', points: 0, pauses: 0, metres: 0 };
  let counted = none;
  return (passage) => {
    const { id, points, pauses } = passage;
    // The track has a new fix before the gap is told of that the fix has ended.
    const isSame = counted.id === id && counted.pauses === pauses.length;
    if (!isSame || points.length < counted.points) counted = { ...none, id, pauses: pauses.length };
    if (points.length > counted.points) {
      const added = { ...passage, points: points.slice(Math.max(0, counted.points - 1)) };
      const metres = counted.metres + passageDistanceMetres(added);
      counted = { ...counted, points: points.length, metres };
    }
    return counted.metres / METRES_PER_NM;
  };
}
