import type { Position } from 'geojson';

const POLE = 90;

/**
 * The atlas is drawn for a globe, where a line simply goes on past the date line. On a flat map its
 * longitudes must go on too, beyond 180, or it runs back across the whole world.
 */
export function unrollLine(line: readonly Position[]): Position[] {
  let turn = 0;
  return line.map((position, i) => {
    const [lon = 0, lat = 0] = position;
    const step = lon - (line[i - 1]?.[0] ?? lon);
    if (Math.abs(step) > 180) turn -= Math.sign(step) * 360;
    return [lon + turn, lat];
  });
}

/** A ring around a pole doesn't meet its beginning: it is closed along the map's edge. */
export function unrollRing(ring: readonly Position[]): Position[] {
  const line = unrollLine(ring);
  const [first, last] = [line[0], line.at(-1)];
  if (!first || !last || Math.abs(last[0]! - first[0]!) < 180) return line;
  const pole = Math.sign(first[1]!) * POLE;
  return [...line, [last[0]!, pole], [first[0]!, pole], first];
}

/** Countries on both sides of the date line are cut along it, which is no shore and no border. */
export function withoutDateLine(line: readonly Position[]): Position[][] {
  const parts: Position[][] = [[]];
  line.forEach((position, i) => {
    const before = line[i - 1];
    if (before && onDateLine(before) && onDateLine(position)) parts.push([]);
    parts.at(-1)?.push(position);
  });
  return parts.filter((part) => part.length > 1);
}

const onDateLine = ([lon = 0]: Position) => Math.abs(lon) > 179.999;
