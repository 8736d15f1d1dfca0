import { closeSync, openSync, readSync } from 'node:fs';
import type { PackagedBuild } from './build/package.ts';
import { ownPlace, readOwnFile } from './shell/own-files.ts';
import { launch } from './src/main.ts';
import { HEAD_BYTES, versionOf } from './src/updates/appimage-signature.ts';

// Where the application begins that `npm run package` makes: in one program, with its files inside.

// A copy that another one has started would take itself for that one.
process.env.APPIMAGE = process.execPath;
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
    return versionOf(head) ?? '0.0.0';
  } finally {
    closeSync(file);
  }
}
