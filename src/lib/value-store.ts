/** One value that others may watch. */
export interface ValueStore<Value> {
  get(): Value;
  set(value: Value): void;
  /** Returns the function that ends the subscription. */
  subscribe(listener: () => void): () => void;
}

/** A store for those who may read and watch it, but not set it. */
export type ReadStore<Value> = Pick<ValueStore<Value>, 'get' | 'subscribe'>;

/** A store whose value follows from that of another, worked out once for each of its values. */
export function derivedStore<From, Value>(
  { get, subscribe }: ReadStore<From>,
  derive: (from: From) => Value,
): ReadStore<Value> {
  let last: { from: From; value: Value } | null = null;
  return {
    subscribe,
    get() {
      const from = get();
      if (!last || last.from !== from) last = { from, value: derive(from) };
      return last.value;
    },
  };
}

export function createValueStore<Value>(initial: Value): ValueStore<Value> {
  let current = initial;
  const listeners = new Set<() => void>();
  return {
    get: () => current,
    set(value) {
      if (value === current) return;
      current = value;
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener) {
      // Wrapped, so that one listener may subscribe twice and end each subscription alone.
      const subscription = () => listener();
      listeners.add(subscription);
      return () => listeners.delete(subscription);
    },
  };
}
