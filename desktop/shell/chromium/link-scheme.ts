import { execFile } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';

/**
 * Makes a command the handler of `{scheme}://` links on a Linux desktop, which knows programs by their
 * entries. Fails when the desktop has no such means.
 */
export async function claimLinks(
  name: string,
  scheme: string,
  command: { program: string; arguments: readonly string[] },
): Promise<void> {
  const data = process.env.XDG_DATA_HOME || path.join(homedir(), '.local', 'share');
  const folder = path.join(data, 'applications');
  const entry = `${scheme}-links.desktop`;
  const type = `x-scheme-handler/${scheme}`;
  await mkdir(folder, { recursive: true });
  await writeFile(
    path.join(folder, entry),
    `[Desktop Entry]
Type=Application
Name=${name}
Exec=${[command.program, ...command.arguments].map(entryWord).join(' ')} %u
NoDisplay=true
MimeType=${type};
`,
  );
  await promisify(execFile)('xdg-mime', ['default', entry, type]);
}

/** In quotes only where it must be: not every opener of links understands them. */
function entryWord(word: string): string {
  const plain = word.replace(/%/g, '%%');
  if (/^[\w./@%:+=-]+$/.test(plain)) return plain;
  const quoted = plain.replace(/["`$\\]/g, '\\$&');
  // The entry's own reader takes one backslash of two away before it looks at the quotes.
  return `"${quoted.replace(/\\/g, '\\\\')}"`;
}
