import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { isNewer } from '../../src/lib/version-order.ts';

// The releases of the desktop application: a folder for each system and processor, as
// `linux-x64/DUDAriva-1.3.0-x64.AppImage`. The newest one is told by its name.

/** What the site's pages link to, by the end of the address. */
const LATEST: Readonly<Record<string, string>> = {
  'arm64.dmg': 'mac-arm64',
  'x64.dmg': 'mac-x64',
  'setup.exe': 'win-x64',
  'x64.AppImage': 'linux-x64',
  'arm64.AppImage': 'linux-arm64',
};

/** The system that a download of the site is for, or null for another address. */
export const systemOfDownload = (path: string): string | null =>
  LATEST[/^\/desktop\/latest\/([\w.]+)$/.exec(path)?.[1] ?? ''] ?? null;

export interface ReleaseFile {
  file: string;
  version: string;
}

/** Null when the folder has none. */
export async function newestRelease(folder: string): Promise<ReleaseFile | null> {
  const names = await readdir(folder).catch(() => []);
  const releases = names.flatMap((name) => {
    const version = /\d+\.\d+\.\d+(?:-(?!x64|arm64)[\w.]+(?=-))?/.exec(name)?.[0];
    return version ? [{ file: join(folder, name), version }] : [];
  });
  return releases.reduce<ReleaseFile | null>(
    (newest, each) => (newest && !isNewer(each.version, newest.version) ? newest : each),
    null,
  );
}

/** What installed applications read. The file's address is meant from the folder above its own. */
export async function describeRelease({ file, version }: ReleaseFile) {
  const hash = createHash('sha512');
  await pipeline(createReadStream(file), hash);
  const url = `${basename(join(file, '..'))}/${encodeURIComponent(basename(file))}`;
  const { size } = await stat(file);
  return { version, files: [{ url, size, sha512: hash.digest('hex') }] };
}
