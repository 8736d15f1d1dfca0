/** Holds what arrives until somebody can take it. */
export class ArrivalQueue<Item> {
  #pending: Item[] = [];
  #sink: ((item: Item) => void) | null = null;

  offer(item: Item): void {
    if (this.#sink) this.#sink(item);
    else this.#pending.push(item);
  }

  /** The sink gets what was held, in the order of arrival, and then what comes. */
  attach(sink: (item: Item) => void): void {
    this.#sink = sink;
    for (const item of this.#pending.splice(0)) sink(item);
  }

  detach(): void {
    this.#sink = null;
  }
}
