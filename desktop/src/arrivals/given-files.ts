import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/**
 * The files that a command line gives the application to open. The desktop's menus and file managers
 * write them as addresses, a person in a terminal as paths from where he is.
 */
export const givenFiles = (words: readonly string[], folder: string): string[] =>
  words.flatMap((word) => {
    if (/^file:/i.test(word)) return pathIn(word);
    return !word.startsWith('-') && /\.gpx$/i.test(word) ? [resolve(folder, word)] : [];
  });

function pathIn(address: string): string[] {
  try {
    return [fileURLToPath(address)];
  } catch {
    return [];
  }
}
