/*
 * Turns opening at login on and off by writing or deleting a launch agent file in the user's
 * library. The file is the only state: reading looks for this program's path in it, and a change
 * is followed by a fresh read.
 */
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { LoginItemState } from '../menu/app-menu.ts';
import { StateFile } from '../profile/state-file.ts';
import { errorOf, type LoginItem } from './login-item.ts';

const LABEL = 'app.dudariva.login';

/** What the system opens at login stands in files of the user's library. */
export function macLoginItem(execPath: string, home: string): LoginItem {
  const file = join(home, 'Library', 'LaunchAgents', `${LABEL}.plist`);
  // Accepts /Applications/ and /Users/name/Applications/, but not a folder such as Downloads.
  const isPlaced = /^(\/Users\/[^/]+)?\/Applications\//.test(execPath);
  const read = async (): Promise<LoginItemState> => {
    const text = await readFile(file, 'utf8').catch(() => '');
    if (text.includes(`<string>${xml(execPath)}</string>`)) return { kind: 'on' };
    return isPlaced
      ? { kind: 'off' }
      : { kind: 'unavailable', why: 'move DUDAriva into Applications first' };
  };
  return {
    read,
    async set(on) {
      // Writes nothing for a program outside Applications; the state read carries the reason, so
      // there is no error.
      if (on && !isPlaced) return { state: await read(), error: null };
      const error = await errorOf(() =>
        on ? new StateFile(file).write(launchAgent(execPath)) : rm(file, { force: true }),
      );
      return { state: await read(), error };
    },
    repair: async () => {},
  };
}

/**
 * The ampersand goes first: "a<b" becomes "a&lt;b", where the other order would give "a&amp;lt;b".
 */
const xml = (text: string): string => text.replace(/&/g, '&amp;').replace(/</g, '&lt;');

const launchAgent = (program: string): string =>
  `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>Label</key><string>${LABEL}</string>
  <key>ProgramArguments</key><array><string>${xml(program)}</string></array>
  <key>RunAtLoad</key><true/>
</dict>
</plist>
`;
