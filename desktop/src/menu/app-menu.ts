/*
 * Turns a snapshot of the application's state into the whole menu, in two steps. The first builds
 * a template in which an entry carries its action as data, so it can be compared without a shell.
 * The second walks that template and replaces each action by a click handler that passes it to a
 * single callback. Nothing is kept between calls, so a change of state shows once the menu is
 * built again. macOS gets the update and setup entries in a menu under the application's name;
 * other platforms spread them over Help and File.
 */
import type { ChartPanelId } from '../../../src/desktop-bridge/chart-panels.ts';
import type { MenuEntry } from '../../shell/shell.ts';
import { CHART_PANELS } from './chart-panels.ts';
import { type UpdateStatus, updateStatusLabel } from './update-status.ts';

export type Launcher = 'applications' | 'desktop';

/** What choosing an entry does. */
export type MenuAction =
  | {
      kind:
        | 'about'
        | 'check-updates'
        | 'install-update'
        | 'show-logs'
        | 'toggle-presence'
        | 'toggle-open-at-login'
        | 'instruments'
        | 'open-file';
    }
  | { kind: 'toggle-launcher'; launcher: Launcher }
  | { kind: 'panel'; panel: ChartPanelId };

/**
 * The shell's `click` and `submenu` are taken out and given their template form: the submenu holds
 * template entries again, and the action stands where the click handler will be.
 */
export type MenuTemplateEntry = Omit<MenuEntry, 'click' | 'submenu'> & {
  submenu?: MenuTemplateEntry[];
  action?: MenuAction;
};

/**
 * `why` is put straight behind the entry's label, so it has to read as a short phrase for the
 * user.
 */
export type LoginItemState =
  | { kind: 'on' }
  | { kind: 'off' }
  | { kind: 'awaiting-approval' }
  | { kind: 'unavailable'; why: string };

export type LauncherState =
  { kind: 'added' } | { kind: 'absent' } | { kind: 'unavailable'; why: string };

export type LauncherReading = Record<Launcher, LauncherState>;

export interface MenuInputs {
  appName: string;
  version: string;
  platform: NodeJS.Platform;
  status: UpdateStatus;
  /** The chart window shows the chart. */
  chartOpen: boolean;
  /** The public site, which may ask whether the application runs; null in a build without one. */
  siteHost: string | null;
  presenceEnabled: boolean;
  openAtLogin: LoginItemState;
  /** Null where the system has none. */
  launchers: LauncherReading | null;
}

const OPEN_AT_LOGIN_LABEL = 'Open DUDAriva at Login';

/**
 * Keyed by Launcher, so a launcher added to that type doesn't compile until it has both labels.
 */
export const LAUNCHER_LABELS: Record<Launcher, { add: string; remove: string }> = {
  applications: {
    add: 'Add DUDAriva to Applications',
    remove: 'Remove DUDAriva from Applications',
  },
  desktop: {
    add: 'Put a Shortcut on the Desktop',
    remove: 'Remove the Shortcut from the Desktop',
  },
};

/**
 * One object serves as every separator. toShellMenu builds a new object for each entry, so the
 * shell's separators are distinct again.
 */
const SEPARATOR: MenuTemplateEntry = { type: 'separator' };
/**
 * These entries have no action, so toShellMenu gives them no click handler and the role alone
 * decides what they do.
 */
const standard = (...roles: NonNullable<MenuEntry['role']>[]): MenuTemplateEntry[] =>
  roles.map((role) => ({ role }));

export function buildMenuTemplate(inputs: MenuInputs): MenuTemplateEntry[] {
  const about = aboutAndUpdates(inputs);
  const setup = setupEntries(inputs);
  const openFile: MenuTemplateEntry = {
    label: 'Open GPX…',
    accelerator: 'CmdOrCtrl+O',
    enabled: inputs.chartOpen,
    action: { kind: 'open-file' },
  };
  // Both layouts start from this list: outside macOS the setup entries and Exit are added behind
  // it, on macOS it is the whole File menu.
  const file = [openFile, SEPARATOR, ...standard('close')];
  const edit: MenuTemplateEntry = {
    label: 'Edit',
    submenu: [
      ...standard('undo', 'redo'),
      SEPARATOR,
      ...standard('cut', 'copy', 'paste', 'selectAll'),
    ],
  };
  if (inputs.platform !== 'darwin') {
    const exit: MenuTemplateEntry = { label: 'Exit', role: 'quit' };
    return [
      { label: 'File', submenu: [...file, SEPARATOR, ...setup, SEPARATOR, exit] },
      edit,
      viewMenu(inputs.chartOpen),
      { label: 'Help', submenu: about },
    ];
  }
  return [
    {
      label: inputs.appName,
      submenu: [
        ...[...about, SEPARATOR, ...setup, SEPARATOR, ...standard('services')],
        ...[SEPARATOR, ...standard('hide', 'hideOthers', 'unhide'), SEPARATOR, ...standard('quit')],
      ],
    },
    { label: 'File', submenu: file },
    edit,
    viewMenu(inputs.chartOpen),
    {
      label: 'Window',
      submenu: [...standard('minimize', 'zoom'), SEPARATOR, ...standard('front')],
    },
  ];
}

