/** Whose access to which region's charts; everything about tile access is kept by it. */
export interface TileScope {
  userId: string;
  region: string;
}

export const scopeKey = ({ userId, region }: TileScope): string => `${userId}::${region}`;

/** One value for each scope, told to listeners. A value read twice is the same object until written. */
export class ScopedStore<T> {
  readonly #values = new Map<string, T>();
  readonly #listeners = new Set<() => void>();

  read(scope: TileScope): T | null {
    return this.#values.get(scopeKey(scope)) ?? null;
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  write(scope: TileScope, value: T | null): void {
    if (value === null) this.#values.delete(scopeKey(scope));
    else this.#values.set(scopeKey(scope), value);
    this.#tell();
  }

  clear(): void {
    this.#values.clear();
    this.#tell();
  }

  #tell(): void {
    for (const listener of [...this.#listeners]) listener();
  }
}
