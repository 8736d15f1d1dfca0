import { closeSync, openSync, readSync } from 'node:fs';
import type { PackagedBuild } from './build/package.ts';
import { ownPlace, readOwnFile } from './shell/own-files.ts';
import { programFile } from './src/launchers/program-file.ts';
import { launch } from './src/main.ts';
import {
  APPIMAGE_MARK,
  APPIMAGE_MARK_AT,
  HEAD_BYTES,
  versionOf,
} from './src/updates/appimage-signature.ts';

// Where the application begins that `npm run package` makes: in one program, with its files inside.

// Updates, restarts and launchers go by it.
process.env.APPIMAGE = programFile(process.env, process.execPath);
void start();

async function start(): Promise<void> {
  // Written by the build, and signed with the rest.
  const text = String(await readOwnFile(ownPlace('desktop/build.json')));
  const { settings, release }: PackagedBuild = JSON.parse(text);
  await launch({
    version: ownVersion(),
    packaged: true,
    ...(release && { release }),
    surroundings: async () => ({ siteFolder: ownPlace('dist-mirl'), settings }),
  });
}

/** As the updater of an older version reads it. The file may have another name by now. */
function ownVersion(): string {
  const file = openSync('/proc/self/exe', 'r');
  try {
    const head = Buffer.alloc(HEAD_BYTES);
    readSync(file, head);
    // A copy that a helper of the desktop runs lacks the mark by which such a helper knows these files.
    head.write(APPIMAGE_MARK, APPIMAGE_MARK_AT, 'latin1');
    return versionOf(head) ?? '0.0.0';
  } finally {
    closeSync(file);
  }
}
