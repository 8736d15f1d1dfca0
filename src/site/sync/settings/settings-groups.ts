import { readDesktopBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import { findSyncedSetting, type SyncedSetting } from './settings-catalogue.ts';

/**
 * A palette for the chart table need not suit a browser. Once this is armed, such settings have a value
 * for each kind of device; until then only what suits all of them travels.
 */
const SETTINGS_GROUPS_ARMED = false;

const GROUP_SEPARATOR = '@';

export type DeviceGroup = 'desktop' | 'web';

export type GroupMode =
  | { kind: 'shared' }
  /** Null: this page can't tell which kind of device it is on. */
  | { kind: 'grouped'; group: DeviceGroup | null };

export const currentGroupMode = (armed = SETTINGS_GROUPS_ARMED): GroupMode =>
  armed ? { kind: 'grouped', group: deviceGroup() } : { kind: 'shared' };

export function deviceGroup(
  scope: object = globalThis,
  protocol = globalThis.location?.protocol,
): DeviceGroup | null {
  if (readDesktopBridge(scope)) return 'desktop';
  return protocol === 'http:' || protocol === 'https:' ? 'web' : null;
}

export const syncsUnder = (setting: SyncedSetting, mode: GroupMode): boolean =>
  mode.kind === 'shared'
    ? !setting.groupedOnly
    : setting.scope === 'account' || mode.group !== null;

/** What a setting is called on the account; null when it doesn't travel. */
export function wireKeyFor(setting: SyncedSetting, mode: GroupMode): string | null {
  if (!syncsUnder(setting, mode)) return null;
  if (mode.kind === 'shared' || setting.scope === 'account') return setting.key;
  return setting.key + GROUP_SEPARATOR + mode.group;
}

/** Whether a key of the account is a setting of this device, of another kind of device, or neither. */
export function classifyRemoteKey(
  wireKey: string,
  mode: GroupMode,
): { kind: 'mine'; key: string } | { kind: 'elsewhere' | 'unknown' } {
  const { base, group } =
    mode.kind === 'shared' ? { base: wireKey, group: null } : splitWireKey(wireKey);
  const setting = findSyncedSetting(base);
  if (!setting) return { kind: 'unknown' };
  if (wireKeyFor(setting, mode) === wireKey) return { kind: 'mine', key: base };
  if (mode.kind === 'shared' || (setting.scope === 'account' && group !== null)) {
    return { kind: 'unknown' };
  }
  return { kind: 'elsewhere' };
}

function splitWireKey(key: string): { base: string; group: string | null } {
  const at = key.lastIndexOf(GROUP_SEPARATOR);
  if (at <= 0 || at === key.length - 1) return { base: key, group: null };
  return { base: key.slice(0, at), group: key.slice(at + 1) };
}
