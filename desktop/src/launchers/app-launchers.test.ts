import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { launcherEntry, launcherNotice, launchersFor } from './app-launchers.ts';
import { loginItemFor, refusal } from './open-at-login.ts';
import { helperEnv } from './run-helper.ts';

let home: string;
let program: string;
const run = vi.fn(async (..._: unknown[]) => ({ ok: false, output: '', errors: 'missing' }));

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'home-'));
  program = join(home, 'DUDAriva.AppImage');
  writeFileSync(program, '', { mode: 0o755 });
  writeFileSync(join(home, 'dudariva.png'), 'icon');
  run.mockClear();
});
afterEach(() => rmSync(home, { recursive: true }));

const host = (change: object = {}) => ({
  packaged: true,
  execPath: '/tmp/.mount_D/dudariva',
  home,
  run,
  env: { APPIMAGE: program },
  desktopDir: join(home, 'Desktop'),
  resourcesPath: home,
  ...change,
});
const inHome = (...names: string[]) => join(home, ...names);
const menuEntry = () => inHome('.local/share/applications/dudariva.desktop');
const icon = () => inHome('.local/share/icons/hicolor/512x512/apps/dudariva.png');

it('has places in the menu and on the desktop, and takes its icon along with the last of them', async () => {
  const launchers = launchersFor('linux', host())!;
  const noDesktop = { kind: 'unavailable', why: 'there is no Desktop folder' };
  expect(await launchers.read()).toEqual({ applications: { kind: 'absent' }, desktop: noDesktop });
  expect(await launchers.set('desktop', true)).toEqual({ state: noDesktop, error: null });
  expect(existsSync(icon())).toBe(false);

  mkdirSync(inHome('Desktop'));
  for (const which of ['applications', 'desktop'] as const)
    expect(await launchers.set(which, true)).toEqual({ state: { kind: 'added' }, error: null });
  expect(readFileSync(menuEntry(), 'utf8')).toBe(launcherEntry(program));
  expect(statSync(inHome('Desktop/dudariva.desktop')).mode & 0o777).toBe(0o755);
  expect(run.mock.calls.map(([command]) => command)).toEqual(['update-desktop-database', 'gio']);

  await launchers.set('desktop', false);
  expect(readFileSync(icon(), 'utf8')).toBe('icon');
  writeFileSync(icon(), 'own');
  await launchers.set('applications', false);
  expect([existsSync(menuEntry()), existsSync(icon())]).toEqual([false, true]);
  await launchers.set('applications', true);
  await launchers.set('applications', false);
  expect(existsSync(icon())).toBe(false);
});

it('says why it could not be added, and knows another entry for the same program', async () => {
  const launchers = launchersFor('linux', host())!;
  mkdirSync(inHome('.local/share/applications'), { recursive: true });
  const other = inHome('.local/share/applications/other.desktop');
  writeFileSync(other, `${launcherEntry(program)}NoDisplay=true\n`);
  expect(await launchers.listedElsewhere()).toBe(false);
  writeFileSync(other, launcherEntry(program));
  expect(await launchers.listedElsewhere()).toBe(true);

  writeFileSync(inHome('.local/share/icons'), 'no folder');
  const result = await launchers.set('applications', true);
  expect(result).toEqual({ state: { kind: 'absent' }, error: expect.stringContaining('ENOTDIR') });
  expect(launcherNotice('applications', true, result)).toMatchObject({
    type: 'warning',
    message: 'DUDAriva could not add itself to Applications.',
  });
});

it('opens at login when asked, and respects who has turned that off elsewhere', async () => {
  const file = inHome('.config/autostart/dudariva.desktop');
  // A folder must be named in full to count.
  const item = loginItemFor('linux', host({ env: { APPIMAGE: program, XDG_CONFIG_HOME: 'x' } }));
  expect(await item.set(true)).toEqual({ state: { kind: 'on' }, error: null });
  const entry = readFileSync(file, 'utf8');
  writeFileSync(file, `${entry.replaceAll(program, '/gone')}Hidden=true\n`);
  await item.repair();
  expect(await item.read()).toEqual({ kind: 'off' });
  expect(readFileSync(file, 'utf8')).toContain('/gone');
  writeFileSync(file, entry.replaceAll(program, '/gone'));
  await item.repair();
  expect(readFileSync(file, 'utf8')).toBe(entry);
  expect(await item.set(false)).toEqual({ state: { kind: 'off' }, error: null });
});

it('opens at login on Windows, and removes every entry that its user may remove', async () => {
  const registry = new Map([['Old name', `"C:\\D\\dudariva.exe"`]]);
  const reg = vi.fn(
    async (_: string, [action, key, , name = '', , , , value = '']: readonly string[]) => {
      if (key?.includes('StartupApproved')) return { ok: false, output: '', errors: '' };
      if (action === 'add') registry.set(name, value);
      if (action === 'delete') registry.delete(name);
      const lines = [...registry].map(([each, command]) => `    ${each}    REG_SZ    ${command}`);
      return { ok: true, output: ['', key, ...lines, ''].join('\r\n'), errors: '' };
    },
  );
  const item = loginItemFor('win32', host({ execPath: 'C:\\D\\dudariva.exe', run: reg }));
  expect(await item.set(true)).toEqual({ state: { kind: 'on' }, error: null });
  expect([...registry.keys()]).toEqual(['Old name', 'DUDAriva']);
  expect(await item.set(false)).toEqual({ state: { kind: 'off' }, error: null });
  expect(registry.size).toBe(0);
});

it('opens at login on a Mac once it lies among the applications', async () => {
  const execPath = '/Applications/DUDAriva.app/Contents/MacOS/DUDAriva';
  const item = loginItemFor('darwin', host({ execPath }));
  expect(await item.set(true)).toEqual({ state: { kind: 'on' }, error: null });
  expect(await item.set(false)).toEqual({ state: { kind: 'off' }, error: null });
  const elsewhere = loginItemFor('darwin', host({ execPath: '/Volumes/D/DUDAriva.app' }));
  const result = await elsewhere.set(true);
  expect(result.state).toEqual({
    kind: 'unavailable',
    why: 'move DUDAriva into Applications first',
  });
  expect(refusal(true, result)?.message).toBe('Open at Login is not available here.');
});

it('offers neither to a copy that runs from its source', async () => {
  const why = 'not in a development build';
  const source = host({ packaged: false });
  expect(await loginItemFor('linux', source).read()).toEqual({ kind: 'unavailable', why });
  expect((await launchersFor('linux', source)?.read())?.desktop).toEqual({
    kind: 'unavailable',
    why,
  });
  expect(launchersFor('win32', source)).toBeNull();
});

it.each([
  ['/app/usr/lib', undefined],
  ['/app/usr/lib::/app:/opt/lib', '/opt/lib'],
])('keeps the libraries of its own from the system’s programs: %s', (before, after) => {
  const env = helperEnv({ APPDIR: '/app', LD_LIBRARY_PATH: before });
  expect(env.LD_LIBRARY_PATH).toBe(after);
});
