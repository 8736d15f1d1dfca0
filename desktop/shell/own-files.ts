import { readFile } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { getAsset, isSea } from 'node:sea';

const isPackage = isSea();

/** Where the application's own files lie. A package carries them inside: there, its program is their folder. */
const OWN_FILES = isPackage ? process.execPath : join(import.meta.dirname, '..', '..');

/** The place of an own file, named from the project's folder. */
export const ownPlace = (path: string): string => join(OWN_FILES, path);

/** The name of an own file from the project's folder, as a package lists it. */
export const ownName = (place: string): string => relative(OWN_FILES, place);

/** Reads an own file, or one of a folder that stands for the application's. Null when there is none. */
export async function readOwnFile(place: string): Promise<Buffer<ArrayBuffer> | null> {
  if (isPackage && place.startsWith(`${OWN_FILES}/`)) return packed(ownName(place));
  return readFile(place).catch((failure: NodeJS.ErrnoException) => {
    if (NOT_THERE.includes(failure.code)) return null;
    throw failure;
  });
}

const NOT_THERE: readonly (string | undefined)[] = ['ENOENT', 'ENOTDIR', 'EISDIR', 'ENAMETOOLONG'];

function packed(name: string): Buffer<ArrayBuffer> | null {
  try {
    return Buffer.from(getAsset(name));
  } catch {
    // The one way to ask whether it is there.
    return null;
  }
}
