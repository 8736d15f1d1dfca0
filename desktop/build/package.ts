import { spawnSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { build, type Metafile } from 'esbuild';
import { describeRelease } from '../../services/updates/releases.ts';
import { NOTICE_BREAK, noticesOf } from '../../site-build/licences.ts';
import { PROJECT_ROOT } from '../../src/node/project-root.ts';
import { type BuildSettings, DESKTOP_SETTINGS } from '../src/pages/csp.ts';
import type { ReleaseSettings } from '../src/updates/create-updater.ts';
import { asAppImage, onlyWhatIsLoaded, signAppImage } from './appimage.ts';
import type { Signer } from './openpgp-signing.ts';
import { compilePageScripts } from './page-scripts.ts';

/** What the application is told when it starts from a package. */
export interface PackagedBuild {
  settings: BuildSettings;
  release: ReleaseSettings | null;
}

export interface PackageOptions {
  version: string;
  /** The client's build. */
  client: string;
  /** Only those that the application reads go into the package. */
  settings: BuildSettings;
  /** Where its successors will be, if anywhere. */
  feed: Omit<ReleaseSettings, 'keys'> | null;
  /** Null leaves the package unsigned, and then it can't update itself. */
  signer: Signer | null;
  /** The folder of all releases. */
  folder: string;
}

/** By which Node's program finds what was put into it. */
const FUSE = 'NODE_SEA_FUSE_fce680ab2cc467b6e072b8b5df1996b2';

/** What the client's build has for the public site: the editor of its notes, and its pictures. */
const OF_SITE_ALONE = /^dist-mirl\/(admin|og|shots)\//;

const OWN_PAGES = 'desktop/_desktop';
const OWN_FILES = ['basemap/ZAVO_BASE.pmtiles', 'desktop/dudariva.png', 'src/site/ui/tokens.css'];

/** Makes one program file of the whole application, Node included. Answers where it is. */
export async function packDesktop(options: PackageOptions): Promise<string> {
  const { version, signer, folder } = options;
  const work = mkdtempSync(join(tmpdir(), 'dudariva-package-'));
  try {
    const program = nodeWith(await filesInside(options, work), work);
    const file = asAppImage(program, version);
    if (signer) signAppImage(file, signer);
    const system = join(folder, `linux-${process.arch}`);
    const place = join(system, `DUDAriva-${version}-${process.arch}.AppImage`);
    mkdirSync(system, { recursive: true });
    publish(place, file, 0o755);
    publish(
      `${system}.json`,
      JSON.stringify(await describeRelease({ file: place, version })),
      0o644,
    );
    return place;
  } finally {
    rmSync(work, { recursive: true });
  }
}

/** The blob that Node's program finds in itself: the core process, and the files that it reads. */
async function filesInside(options: PackageOptions, work: string): Promise<string> {
  const { client, feed, signer } = options;
  const [main, output, config] = ['core.cjs', 'blob', 'sea.json'].map((name) => join(work, name));
  const [pages, core] = await Promise.all([compilePageScripts(), bundleCore(main!)]);
  const written = (name: string, text: string) => {
    const file = join(work, basename(name));
    writeFileSync(file, text);
    return [name, file];
  };
  const settings = Object.fromEntries(
    DESKTOP_SETTINGS.map((name) => [name, options.settings[name]]),
  );
  // The client's build has told of its own parts.
  const shown = readFileSync(join(client, 'licences.txt'), 'utf8');
  const others = noticesOf([pages, core].flatMap(({ inputs }) => Object.keys(inputs)));
  const notices = [nodeLicence(), ...others.filter((text) => !shown.includes(text)), shown];
  const release = feed && { ...feed, keys: signer ? [signer.pinned] : [] };
  const assets = Object.fromEntries([
    ...[...Object.keys(pages.outputs), ...OWN_FILES].map((name) => [
      name,
      join(PROJECT_ROOT, name),
    ]),
    ...filesIn(join(PROJECT_ROOT, OWN_PAGES), OWN_PAGES).filter(([name]) => !name!.endsWith('.ts')),
    ...filesIn(client, 'dist-mirl').filter(([name]) => !OF_SITE_ALONE.test(name!)),
    written('dist-mirl/licences.txt', notices.join(NOTICE_BREAK)),
    written('desktop/build.json', JSON.stringify({ settings, release } satisfies PackagedBuild)),
    written('desktop/app-update.yml', feed ? `url: ${JSON.stringify(feed.feed)}\n` : ''),
  ]);
  const sea = { main, output, assets, disableExperimentalSEAWarning: true, useCodeCache: true };
  writeFileSync(config!, JSON.stringify(sea));
  runNode(['--experimental-sea-config', config!]);
  return output!;
}

async function bundleCore(outfile: string): Promise<Metafile> {
  const { metafile } = await build({
    metafile: true,
    absWorkingDir: PROJECT_ROOT,
    entryPoints: ['desktop/start-packaged.ts'],
    outfile,
    bundle: true,
    platform: 'node',
    target: 'node20',
    format: 'cjs',
    charset: 'utf8',
    // The web socket library would look for modules that a package hasn't got.
    define: {
      'process.env.WS_NO_BUFFER_UTIL': '"1"',
      'process.env.WS_NO_UTF_8_VALIDATE': '"1"',
    },
    // Only a source tree has places by `import.meta`.
    logOverride: { 'empty-import-meta': 'silent' },
    logLevel: 'warning',
  });
  return metafile;
}

function filesIn(folder: string, name: string): string[][] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name: file }) => join(parentPath, file))
    .map((place) => [name + place.slice(folder.length), place]);
}

/** Where Node's own archive and systems' packages of it have its licence, from the folder above the program's. */
const NODE_LICENCES = ['LICENSE', 'share/doc/nodejs/LICENSE', 'share/doc/nodejs/copyright'];

function nodeLicence(): string {
  const folder = dirname(dirname(realpathSync(process.execPath)));
  const file = NODE_LICENCES.map((name) => join(folder, name)).find((place) => existsSync(place));
  if (!file)
    throw new Error(`The licence of Node is missing: put its file LICENSE into ${folder}.`);
  return `Node.js ${process.version}\n\n${readFileSync(file, 'utf8').trim()}`;
}

/** Some systems' own Node has its parts in other files, which a package couldn't bring along. */
export const isNodeWhole = (): boolean => readFileSync(process.execPath).includes(FUSE);

function nodeWith(blob: string, work: string): Buffer {
  if (!isNodeWhole())
    throw new Error('This Node is in several files. Use the one from nodejs.org to make packages.');
  const program = join(work, 'program');
  writeFileSync(program, onlyWhatIsLoaded(readFileSync(process.execPath)));
  const postject = join(PROJECT_ROOT, 'node_modules', 'postject', 'dist', 'cli.js');
  runNode([postject, program, 'NODE_SEA_BLOB', blob, '--sentinel-fuse', FUSE]);
  return readFileSync(program);
}

/** Its warnings are about Node's own program and tell nobody anything. */
function runNode(words: readonly string[]): void {
  const { status, stdout, stderr } = spawnSync(process.execPath, words, { encoding: 'utf8' });
  if (status !== 0) throw new Error(`The package could not be made.\n${stdout}${stderr}`);
}

/** Whoever looks finds the whole file or the one before it; unfinished, it lies in another folder. */
function publish(place: string, data: Buffer | string, mode: number): void {
  const unfinished = join(dirname(dirname(place)), `.${basename(place)}`);
  writeFileSync(unfinished, data, { mode });
  renameSync(unfinished, place);
}
