import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { heardElsewhere } from '../../../src/lib/dropped-failures.ts';

/** One of the application's small state files. */
export class StateFile {
  readonly #path: string;
  #lastWrite: Promise<void> = Promise.resolve();

  constructor(path: string) {
    this.#path = path;
  }

  /** Null when there is none, or it can't be read. */
  read(): Promise<string | null> {
    return readFile(this.#path, 'utf8').catch(() => null);
  }

  /**
   * Replaces the file's text, or removes the file with null. One write at a time, and each of them
   * whole: a power cut leaves the earlier text or the new one.
   */
  write(text: string | null): Promise<void> {
    const written = this.#lastWrite.then(() => this.#replace(text));
    this.#lastWrite = written.catch(heardElsewhere);
    return written;
  }

  async #replace(text: string | null): Promise<void> {
    if (text === null) return rm(this.#path, { force: true });
    await mkdir(dirname(this.#path), { recursive: true });
    const unfinished = `${this.#path}.tmp`;
    await writeFile(unfinished, text, { flush: true });
    await rename(unfinished, this.#path);
  }
}
