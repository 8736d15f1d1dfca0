/*
 * Runs VerifyingAppImageUpdater on real files in a temporary folder, with node:fs wrapped so that
 * a test can cut the power at a chosen change of the disk. The wrapper and the tests share the
 * counter `power`, which stays infinite unless a test sets it. Tests set up a running version and
 * a download, call judge or install, and then look at what the folder holds.
 */
import * as fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { appImage, MAKER, STRANGER } from './appimage.fixture.ts';
import { verifyAppImageSync } from './appimage-signature.ts';
import { VerifyingAppImageUpdater } from './appimage-updater.ts';

/** After so many changes of the disk the power is cut: nothing that comes later happens. */
let power = Number.POSITIVE_INFINITY;

// Vitest lifts this above the imports, so the updater gets the wrapped functions too. The counter
// is read when one of them is called, not while the mock is being built.
vi.mock('node:fs', async (load) => {
  const real = await load<typeof fs>();
  const changes = ['copyFileSync', 'chmodSync', 'fsyncSync', 'renameSync', 'rmSync'] as const;
  const cut = (name: (typeof changes)[number]) =>
    [
      name,
      (...given: unknown[]) => {
        // Counting down first means that a power of 3 lets two changes through and fails the
        // third. Later calls go below zero and fail as well, so the updater's own cleanup can't
        // run either.
        power -= 1;
        if (power > 0) return (real[name] as (...all: unknown[]) => unknown)(...given);
        // The copy breaks off in the middle.
        if (power === 0 && name === 'copyFileSync')
          real.writeFileSync(
            String(given[1]),
            real.readFileSync(String(given[0])).subarray(0, 900),
          );
        throw new Error('the power is cut');
      },
    ] as const;
  return { ...real, ...Object.fromEntries(changes.map(cut)) };
});

const RELEASES = {
  '1.0.0': appImage('1.0.0'),
  '1.2.3': appImage('1.2.3'),
  '1.3.0': appImage('1.3.0'),
};
const release = (version: keyof typeof RELEASES) => RELEASES[version];