/** The entries as the shell takes them, each with what it does. */
export const toShellMenu = (
  entries: readonly MenuTemplateEntry[],
  perform: (action: MenuAction) => void,
): MenuEntry[] =>
  entries.map(({ action, submenu, ...entry }) => ({
    ...entry,
    ...(submenu && { submenu: toShellMenu(submenu, perform) }),
    ...(action && { click: () => perform(action) }),
  }));

function aboutAndUpdates({ appName, version, status }: MenuInputs): MenuTemplateEntry[] {
  // No second check can be started while one runs or its download is under way. 'ready' is not in
  // the list, so a newer version can still be looked for while one waits for the relaunch.
  const busy = ['checking', 'downloading', 'verifying'].includes(status.kind);
  // The status line is disabled because it is there to be read, and it has no action. The relaunch
  // entry is disabled rather than left out, so the entries keep their places as the status
  // changes.
  return [
    { label: `About ${appName}`, action: { kind: 'about' } },
    SEPARATOR,
    { label: updateStatusLabel(status, version), enabled: false },
    { label: 'Check for Updates…', enabled: !busy, action: { kind: 'check-updates' } },
    {
      label: 'Relaunch to Install Update',
      enabled: status.kind === 'ready',
      action: { kind: 'install-update' },
    },
    SEPARATOR,
    { label: 'Show Log Folder', action: { kind: 'show-logs' } },
  ];
}

function setupEntries(inputs: MenuInputs): MenuTemplateEntry[] {
  const { siteHost, presenceEnabled, launchers } = inputs;
  // This is built even when `siteHost` is null, where its label would read "Let null see…"; the
  // list below leaves it out in that case.
  const presence: MenuTemplateEntry = {
    label: `Let ${siteHost} see DUDAriva is open`,
    type: 'checkbox',
    checked: presenceEnabled,
    action: { kind: 'toggle-presence' },
  };
  // Entries that don't apply are left out, not disabled. The fixed pair of names sets the order of
  // the launchers, whatever the key order of the reading.
  return [
    { label: 'Instruments…', action: { kind: 'instruments' } },
    ...(siteHost === null ? [] : [presence]),
    openAtLoginItem(inputs.openAtLogin),
    ...(launchers
      ? (['applications', 'desktop'] as const).map((which) => launcherItem(which, launchers[which]))
      : []),
  ];
}

function openAtLoginItem(state: LoginItemState): MenuTemplateEntry {
  // All four endings are computed whatever the state, so the last one must check that `why`
  // exists. For 'on' it comes out as a bare dash, which is never looked up.
  const after = {
    on: '',
    off: '',
    'awaiting-approval': ' — awaiting your approval',
    unavailable: ` — ${'why' in state ? state.why : ''}`,
  };
  // 'awaiting-approval' shows without a check mark but stays enabled, so the user can choose it
  // again.
  return {
    label: `${OPEN_AT_LOGIN_LABEL}${after[state.kind]}`,
    type: 'checkbox',
    checked: state.kind === 'on',
    enabled: state.kind !== 'unavailable',
    action: { kind: 'toggle-open-at-login' },
  };
}

/**
 * The label tells what a click would do, not how things stand: 'added' offers the removal and
 * 'absent' the adding. An unavailable launcher is worded as adding, followed by its reason, as in
 * "Put a Shortcut on the Desktop — no room".
 */
function launcherItem(launcher: Launcher, state: LauncherState): MenuTemplateEntry {
  const { add, remove } = LAUNCHER_LABELS[launcher];
  const action = { kind: 'toggle-launcher', launcher } as const;
  if (state.kind === 'unavailable')
    return { label: `${add} — ${state.why}`, enabled: false, action };
  return { label: state.kind === 'added' ? remove : add, action };
}

/**
 * The panels appear in the key order of CHART_PANELS, so moving a key there moves its entry.
 * Object.keys is typed as plain strings, hence the cast. Without a chart the panels are disabled,
 * while the zoom and full-screen entries carry no such flag.
 */
const viewMenu = (chartOpen: boolean): MenuTemplateEntry => ({
  label: 'View',
  submenu: [
    ...(Object.keys(CHART_PANELS) as ChartPanelId[]).map(
      (panel): MenuTemplateEntry => ({
        ...CHART_PANELS[panel],
        enabled: chartOpen,
        action: { kind: 'panel', panel },
      }),
    ),
    SEPARATOR,
    ...standard('resetZoom', 'zoomIn', 'zoomOut'),
    SEPARATOR,
    ...standard('togglefullscreen'),
  ],
});
