import type { DesktopPlatform } from '../../../src/desktop-bridge/desktop-bridge.ts';

const ADDRESSES: Partial<Record<DesktopPlatform, string>> = {
  mac: 'x-apple.systempreferences:com.apple.preference.security?Privacy_LocationServices',
  windows: 'ms-settings:privacy-location',
};

/** The address of the system's location settings, or null where no application can open them. */
export const locationSettingsUrl = (platform: DesktopPlatform): string | null =>
  ADDRESSES[platform] ?? null;
