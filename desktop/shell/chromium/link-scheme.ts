import { execFile } from 'node:child_process';
import { homedir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import {
  execCommand,
  followEntrySync,
  MANAGED_KEY,
  writeEntryFile,
} from '../../../src/node/desktop-entry.ts';

interface LinkCommand {
  program: string;
  arguments: readonly string[];
}

/**
 * Makes a command the handler of `{scheme}://` links on a Linux desktop, which knows programs by their
 * entries. Fails when the desktop has no such means.
 */
export async function claimLinks(
  name: string,
  scheme: string,
  command: LinkCommand,
): Promise<void> {
  const file = entryFile(scheme);
  await writeEntryFile(file, entryText(name, scheme, command), MODE);
  await promisify(execFile)('xdg-mime', ['default', path.basename(file), typeOf(scheme)]);
}

/** The program that handles links lies somewhere else now. */
export const followLinks = (name: string, scheme: string, from: string, to: string): boolean =>
  followEntrySync(
    entryFile(scheme),
    from,
    to,
    (program) => entryText(name, scheme, { program, arguments: [] }),
    MODE,
  );

const MODE = 0o644;

const typeOf = (scheme: string): string => `x-scheme-handler/${scheme}`;

function entryFile(scheme: string): string {
  const data = process.env.XDG_DATA_HOME || path.join(homedir(), '.local', 'share');
  return path.join(data, 'applications', `${scheme}-links.desktop`);
}

const entryText = (name: string, scheme: string, command: LinkCommand): string =>
  `[Desktop Entry]
Type=Application
Name=${name}
Exec=${execCommand(command.program, command.arguments)} %u
NoDisplay=true
MimeType=${typeOf(scheme)};
${MANAGED_KEY}=true
`;
