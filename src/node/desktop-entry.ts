import { accessSync, constants, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname, isAbsolute } from 'node:path';

// Entries of a Linux desktop: how it starts programs from its menus, at login and for links.

/** Marks an entry as the application's own; only those are ever rewritten. */
export const MANAGED_KEY = 'X-DUDAriva-Managed';
const UNFINISHED = '.dudariva-tmp';

export type DesktopEntry = ReadonlyMap<string, string>;

export type LinuxTarget = { kind: 'ok'; path: string } | { kind: 'refused'; why: string };

/** The program that entries start. What an AppImage is mounted as is gone after the run. */
export function linuxTarget(env: NodeJS.ProcessEnv, execPath: string): LinuxTarget {
  const refused = (why: string) => ({ kind: 'refused', why }) as const;
  if (!env.APPIMAGE && execPath.includes('/.mount_'))
    return refused('cannot tell which AppImage this is');
  const path = env.APPIMAGE || execPath;
  if (!isAbsolute(path)) return refused('cannot tell where DUDAriva is installed');
  return hasControls(path)
    ? refused('its path cannot be written into an entry')
    : { kind: 'ok', path };
}

const hasControls = (path: string): boolean =>
  Array.from(path).some((letter) => letter < ' ' || letter === '\x7f');

export const escapeEntryString = (value: string): string => value.replace(/\\/g, '\\\\');

const ESCAPES: Readonly<Record<string, string>> = { s: ' ', n: '\n', t: '\t', r: '\r', '\\': '\\' };

export const unescapeString = (value: string): string =>
  value.replace(/\\([sntr\\])/g, (_, letter: string) => ESCAPES[letter] ?? letter);

/** A word of a command. In quotes only where it must be: not every opener of links understands them. */
function execValue(word: string): string {
  const plain = word.replace(/%/g, '%%');
  if (/^[\w./@%:+=-]+$/.test(plain)) return plain;
  return escapeEntryString(`"${plain.replace(/["`$\\]/g, '\\$&')}"`);
}

/** Desktops look for a program whose path has a "%" under another name, unless a program of theirs starts it. */
const STARTER = 'nice -n 0 ';

/** A program with its arguments. */
export const execCommand = (program: string, words: readonly string[] = []): string =>
  (program.includes('%') ? STARTER : '') + [program, ...words].map(execValue).join(' ');

/** The program of a command, or null when it can't be told. */
export function execProgram(value: string): string | null {
  const written = unescapeString(value)
    .replace(/%%/g, '%')
    .replace(/^[ \t]+/, '');
  const command = written.startsWith(STARTER) ? written.slice(STARTER.length) : written;
  if (!command.startsWith('"')) return /^[^ \t]+/.exec(command)?.[0] ?? null;
  const quoted = /^"((?:\\["`$\\]|[^"])*?)"/s.exec(command)?.[1];
  return quoted?.replace(/\\(["`$\\])/g, '$1') ?? null;
}

/** The main group of an entry's text; the first of several values counts. */
export function parseEntry(text: string): DesktopEntry {
  const entry = new Map<string, string>();
  let isMain = false;
  for (const line of text.split(/\r?\n/)) {
    if (/^\s*(#|$)/.test(line)) continue;
    if (line.startsWith('[')) {
      isMain = line.trimEnd() === '[Desktop Entry]';
      continue;
    }
    const at = line.indexOf('=');
    const key = line.slice(0, at).trim();
    if (isMain && at > 0 && !entry.has(key))
      entry.set(key, line.slice(at + 1).replace(/^[ \t]+/, ''));
  }
  return entry;
}

export function entryTarget(entry: DesktopEntry): string | null {
  const tried = entry.get('TryExec');
  return tried ? unescapeString(tried) : execProgram(entry.get('Exec') ?? '');
}

/** The user or the desktop has turned the entry off. */
export const disabledElsewhere = (entry: DesktopEntry): boolean =>
  entry.get('Hidden') === 'true' || entry.get('X-GNOME-Autostart-enabled') === 'false';

export function isExecutable(path: string | null): boolean {
  try {
    accessSync(path ?? '', constants.X_OK);
    return path !== null;
  } catch {
    return false;
  }
}

export const readEntry = (file: string): Promise<DesktopEntry | null> =>
  readFile(file, 'utf8').then(parseEntry, () => null);

/** A reader sees the earlier entry or the new one, never half of one, also after a power cut. */
export async function writeEntryFile(file: string, text: string, mode: number): Promise<void> {
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file + UNFINISHED, text, { mode, flush: true });
  await rename(file + UNFINISHED, file);
}

/** Rewrites an own entry whose program is gone. `text`: the entry for the program that runs now. */
export async function repairEntry(
  file: string,
  target: string,
  text: string,
  mode: number,
  isOff: (entry: DesktopEntry) => boolean,
): Promise<void> {
  const entry = await readEntry(file);
  if (entry?.get(MANAGED_KEY) !== 'true' || isOff(entry)) return;
  const own = entryTarget(entry);
  if (own === target || isExecutable(own)) return;
  await writeEntryFile(file, text, mode).catch(() => {});
}

/** Has an own entry follow the program to another name, at once: the application is about to end. */
export function followEntrySync(
  file: string,
  from: string,
  to: string,
  render: (path: string) => string,
  mode: number,
): boolean {
  try {
    const entry = parseEntry(readFileSync(file, 'utf8'));
    if (entry.get(MANAGED_KEY) !== 'true' || disabledElsewhere(entry)) return false;
    if (entryTarget(entry) !== from) return false;
    writeFileSync(file + UNFINISHED, render(to), { mode, flush: true });
    renameSync(file + UNFINISHED, file);
    return true;
  } catch {
    return false;
  }
}

/** An absolute folder that the environment names, or one in the user's home; null without a home. */
export function userFolder(named: string | undefined, home: string, usual: string): string | null {
  if (named && isAbsolute(named)) return named;
  return isAbsolute(home) ? `${home.replace(/\/$/, '')}/${usual}` : null;
}
