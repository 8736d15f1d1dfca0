import { useEffect, useState } from 'react';
import { readDesktopBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { type DesktopPresence, probeDesktopPresence } from './desktop-presence.ts';
import type { DeviceKind } from './device-kind.ts';

export const DESKTOPS: readonly DeviceKind[] = ['mac', 'windows', 'linux'];

/** The desktop application that runs on this computer, in a browser's page; null while none has answered. */
export function useDesktopPresence(device: DeviceKind): DesktopPresence | null {
  const [presence, setPresence] = useState<DesktopPresence | null>(null);
  useEffect(() => {
    if (!DESKTOPS.includes(device) || readDesktopBridge()) return;
    let isWanted = true;
    void probeDesktopPresence(fetch).then((answer) => isWanted && setPresence(answer));
    return () => {
      isWanted = false;
    };
  }, [device]);
  return presence;
}
