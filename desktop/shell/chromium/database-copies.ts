import { constants } from 'node:fs';
import {
  copyFile,
  link,
  mkdir,
  open,
  readdir,
  rename,
  rm,
  stat,
  utimes,
  writeFile,
} from 'node:fs/promises';
import path from 'node:path';
import type { DatabaseCopy } from '../shell.ts';

/** In the browser's folder: the copy that this start has made. */
export const NEW_COPY = path.join('Database copies', 'new');

/** Locks and the database's own diary are made anew with each start. */
const NOT_COPIED = /^(LOCK|LOG(\.old)?)$/;

/**
 * Copies of the pages' database: one damaged byte, and the browser throws all of it away without a word.
 * A copy is made before each start, because a boat's main switch allows no sound end, and counts once
 * the browser has opened what it was made of.
 */
export class DatabaseCopies implements DatabaseCopy {
  readonly #live: string;
  readonly #folder: string;
  #takenBackFrom: number | null = null;
  /** This start was to put a copy back. */
  #isReturn = false;
  #isWhole = false;
  #work: Promise<unknown> = Promise.resolve();

  constructor(dataFolder: string) {
    this.#live = path.join(dataFolder, 'Default', 'IndexedDB');
    this.#folder = path.join(dataFolder, path.dirname(NEW_COPY));
  }

  get takenBackFrom(): number | null {
    return this.#takenBackFrom;
  }

  /** Before the browser starts. What fails here must keep nobody from the chart. */
  prepare(): Promise<void> {
    void this.#inTurn('the copy of the database is not put back', async () => {
      this.#takenBackFrom = null;
      this.#isReturn = await exists(this.#at('wanted'));
      if (this.#isReturn) await this.#putBack();
    });
    return this.#inTurn('no copy of the database', () => this.#copyNew());
  }

  keep(): Promise<void> {
    this.#isWhole = true;
    return this.#inTurn('the copy of the database is not kept', async () => {
      await rm(this.#at('wanted'), { force: true });
      await this.#keepNew();
    });
  }

  /** After the browser's end: what it has written since is worth keeping when nothing was wrong. */
  end(): Promise<void> {
    if (!this.#isWhole) return Promise.resolve();
    this.#isWhole = false;
    return this.#inTurn('no copy of the database at its end', async () => {
      await this.#copyNew();
      await this.#keepNew();
    });
  }

  async takeBack(): Promise<boolean> {
    this.#isWhole = false;
    // The copy itself may be what can't be opened.
    if (this.#isReturn || !(await this.#goodCopy())) return false;
    return writeFile(this.#at('wanted'), '').then(
      () => true,
      () => false,
    );
  }

  forget(): Promise<void> {
    this.#isWhole = false;
    return this.#inTurn('copies of the database are left', () =>
      rm(this.#folder, { recursive: true, force: true }),
    );
  }

  async #copyNew(): Promise<void> {
    await rm(this.#at('new'), { recursive: true, force: true });
    if (await exists(this.#live)) await this.#copy(this.#live, this.#at('new'));
  }

  async #keepNew(): Promise<void> {
    if (!(await exists(this.#at('new')))) return;
    await reachDisk(this.#at('new'));
    await rm(this.#at('older'), { recursive: true, force: true });
    if (await exists(this.#at('good'))) await rename(this.#at('good'), this.#at('older'));
    await rename(this.#at('new'), this.#at('good'));
    await rm(this.#at('older'), { recursive: true, force: true });
  }

  /** The damaged files make room only when the copy stands beside them. */
  async #putBack(): Promise<void> {
    const good = await this.#goodCopy();
    if (!good) return;
    const { mtimeMs } = await stat(good);
    const [returned, damaged] = [`${this.#live} copy`, `${this.#live} damaged`];
    await rm(returned, { recursive: true, force: true });
    // Where there is no room for another, the copy itself goes back.
    const isCopied = await succeeds(this.#copy(good, returned));
    await rm(damaged, { recursive: true, force: true });
    if (await exists(this.#live)) await rename(this.#live, damaged);
    await rename(isCopied ? returned : good, this.#live);
    await rm(this.#at('wanted'));
    await rm(damaged, { recursive: true, force: true });
    this.#takenBackFrom = mtimeMs;
    console.error(
      `[window] a copy of ${new Date(mtimeMs).toISOString()} is in the place of a damaged database`,
    );
  }

  /** Half a copy must not pass for a whole one, nor keep a full disk full. */
  #copy(from: string, to: string): Promise<void> {
    return this.#copyFiles(from, to).catch(async (failure: unknown) => {
      await rm(to, { recursive: true, force: true });
      throw failure;
    });
  }

  /** Most files never change once they are written: an earlier copy has them already. */
  async #copyFiles(from: string, to: string): Promise<void> {
    await mkdir(to, { recursive: true });
    for (const entry of await readdir(from, { withFileTypes: true, recursive: true })) {
      const source = path.join(entry.parentPath, entry.name);
      const place = path.relative(from, source);
      const target = path.join(to, place);
      if (entry.isDirectory()) await mkdir(target, { recursive: true });
      else if (!NOT_COPIED.test(entry.name)) {
        await mkdir(path.dirname(target), { recursive: true });
        const known = path.join(this.#at('good'), place);
        const isKnown = to === this.#at('new') && (await areSame(source, known));
        if (isKnown && (await succeeds(link(known, target)))) continue;
        await copyFile(source, target, constants.COPYFILE_FICLONE);
        const { atime, mtime } = await stat(source);
        await utimes(target, atime, mtime);
      }
    }
    // The file's time tells when the copy was made.
    await utimes(to, new Date(), new Date());
  }

  async #goodCopy(): Promise<string | null> {
    for (const name of ['good', 'older'] as const)
      if (await exists(this.#at(name))) return this.#at(name);
    return null;
  }

  /**
   * "new" was made before this start and has yet to be opened, "good" has been. "older" is there only
   * while one takes the other's place. "wanted" is a file that asks for the copy at the next start.
   */
  #at(name: 'new' | 'good' | 'older' | 'wanted'): string {
    return path.join(this.#folder, name);
  }

  #inTurn(complaint: string, act: () => Promise<void>): Promise<void> {
    const done = this.#work.then(act).catch((error: unknown) => {
      console.error(`[window] ${complaint}: ${String(error)}`);
    });
    this.#work = done;
    return done;
  }
}

const succeeds = (act: Promise<unknown>): Promise<boolean> =>
  act.then(
    () => true,
    () => false,
  );

const exists = (place: string): Promise<boolean> => succeeds(stat(place));

async function areSame(one: string, other: string): Promise<boolean> {
  const [first, second] = await Promise.all(
    [one, other].map((file) => stat(file).catch(() => null)),
  );
  // A file system may keep times less exactly than another.
  return (
    !!first &&
    !!second &&
    first.size === second.size &&
    Math.abs(first.mtimeMs - second.mtimeMs) < 2
  );
}

/** A copy that is renamed before it has reached the disk is none after a power cut. */
async function reachDisk(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true, recursive: true })) {
    if (!entry.isFile()) continue;
    const file = await open(path.join(entry.parentPath, entry.name), 'r+');
    try {
      await file.datasync();
    } finally {
      await file.close();
    }
  }
}
