import type { DesktopPlatform } from '../../desktop-bridge/desktop-bridge.ts';

/** Where the permission to reach the local network lives. */
export const LOCAL_NETWORK_PERMISSION_HOME: Record<DesktopPlatform, string> = {
  mac: 'System Settings › Privacy & Security › Local Network',
  windows: 'the settings of any firewall on this PC',
  linux: "your firewall's settings",
  unknown: "your computer's privacy or firewall settings",
};
