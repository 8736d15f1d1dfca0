import { mkdir, readdir, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import {
  type DesktopEntry,
  entryTarget,
  escapeEntryString,
  execCommand,
  followEntrySync,
  isExecutable,
  linuxTarget,
  MANAGED_KEY,
  readEntry,
  repairEntry,
  userFolder,
  writeEntryFile,
} from '../../../src/node/desktop-entry.ts';
import { readOwnFile } from '../../shell/own-files.ts';
import type { MessageBox } from '../../shell/shell.ts';
import type { Launcher, LauncherReading, LauncherState } from '../menu/app-menu.ts';
import { type ChangeResult, errorOf } from './login-item.ts';
import type { Runner } from './run-helper.ts';

const DESKTOP_ID = 'dudariva.desktop';
const ICON_NAME = 'dudariva';
const ICON_RESOURCE = 'dudariva.png';
const ICON_SIZE = '512x512';
const UNFINISHED = '.dudariva-tmp';
const MODES: Readonly<Record<Launcher, number>> = { applications: 0o644, desktop: 0o755 };
const NO_DESKTOP = { kind: 'unavailable', why: 'there is no Desktop folder' } as const;

/** The application's places in a Linux desktop. Nothing here fails. */
export interface Launchers {
  read(): Promise<LauncherReading>;
  set(which: Launcher, add: boolean): Promise<ChangeResult<LauncherState>>;
  /** At the start of the application: entries whose program was moved away find it again. */
  repair(): Promise<void>;
  /** Whether another tool's menu entry opens this very copy already. */
  listedElsewhere(): Promise<boolean>;
}

export interface LauncherHost {
  packaged: boolean;
  execPath: string;
  home: string;
  desktopDir: string;
  resourcesPath: string;
  env: NodeJS.ProcessEnv;
  run: Runner;
}

/** Null on systems that put applications into their own menu. */
export function launchersFor(platform: NodeJS.Platform, host: LauncherHost): Launchers | null {
  if (platform !== 'linux') return null;
  const { packaged, execPath, home, desktopDir, env } = host;
  if (!packaged) return unavailable('not in a development build');
  const target = linuxTarget(env, execPath);
  if (target.kind === 'refused') return unavailable(target.why);
  const data = dataHome(env, home);
  return data === null
    ? unavailable('no home folder to keep it in')
    : new XdgLaunchers(launcherPaths(data, desktopDir), target.path, host);
}

const dataHome = (env: NodeJS.ProcessEnv, home: string): string | null =>
  userFolder(env.XDG_DATA_HOME, home, '.local/share');

const launcherPaths = (data: string, desktopDir: string) => ({
  applications: join(data, 'applications', DESKTOP_ID),
  desktop: join(desktopDir, DESKTOP_ID),
  theme: join(data, 'icons', 'hicolor'),
  icon: join(data, 'icons', 'hicolor', ICON_SIZE, 'apps', `${ICON_NAME}.png`),
});

type LauncherPaths = ReturnType<typeof launcherPaths>;

function unavailable(why: string): Launchers {
  const state = { kind: 'unavailable', why } as const;
  return {
    read: async () => ({ applications: state, desktop: state }),
    set: async () => ({ state, error: null }),
    repair: async () => {},
    listedElsewhere: async () => false,
  };
}

class XdgLaunchers implements Launchers {
  readonly #paths: LauncherPaths;
  readonly #program: string;
  readonly #resourceIcon: string;
  readonly #run: Runner;

  constructor(paths: LauncherPaths, program: string, host: LauncherHost) {
    this.#paths = paths;
    this.#program = program;
    this.#resourceIcon = join(host.resourcesPath, ICON_RESOURCE);
    this.#run = host.run;
  }

  async read(): Promise<LauncherReading> {
    return {
      applications: await this.#stateOf('applications'),
      desktop: await this.#stateOf('desktop'),
    };
  }

  async set(which: Launcher, add: boolean): Promise<ChangeResult<LauncherState>> {
    if (add && which === 'desktop' && !(await this.#hasDesktop()))
      return { state: NO_DESKTOP, error: null };
    const error = await errorOf(() => (add ? this.#add(which) : this.#remove(which)));
    return { state: await this.#stateOf(which), error };
  }

  async repair(): Promise<void> {
    for (const which of ['applications', 'desktop'] as const) {
      const text = launcherEntry(this.#program);
      await repairEntry(this.#paths[which], this.#program, text, MODES[which], isHidden);
    }
  }

  async listedElsewhere(): Promise<boolean> {
    const folder = dirname(this.#paths.applications);
    const names = await readdir(folder).catch(() => []);
    for (const name of names) {
      if (!name.endsWith('.desktop') || name === DESKTOP_ID) continue;
      const entry = await readEntry(join(folder, name));
      if (entry && !isUnseen(entry) && entryTarget(entry) === this.#program) return true;
    }
    return false;
  }

  async #stateOf(which: Launcher): Promise<LauncherState> {
    const entry = await readEntry(this.#paths[which]);
    if (entry && !isUnseen(entry) && isExecutable(entryTarget(entry))) return { kind: 'added' };
    return which === 'desktop' && !(await this.#hasDesktop()) ? NO_DESKTOP : { kind: 'absent' };
  }

  #hasDesktop(): Promise<boolean> {
    return stat(dirname(this.#paths.desktop)).then(
      (found) => found.isDirectory(),
      () => false,
    );
  }

  async #add(which: Launcher): Promise<void> {
    const { icon } = this.#paths;
    const own = await readOwnFile(this.#resourceIcon);
    if (!own) throw new Error(`${this.#resourceIcon} is missing`);
    await mkdir(dirname(icon), { recursive: true });
    await writeFile(icon + UNFINISHED, own);
    await rename(icon + UNFINISHED, icon);
    await this.#refreshIcons();
    const file = this.#paths[which];
    await writeEntryFile(file, launcherEntry(this.#program), MODES[which]);
    if (which === 'applications') await this.#refreshApplications();
    // Else the desktop asks before it runs the file.
    else await this.#run('gio', ['set', file, 'metadata::trusted', 'true']);
  }

  async #remove(which: Launcher): Promise<void> {
    await rm(this.#paths[which], { force: true });
    if (which === 'applications') await this.#refreshApplications();
    const { applications, desktop, icon } = this.#paths;
    if ((await isThere(applications)) || (await isThere(desktop))) return;
    // An icon that the user has put there is left alone.
    const installed = await readFile(icon).catch(() => null);
    const own = await readOwnFile(this.#resourceIcon).catch(() => null);
    if (!installed || !own || !installed.equals(own)) return;
    await rm(icon, { force: true });
    await this.#refreshIcons();
  }

  #refreshApplications(): Promise<unknown> {
    return this.#run('update-desktop-database', [dirname(this.#paths.applications)]);
  }

  /** Desktops look at the folder's time to see whether an icon is new. */
  async #refreshIcons(): Promise<void> {
    const { theme } = this.#paths;
    const now = new Date();
    // A desktop that isn't told shows the new icon from its next start.
    await utimes(theme, now, now).catch(() => {});
    if (await isThere(join(theme, 'icon-theme.cache')))
      await this.#run('gtk-update-icon-cache', ['--quiet', theme]);
  }
}

const isHidden = (entry: DesktopEntry): boolean => entry.get('Hidden') === 'true';
const isUnseen = (entry: DesktopEntry): boolean =>
  isHidden(entry) || entry.get('NoDisplay') === 'true';

const isThere = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );

export const launcherEntry = (path: string): string =>
  [
    '[Desktop Entry]',
    'Type=Application',
    'Version=1.5',
    'Name=DUDAriva',
    'Comment=Nautical charts for planning and situational awareness — not for navigation.',
    `Exec=${execCommand(path)} %U`,
    `TryExec=${escapeEntryString(path)}`,
    `Icon=${ICON_NAME}`,
    'Terminal=false',
    `StartupWMClass=${ICON_NAME}`,
    'Categories=Utility;Maps;',
    'MimeType=x-scheme-handler/dudariva;',
    `${MANAGED_KEY}=true`,
    '',
  ].join('\n');

/** An update has given the application another file name. */
export function followLaunchers(
  { env, home, desktopDir }: Pick<LauncherHost, 'env' | 'home' | 'desktopDir'>,
  from: string,
  to: string,
): void {
  const data = dataHome(env, home);
  if (data === null) return;
  const paths = launcherPaths(data, desktopDir);
  for (const which of ['applications', 'desktop'] as const)
    followEntrySync(paths[which], from, to, launcherEntry, MODES[which]);
}

/** What the user has to know of a change, or null. */
export function launcherNotice(
  which: Launcher,
  wanted: boolean,
  { state, error }: ChangeResult<LauncherState>,
): MessageBox | null {
  const isMenu = which === 'applications';
  const box = (type: MessageBox['type'], message: string, detail: string): MessageBox => ({
    type,
    message,
    buttons: ['OK'],
    detail: error === null ? detail : `${detail}\n\n${error}`,
  });
  if (state.kind === 'unavailable') {
    const why = state.why.charAt(0).toUpperCase() + state.why.slice(1);
    const where = isMenu ? 'Applications' : 'the Desktop';
    return box('warning', `DUDAriva cannot change ${where} here.`, `${why}.`);
  }
  const isAdded = state.kind === 'added';
  if (wanted && isAdded)
    return isMenu
      ? box(
          'info',
          'DUDAriva is in Applications.',
          "The window finds its icon through that entry, so if this one still shows a generic icon, it will show DUDAriva's own the next time DUDAriva opens.",
        )
      : null;
  if (!wanted && !isAdded) return null;
  if (wanted)
    return box(
      'warning',
      `DUDAriva could not ${isMenu ? 'add itself to Applications' : 'put a shortcut on the Desktop'}.`,
      'Nothing was changed.',
    );
  return box(
    'warning',
    `DUDAriva could not remove ${isMenu ? 'itself from Applications' : 'its shortcut from the Desktop'}.`,
    'It is still there.',
  );
}
