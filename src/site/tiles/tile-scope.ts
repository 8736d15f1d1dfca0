import { Listeners } from '../../lib/listeners.ts';

/** Whose access to which region's charts; everything about tile access is kept by it. */
export interface TileScope {
  userId: string;
  region: string;
}

export const scopeKey = ({ userId, region }: TileScope): string => `${userId}::${region}`;

/** One value for each scope, told to listeners. A value read twice is the same object until written. */
export class ScopedStore<T> {
  readonly #values = new Map<string, T>();
  readonly #listeners = new Listeners();

  read(scope: TileScope): T | null {
    return this.#values.get(scopeKey(scope)) ?? null;
  }

  readonly subscribe = this.#listeners.add;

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
    this.#listeners.tell();
  }
}
