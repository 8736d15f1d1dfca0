import { execFile } from 'node:child_process';
import { homedir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { execValue, writeEntryFile } from '../../../src/node/desktop-entry.ts';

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
  await writeEntryFile(
    path.join(folder, entry),
    `[Desktop Entry]
Type=Application
Name=${name}
Exec=${[command.program, ...command.arguments].map(execValue).join(' ')} %u
NoDisplay=true
MimeType=${type};
`,
    0o644,
  );
  await promisify(execFile)('xdg-mime', ['default', entry, type]);
}
