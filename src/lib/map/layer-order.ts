import type { Map as RendererMap } from 'maplibre-gl';

/**
 * Brings the named layers into this order by moving as few as it can; every other layer keeps its
 * place. Answers how many were moved.
 */
export function restoreLayerOrder(
  map: Pick<RendererMap, 'getLayersOrder' | 'moveLayer'>,
  wanted: readonly string[],
): number {
  const order = map.getLayersOrder();
  const placeOf = new Map(order.map((id, place) => [id, place]));
  const held = wanted.filter((id) => placeOf.has(id));
  const steady = longestAscending(held.map((id) => placeOf.get(id) ?? 0));
  const last = steady.at(-1);
  let above = last === undefined ? undefined : order[last + 1];
  const stays = new Set(steady);
  let moved = 0;
  for (const id of held.toReversed()) {
    if (!stays.has(placeOf.get(id) ?? -1)) {
      map.moveLayer(id, above);
      moved += 1;
    }
    above = id;
  }
  return moved;
}

/** The longest run of numbers that ascend, whatever stands between them. */
export function longestAscending(numbers: readonly number[]): number[] {
  /** At place n, the index of the lowest number that a run of n + 1 numbers can end with so far. */
  const ends: number[] = [];
  const previous: (number | undefined)[] = [];
  for (const [index, number] of numbers.entries()) {
    let low = 0;
    let high = ends.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (numbers[ends[middle]!]! < number) low = middle + 1;
      else high = middle;
    }
    previous[index] = ends[low - 1];
    ends[low] = index;
  }
  const run: number[] = [];
  for (let index = ends.at(-1); index !== undefined; index = previous[index]) {
    run.push(numbers[index]!);
  }
  return run.reverse();
}
