import { createHash } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { readdir, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { deserialize, serialize } from 'node:v8';
import { threadId } from 'node:worker_threads';

const DAY_MS = 86_400_000;
const KEPT_DAYS = 30;

/** What is said of a file that a power cut left empty, or that is gone, though a kept result names it. */
export const DAMAGED = 'What was kept of the last charts is damaged.';

export const digestOf = (...parts: (string | Uint8Array)[]): string => {
  const hash = createHash('sha256');
  for (const part of parts) hash.update(part).update('\n');
  return hash.digest('hex');
};

/** Results that later builds take as they are, each in a file named by what it was made from. */
export class KeptResults {
  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true });
  }

  /** `name` tells of everything that the result depends on. Null isn't kept. */
  async of<Result>(name: string, make: () => Promise<Result>): Promise<Result> {
    try {
      return await this.get<Result>(name);
    } catch {
      const result = await make();
      if (result !== null) await this.#write(name, serialize(result));
      return result;
    }
  }

  async get<Result>(name: string): Promise<Result> {
    try {
      const result = deserialize(await readFile(join(this.folder, name))) as Result;
      await this.#use(name);
      return result;
    } catch (cause) {
      throw new Error(DAMAGED, { cause });
    }
  }

  /** Keeps something under its own digest. */
  async put(value: unknown): Promise<string> {
    const bytes = serialize(value);
    const name = digestOf(bytes);
    await this.#write(name, bytes);
    return name;
  }

  #use(name: string): Promise<void> {
    return utimes(join(this.folder, name), new Date(), new Date());
  }

  async #write(name: string, bytes: Uint8Array): Promise<void> {
    const path = join(this.folder, name);
    const unfinished = `${path}.${process.pid}-${threadId}.part`;
    await writeFile(unfinished, bytes);
    await rename(unfinished, path);
  }

  /** Drops what no build of the last weeks could use; results that are kept name the ones `inUse`. */
  async dropOld(inUse: readonly string[]): Promise<void> {
    for (const name of inUse) await this.#use(name);
    for (const name of await readdir(this.folder)) {
      const path = join(this.folder, name);
      // Another build may just have finished writing it.
      const used = (await stat(path).catch(() => null))?.mtimeMs ?? Infinity;
      if (Date.now() - used > KEPT_DAYS * DAY_MS) await rm(path, { force: true });
    }
  }
}
