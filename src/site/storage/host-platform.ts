import { readDesktopBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { createDesktopPlatform } from './desktop-platform.ts';
import { type HostPlatform, webPlatform } from './platform.ts';

export function resolveHostPlatform(scope?: object): HostPlatform {
  const bridge = readDesktopBridge(scope);
  return bridge ? createDesktopPlatform(bridge) : webPlatform;
}

/** The page's one platform, settled when this module is first loaded. */
export const hostPlatform = resolveHostPlatform();
