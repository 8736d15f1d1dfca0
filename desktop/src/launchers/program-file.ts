import { closeSync, openSync, readSync } from 'node:fs';

const RUNNING = '/proc/self/exe';
/** Between the file's mark, which a copy may lack, and the program itself: among others its signature. */
const HEAD = { from: 64, to: 0x4000 };

/**
 * The file that holds this program. Helpers of some desktops run a copy of it and hand over where it
 * lies; a copy that was started by another one has that one's word for it, which may be of another file.
 */
export function programFile(
  { TARGET_APPIMAGE, APPIMAGE }: NodeJS.ProcessEnv,
  execPath: string,
  headOf: (path: string) => Buffer | null = readHead,
): string {
  const own = headOf(RUNNING);
  const isThis = (path: string) => own !== null && headOf(path)?.equals(own) === true;
  return [TARGET_APPIMAGE, APPIMAGE].find((path) => path && isThis(path)) ?? execPath;
}

function readHead(path: string): Buffer | null {
  try {
    const file = openSync(path, 'r');
    try {
      const head = Buffer.alloc(HEAD.to - HEAD.from);
      readSync(file, head, 0, head.length, HEAD.from);
      return head;
    } finally {
      closeSync(file);
    }
  } catch {
    return null;
  }
}