let folder: string;
beforeEach(() => {
  power = Number.POSITIVE_INFINITY;
  folder = fs.mkdtempSync(join(tmpdir(), 'install-'));
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => {
  // The removal below goes through the wrapper too and would throw on a spent counter.
  power = Number.POSITIVE_INFINITY;
  fs.rmSync(folder, { recursive: true });
});

/**
 * The name decides the course of an install: with 1.2.3 in it the program moves to a new name,
 * without it the path stays.
 */
function running(name: string) {
  const [path, download] = [join(folder, name), join(folder, 'download')];
  fs.writeFileSync(path, release('1.2.3'), { mode: 0o755 });
  fs.writeFileSync(download, release('1.3.0'));
  const onMoved = vi.fn();
  const updater = new VerifyingAppImageUpdater({
    path,
    version: '1.2.3',
    keys: [MAKER.pinned],
    onMoved,
  });
  return { path, download, onMoved, updater };
}

it('puts the new version in the place of the old one, or under its own name', () => {
  const plain = running('DUDAriva.AppImage');
  expect(plain.updater.install(plain.download, '1.3.0')).toEqual({ program: plain.path });
  expect(fs.readFileSync(plain.path)).toEqual(release('1.3.0'));
  // The download was written without execute bits, so these come from the chmod during install.
  expect(fs.statSync(plain.path).mode & 0o111).toBe(0o111);
  expect(plain.onMoved).not.toHaveBeenCalled();

  const named = running('DUDAriva-1.2.3.AppImage');
  const program = join(folder, 'DUDAriva-1.3.0.AppImage');
  expect(named.updater.install(named.download, '1.3.0')).toEqual({ program });
  expect(named.onMoved).toHaveBeenCalledWith(named.path, program);
  expect(fs.readdirSync(folder).toSorted()).toEqual([
    'DUDAriva-1.3.0.AppImage',
    'DUDAriva.AppImage',
  ]);
});

it('knows a folder that it can not change', () => {
  const { updater, path } = running('DUDAriva.AppImage');
  expect(updater.closedFolder()).toBeNull();
  const gone = join(folder, 'gone');
  fs.mkdirSync(gone);
  const other = new VerifyingAppImageUpdater({
    path: path.replace(folder, gone),
    version: '1.2.3',
    keys: [],
    onMoved: () => {},
  });
  // A missing folder fails the access check for any account, whereas root may pass it on a
  // read-only one.
  fs.rmdirSync(gone);
  expect(other.closedFolder()).toBe(gone);
});

it('leaves the old version where the new one was changed or has no room', async () => {
  const { path, download, updater } = running('DUDAriva.AppImage');
  fs.appendFileSync(download, 'more');
  await expect(updater.judge(download, '1.3.0')).rejects.toMatchObject({
    message:
      'DUDAriva 1.3.0 was not installed: the data is not what was signed — it changed after signing',
    code: 'ERR_UPDATER_INVALID_SIGNATURE',
  });
  // install verifies its own copy, so it refuses even when nobody asked judge before.
  expect(() => updater.install(download, '1.3.0')).toThrow();
  fs.writeFileSync(download, release('1.3.0'));
  // The copy is the first change, so it breaks off partway and the rename is never reached.
  power = 1;
  expect(() => updater.install(download, '1.3.0')).toThrow();
  expect(fs.readFileSync(path)).toEqual(release('1.2.3'));
  expect(fs.existsSync(download)).toBe(true);
});

it.each([
  [appImage('1.3.0', null), '1.3.0', 'it is not signed'],
  [appImage('1.3.0', STRANGER), '1.3.0', 'signed by a key this build does not trust'],
  [appImage(''), '1.3.0', 'it does not say which version it is'],
  [release('1.0.0'), '4.0.0', 'it is version 1.0.0'],
  [release('1.0.0'), '1.0.0', 'it is not newer than 1.2.3'],
  [release('1.2.3'), '1.2.3', 'it is not newer than 1.2.3'],
  [release('1.3.0'), '1.3.0+/../../mine', 'it is version 1.3.0'],
])('refuses another file than it wants: %#', async (file, offered, reason) => {
  // The name holds the version, so the offered one would become part of the target path. In the
  // last row that text contains path steps, and the refusal has to come before the rename uses it.
  const { path, download, updater } = running('DUDAriva-1.2.3.AppImage');
  fs.writeFileSync(download, file);
  // A string given to toThrow matches a part of the message, so a row may leave off the
  // fingerprint at the end.
  await expect(updater.judge(download, offered)).rejects.toThrow(
    `DUDAriva ${offered} was not installed: ${reason}`,
  );
  expect(() => updater.install(download, offered)).toThrow();
  expect(fs.readdirSync(folder).toSorted()).toEqual(['DUDAriva-1.2.3.AppImage', 'download']);
  expect(fs.readFileSync(path)).toEqual(release('1.2.3'));
});

// This install makes seven changes: copy, chmod, flush, rename, flush of the folder, and removal
// of the download and of the old program. A cut at 1 to 4 leaves the old application, one at 5 to
// 7 leaves both, and from 8 on the install completes.
it.each(Array.from({ length: 12 }, (_, index) => index + 1))(
  'leaves a whole application when the power is cut at change %i of the disk',
  (change) => {
    const { download, updater } = running('DUDAriva-1.2.3.AppImage');
    power = change;
    try {
      updater.install(download, '1.3.0');
    } catch {
      // Nobody is there to hear it.
    }
    power = Number.POSITIVE_INFINITY;
    // An unfinished copy ends in .new and so doesn't count as an application.
    const applications = fs.readdirSync(folder).filter((name) => name.endsWith('.AppImage'));
    // Without this an empty folder would pass, as the loop below would check nothing.
    expect(applications.length).toBeGreaterThan(0);
    for (const name of applications)
      expect(verifyAppImageSync(join(folder, name), [MAKER.pinned]).kind).toBe('signed');
  },
);
