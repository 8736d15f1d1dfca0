/** Chance that falls alike each time for the same seed. */
export class Dice {
  #state: number;

  constructor(seed: number) {
    this.#state = seed;
  }

  /** From 0 up to 1, by the "mulberry32" generator: seeds side by side have nothing in common. */
  next(): number {
    this.#state = (this.#state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.#state ^ (this.#state >>> 15), this.#state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }

  between = (least: number, most: number): number => least + this.next() * (most - least);
  whole = (least: number, most: number): number => Math.floor(this.between(least, most + 1));
  hits = (chance: number): boolean => this.next() < chance;
  pick = <Item>(items: readonly Item[]): Item => items[this.whole(0, items.length - 1)]!;

  shuffled<Item>(items: readonly Item[]): Item[] {
    const left = [...items];
    return items.map(() => left.splice(this.whole(0, left.length - 1), 1)[0]!);
  }
}
