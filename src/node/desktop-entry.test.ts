/*
 * Checks that paths survive the way into a desktop entry and back, that the right program is read
 * from an entry, and that only suitable entries are rewritten. Parsing and quoting are compared
 * with fixed texts, while rewriting works on real files in a temporary folder made anew for each
 * test. On Linux with gio, a real launch confirms the quoting. Asynchronous writes go through a
 * mock that keeps a text only if it was to be flushed.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import type * as promises from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { launcherEntry } from '../../desktop/src/launchers/app-launchers.ts';
import {
  entryTarget,
  execCommand,
  execProgram,
  followEntrySync,
  linuxTarget,
  parseEntry,
  repairEntry,
} from './desktop-entry.ts';

// The power is cut after everything: a file that wasn't flushed has its name then, and no text.
vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof promises>();
  // repairEntry writes through this: without its flush option the file would come out empty and
  // the comparison in the last test would fail. followEntrySync uses node:fs, which stays real.
  const writeFile = (file: string, text: string, options: { flush?: boolean }) =>
    real.writeFile(file, options.flush ? text : '', options);
  return { ...real, writeFile };
});

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'entry-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

const has = (program: string) => spawnSync('sh', ['-c', `command -v ${program}`]).status === 0;

// Quoting has two layers. In the third path the space calls for quotes and $ gets a backslash,
// which the entry's own escaping then doubles; the % becomes %% and puts the starter in front. A
// backslash in a path ends up as four.
it.each([
  ['/opt/DUDAriva.AppImage', '/opt/DUDAriva.AppImage'],
  ['/opt/100%/x', 'nice -n 0 /opt/100%%/x'],
  ['/opt/a b/c$d%e.AppImage', String.raw`nice -n 0 "/opt/a b/c\\$d%%e.AppImage"`],
  [String.raw`/a\b "c" ${'`d`'}`, String.raw`"/a\\\\b \\"c\\" \\${'`d'}\\${'`'}"`],
])('writes %s as a word of a command, and reads it again', (path, value) => {
  expect(execCommand(path)).toBe(value);
  // The added %U stands for an argument and must not end up in the path.
  expect(execProgram(`${value} %U`)).toBe(path);
});

it('reads the main group, its first values, and no broken command', () => {
  // The action group's Exec comes first and must be skipped, and /two loses to the earlier /one.
  // The TryExec added below goes before both.
  const text = '# a\n[Desktop Action x]\nExec=/no\n[Desktop Entry]\r\nExec = /one\r\nExec=/two\n';
  expect(entryTarget(parseEntry(text))).toBe('/one');
  expect(entryTarget(parseEntry(`${text}TryExec=/a\\sb\n`))).toBe('/a b');
  expect(execProgram('"/never closed')).toBeNull();
});

it.each([
  [{ APPIMAGE: '/a/D.AppImage' }, '/tmp/.mount_D/x', { kind: 'ok', path: '/a/D.AppImage' }],
  [{}, '/tmp/.mount_D/x', { kind: 'refused', why: 'cannot tell which AppImage this is' }],
  [{ APPIMAGE: 'D' }, '/x', { kind: 'refused', why: 'cannot tell where DUDAriva is installed' }],
  [{}, '/a\nb', { kind: 'refused', why: 'its path cannot be written into an entry' }],
])('with %o and %s entries start', (env, execPath, target) => {
  expect(linuxTarget(env, execPath)).toEqual(target);
});

it.runIf(process.platform === 'linux' && has('gio'))(
  'has the desktop open the very file, with the link that it was given',
  () => {
    const place = join(folder, 'My "Boat" 100% $1');
    const program = join(place, 'DUDAriva.AppImage');
    const entry = join(folder, 'dudariva.desktop');
    mkdirSync(place);
    // Writes its own path and then each argument on a separate line, so a link that was split or
    // altered on the way shows.
    writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$0" "$@" > '${folder}/opened'\n`, {
      mode: 0o755,
    });
    writeFileSync(entry, launcherEntry(program));
    const link = 'dudariva://chart?c=1,2&z=3';
    const launched = spawnSync('gio', ['launch', entry, link], { encoding: 'utf8' });
    expect(launched).toMatchObject({ status: 0, stderr: '' });
    // Waits up to about ten seconds for the file to have content, as the program may still be at
    // work when gio returns.
    spawnSync('sh', [
      '-c',
      `for i in $(seq 100); do [ -s "$0" ] && break; sleep 0.1; done`,
      `${folder}/opened`,
    ]);
    expect(readFileSync(join(folder, 'opened'), 'utf8')).toBe(`${program}\n${link}\n`);
    if (has('desktop-file-validate'))
      expect(spawnSync('desktop-file-validate', [entry], { encoding: 'utf8' }).stdout).toBe('');
  },
);

it('repairs and moves on own entries alone, and none that was turned off', async () => {
  const file = join(folder, 'dudariva.desktop');
  const program = join(folder, 'new');
  writeFileSync(program, '', { mode: 0o755 });
  const gone = launcherEntry('/gone');
  const cases = [
    { entry: gone, changes: true },
    { entry: gone.replace('Managed=true', 'Managed=no'), changes: false },
    { entry: `${gone}Hidden=true\n`, changes: false },
    // Another copy that can still be started.
    { entry: launcherEntry(process.execPath), changes: false },
  ];
  for (const { entry, changes } of cases) {
    // Both functions have to agree on each case: the entry for the new program, or the old text
    // untouched.
    const after = changes ? launcherEntry(program) : entry;
    writeFileSync(file, entry);
    const isOff = (read: ReadonlyMap<string, string>) => read.get('Hidden') === 'true';
    await repairEntry(file, program, launcherEntry(program), 0o644, isOff);
    expect(readFileSync(file, 'utf8')).toBe(after);
    // Puts the entry back, since repairEntry may have rewritten it.
    writeFileSync(file, entry);
    expect(followEntrySync(file, '/gone', program, launcherEntry, 0o644)).toBe(changes);
    expect(readFileSync(file, 'utf8')).toBe(after);
  }
});
