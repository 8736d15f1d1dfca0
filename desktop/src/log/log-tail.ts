import { closeSync, fstatSync, openSync, readSync } from 'node:fs';

const TAIL_BYTES = 256 * 1024;

/** The end of a file, or an empty text when it can't be read. */
export function readTail(path: string, bytes = TAIL_BYTES): string {
  try {
    const file = openSync(path, 'r');
    try {
      const { size } = fstatSync(file);
      const tail = Buffer.alloc(Math.min(bytes, size));
      return tail.toString('utf8', 0, readSync(file, tail, 0, tail.length, size - tail.length));
    } finally {
      closeSync(file);
    }
  } catch {
    return '';
  }
}

/** The last line for which a test holds; blank lines never count. */
export function lastLineIn(text: string, counts = (_line: string) => true): string | null {
  return text.split('\n').findLast((line) => line.trim() !== '' && counts(line)) ?? null;
}

/** The process that wrote a line of the log. */
export const writerOf = (line: string): number | null => {
  const [, pid] = /^[^ ]+ (\d+) /.exec(line) ?? [];
  return pid === undefined ? null : Number(pid);
};

export const lastLineOf = (text: string, pid: number): string | null =>
  lastLineIn(text, (line) => writerOf(line) === pid);
