import type { MenuEntry, MenuRole } from '../shell.ts';
import type { MenuItemModel } from './page/menu-bar.ts';

/** Words and keys of the standard entries. Keys marked native are the browser's own. */
const ROLES: Record<MenuRole, { label: string; accelerator?: string; native?: boolean }> = {
  quit: { label: 'Exit', accelerator: 'CmdOrCtrl+Q' },
  close: { label: 'Close Window' },
  minimize: { label: 'Minimise' },
  zoom: { label: 'Maximise' },
  front: { label: 'Bring to Front' },
  undo: { label: 'Undo', accelerator: 'CmdOrCtrl+Z', native: true },
  redo: { label: 'Redo', accelerator: 'CmdOrCtrl+Shift+Z', native: true },
  cut: { label: 'Cut', accelerator: 'CmdOrCtrl+X', native: true },
  copy: { label: 'Copy', accelerator: 'CmdOrCtrl+C', native: true },
  paste: { label: 'Paste', accelerator: 'CmdOrCtrl+V', native: true },
  selectAll: { label: 'Select All', accelerator: 'CmdOrCtrl+A', native: true },
  resetZoom: { label: 'Actual Size', accelerator: 'CmdOrCtrl+0', native: true },
  zoomIn: { label: 'Zoom In', accelerator: 'CmdOrCtrl+Plus', native: true },
  zoomOut: { label: 'Zoom Out', accelerator: 'CmdOrCtrl+-', native: true },
  togglefullscreen: { label: 'Full Screen', accelerator: 'F11', native: true },
  services: { label: 'Services' },
  hide: { label: 'Hide' },
  hideOthers: { label: 'Hide Others' },
  unhide: { label: 'Show All' },
};

/** The menu as the window's script draws it; entries keep their places, so a path finds them. */
export function menuModel(entries: readonly MenuEntry[]): MenuItemModel[] {
  return entries.map((entry) => {
    const standard = entry.role && ROLES[entry.role];
    return {
      kind: entry.type ?? 'entry',
      label: entry.label ?? standard?.label ?? '',
      accelerator: entry.accelerator ?? standard?.accelerator ?? '',
      native: !entry.accelerator && standard?.native === true,
      enabled: entry.enabled ?? true,
      checked: entry.checked ?? false,
      items: menuModel(entry.submenu ?? []),
    };
  });
}

/** The entry at a path that a window sent, when it stands in the menu and can be chosen now. */
export function chosenEntry(
  entries: readonly MenuEntry[],
  path: readonly number[],
): MenuEntry | null {
  const [first, ...rest] = path;
  const entry = first === undefined ? undefined : entries[first];
  if (!entry || entry.enabled === false) return null;
  return rest.length > 0 ? chosenEntry(entry.submenu ?? [], rest) : entry;
}
