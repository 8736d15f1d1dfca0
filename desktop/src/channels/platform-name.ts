import type { DesktopPlatform } from '../../../src/desktop-bridge/desktop-bridge.ts';

const NAMES: Readonly<Record<string, DesktopPlatform>> = {
  darwin: 'mac',
  win32: 'windows',
  linux: 'linux',
};

/** The operating system, from Node's word for it to the one that pages know. */
export function platformName(system: string): DesktopPlatform {
  return Object.hasOwn(NAMES, system) ? NAMES[system]! : 'unknown';
}
