import { statfs } from 'node:fs/promises';

const LEAST_BYTES = 64_000_000;

/**
 * Fails when the disk of a folder is all but full. The embedded database would stand still for good,
 * and this process with it, when it finds no room.
 */
export async function needRoom(folder: string): Promise<void> {
  const { bavail, bsize } = await statfs(folder);
  if (bavail * bsize > LEAST_BYTES) return;
  throw new Error(`There is too little room on the disk for ${folder}. Free some and try again.`);
}
