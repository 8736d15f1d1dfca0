/*
 * Picks the way to open at login that fits the platform, and implements the one for Linux, an
 * entry in the autostart folder. Where it cannot work, callers get an object of the same shape
 * that reports why, so they need no special case. Changes report the state read back afterwards,
 * and refusal compares that with the wish to word a message. The entry's text comes from one
 * function, used for turning it on, for repair and for following a renamed program.
 */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import {
  disabledElsewhere,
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
import type { MessageBox } from '../../shell/shell.ts';
import type { LoginItemState } from '../menu/app-menu.ts';
import { type ChangeResult, errorOf, type LoginItem } from './login-item.ts';
import { macLoginItem } from './mac-login-item.ts';
import type { Runner } from './run-helper.ts';
import { windowsLoginItem } from './windows-login-item.ts';

const AUTOSTART_FILE = 'dudariva.desktop';
const ENTRY_MODE = 0o644;

export interface LoginItemHost {
  packaged: boolean;
  execPath: string;
  home: string;
  env: NodeJS.ProcessEnv;
  run: Runner;
}

export function loginItemFor(platform: NodeJS.Platform, host: LoginItemHost): LoginItem {
  const { packaged, execPath, home, env, run } = host;
  if (!packaged) return unavailable('not in a development build');
  if (platform === 'linux') {
    // The path to register may differ from execPath, since the environment is consulted too; a
    // refusal ends here, before any file is touched.
    const target = linuxTarget(env, execPath);
    if (target.kind === 'refused') return unavailable(target.why);
    const folder = autostartDir(env, home);
    return folder === null
      ? unavailable('no home folder to keep the entry in')
      : xdgLoginItem(join(folder, AUTOSTART_FILE), target.path);
  }
  if (platform === 'darwin') return macLoginItem(execPath, home);
  return platform === 'win32' ? windowsLoginItem(execPath, run) : unavailable('not on this system');
}

export const autostartDir = (env: NodeJS.ProcessEnv, home: string): string | null => {
  const config = userFolder(env.XDG_CONFIG_HOME, home, '.config');
  // A null folder passes through, and callers must check for it before they join a file name to
  // it.
  return config && join(config, 'autostart');
};

function unavailable(why: string): LoginItem {
  const state = { kind: 'unavailable', why } as const;
  return {
    read: async () => state,
    set: async () => ({ state, error: null }),
    repair: async () => {},
  };
}

function xdgLoginItem(file: string, program: string): LoginItem {
  const read = async (): Promise<LoginItemState> => {
    const entry = await readEntry(file);
    // An entry counts as on only if it exists, is not disabled elsewhere and names a program that
    // can be run. A leftover entry for a deleted program therefore reads as off.
    const isOn = entry && !disabledElsewhere(entry) && isExecutable(entryTarget(entry));
    return { kind: isOn ? 'on' : 'off' };
  };
  return {
    read,
    async set(on) {
      // With force, deleting an entry that is not there is no error, so turning off twice
      // succeeds.
      const error = await errorOf(() =>
        on ? writeEntryFile(file, autostartEntry(program), ENTRY_MODE) : rm(file, { force: true }),
      );
      return { state: await read(), error };
    },
    repair: () =>
      repairEntry(file, program, autostartEntry(program), ENTRY_MODE, disabledElsewhere),
  };
}

/**
 * The path is written twice with different escaping, as Exec is a command line and TryExec a plain
 * string. The empty last element ends the file with a line break.
 */
export const autostartEntry = (path: string): string =>
  [
    '[Desktop Entry]',
    'Type=Application',
    'Version=1.5',
    'Name=DUDAriva',
    'Comment=Opens DUDAriva when you log in. Turn it off from the File menu in DUDAriva.',
    `Exec=${execCommand(path)}`,
    `TryExec=${escapeEntryString(path)}`,
    'Terminal=false',
    'X-GNOME-Autostart-enabled=true',
    `${MANAGED_KEY}=true`,
    '',
  ].join('\n');

/** An update has given the application another file name. */
export function followAutostart(
  env: NodeJS.ProcessEnv,
  home: string,
  from: string,
  to: string,
): void {
  const folder = autostartDir(env, home);
  if (folder !== null)
    followEntrySync(join(folder, AUTOSTART_FILE), from, to, autostartEntry, ENTRY_MODE);
}

/** What the user has to know when a change did not take, or null. */
export function refusal(wanted: boolean, { state, error }: ChangeResult): MessageBox | null {
  // Unavailable needs its own test: with wanted false, "not on" would match the wish and the user
  // would not learn why nothing can be changed.
  if (wanted === (state.kind === 'on') && state.kind !== 'unavailable') return null;
  const warn = (message: string, detail: string): MessageBox => ({
    type: 'warning',
    message,
    buttons: ['OK'],
    detail: error === null || state.kind === 'unavailable' ? detail : `${detail}\n\n${error}`,
  });
  if (state.kind === 'unavailable')
    return warn(
      'Open at Login is not available here.',
      `DUDAriva cannot register itself: ${state.why}.`,
    );
  // Reached only while the state is still "on", since any other available state satisfies a wish
  // to turn it off.
  if (!wanted)
    return warn(
      'DUDAriva could not stop itself opening at login.',
      'The system still reports that DUDAriva will open at login, from an entry this app cannot remove — such as one an administrator set for every account on this computer.',
    );
  return state.kind === 'awaiting-approval'
    ? warn(
        'DUDAriva is waiting for your approval to open at login.',
        "The system has it registered, but is holding it until you allow it in the system's own login items settings. It will not open at login until then.",
      )
    : warn(
        'DUDAriva could not set itself to open at login.',
        'The system did not accept the change, so nothing is different.',
      );
}
