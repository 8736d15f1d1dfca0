/*
 * Writes each letter as a text file whose name carries time, count and address, and finds the
 * newest one for an address again by that name alone. send and linksInNewestMail must therefore
 * build the address part with the same inFileName.
 */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

export interface Letter {
  to: string;
  subject: string;
  text: string;
}

/** Puts letters into a folder in place of sending them. */
export class Mailbox {
  readonly #folder: string;
  readonly #log: (line: string) => void;
  #written = 0;

  constructor(dataDir: string, log: (line: string) => void) {
    this.#folder = join(dataDir, 'mail');
    this.#log = log;
  }

  async send({ to, subject, text }: Letter): Promise<void> {
    await mkdir(this.#folder, { recursive: true, mode: 0o700 });
    const time = new Date().toISOString().replaceAll(':', '-');
    // Sets apart letters of the same millisecond; the padding keeps 0002 before 0010 when names
    // are sorted as text.
    this.#written += 1;
    const name = `${time}-${String(this.#written).padStart(4, '0')}-${inFileName(to)}.txt`;
    const path = join(this.#folder, name);
    await writeFile(path, `To: ${to}\nSubject: ${subject}\n\n${text}\n`, {
      mode: 0o600,
      flag: 'wx',
    });
    this.#log(`mail: ${path}`);
  }
}

/** The links of the newest letter to an address, in the letter's order; empty when there is none. */
export async function linksInNewestMail(dataDir: string, to: string): Promise<string[]> {
  const folder = join(dataDir, 'mail');
  const names = await readdir(folder).catch(() => []);
  const newest = names
    .filter((name) => name.endsWith(`-${inFileName(to)}.txt`))
    .sort()
    .at(-1);
  if (!newest) return [];
  return (await readFile(join(folder, newest), 'utf8')).match(/https?:\/\/\S+/g) ?? [];
}

function inFileName(address: string): string {
  return address
    .toLowerCase()
    .replace(/[^a-z0-9@._+]/g, '_')
    .slice(0, 100);
}
