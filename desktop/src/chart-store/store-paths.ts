import { lstat, realpath } from 'node:fs/promises';
import { dirname, isAbsolute, join, relative, sep } from 'node:path';
import { type BridgeResult, err, ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { plainPathProblem } from '../../../src/site/storage/plain-path.ts';

/** Which files a page can name: those under one folder, by their path and through any link. */
export class StorePaths {
  readonly root: string;

  constructor(root: string) {
    this.root = root;
  }

  /** Resolves a path by its text alone, without a look at the disk. */
  absolute(path: string): BridgeResult<string> {
    const problem = plainPathProblem(path);
    if (problem !== null) return err('FilePathError', problem);
    const file = join(this.root, path);
    // A system may split a segment further, as Windows does at a backslash.
    const inside = relative(this.root, file);
    return inside === '' || inside.startsWith('..') || isAbsolute(inside)
      ? err('FilePathError', `"${path}" resolves outside the chart store`)
      : ok(file);
  }

  async resolve(path: string): Promise<BridgeResult<string>> {
    const file = this.absolute(path);
    if (file.status === 'error') return file;
    try {
      return (await this.#staysInside(file.value))
        ? file
        : err('FilePathError', `"${file.value}" leaves the chart store through a link`);
    } catch (failure) {
      return err('FileStatError', failureMessage(failure));
    }
  }

  async #staysInside(file: string): Promise<boolean> {
    const root = await realPathOf(this.root);
    if (root === null) return true;
    for (let place = file; ; place = dirname(place)) {
      const real = await realPathOf(place);
      if (real !== null) return real === root || real.startsWith(root + sep);
      if (await isLink(place)) return false;
    }
  }
}

export const isMissing = (failure: unknown): boolean =>
  failure instanceof Error &&
  'code' in failure &&
  (failure.code === 'ENOENT' || failure.code === 'ENOTDIR');

const realPathOf = (path: string): Promise<string | null> => realpath(path).catch(nullIfMissing);

/** A link whose end is missing has no real path, and writing to it would make that end. */
const isLink = async (path: string): Promise<boolean> =>
  (await lstat(path).catch(nullIfMissing))?.isSymbolicLink() ?? false;

function nullIfMissing(failure: unknown): null {
  if (isMissing(failure)) return null;
  throw failure;
}
