import { createHash } from 'node:crypto';
import { existsSync, linkSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** Contents that are remembered, so that a coast's millions don't fill the memory. */
const REMEMBERED = 50_000;

/**
 * Writes files, those with equal content as one: the open sea is the same tile ten thousand times, and from
 * one edition to the next most tiles stay as they are. What has been written is never changed.
 */
export class AlikeFiles {
  readonly #first = new Map<string, string>();
  readonly #folders = new Set<string>();

  constructor(
    private readonly folder: string,
    /** What was written there the last time. */
    private readonly before: string,
  ) {}

  /** Answers whether it was there before. */
  add(name: string, bytes: Uint8Array | string): boolean {
    const path = this.#pathOf(name);
    const content = Buffer.from(bytes);
    const before = join(this.before, name);
    if (holds(before, content) && takesName(before, path)) return true;
    const digest = createHash('sha256').update(content).digest('base64');
    const first = this.#first.get(digest);
    if (first && takesName(first, path)) return false;
    writeFileSync(path, content);
    if (this.#first.size >= REMEMBERED) this.#first.clear();
    this.#first.set(digest, path);
    return false;
  }

  /** Takes over what is known to be as it was, be it nothing; false where it has to be written again. */
  keep(name: string): boolean {
    const before = join(this.before, name);
    return !existsSync(before) || takesName(before, this.#pathOf(name));
  }

  #pathOf(name: string): string {
    const path = join(this.folder, name);
    if (!this.#folders.has(dirname(path))) mkdirSync(dirname(path), { recursive: true });
    this.#folders.add(dirname(path));
    return path;
  }
}

const holds = (file: string, content: Buffer): boolean =>
  statSync(file, { throwIfNoEntry: false })?.size === content.length &&
  readFileSync(file).equals(content);

/** False where a file can't have one more name, and on disks that know no second one. */
function takesName(file: string, name: string): boolean {
  try {
    linkSync(file, name);
    return true;
  } catch {
    return false;
  }
}
