import { canInstallPackages, installPackages, onPath } from './debian-packages.ts';

const PROGRAMS = {
  ip: 'iproute2',
  'dbus-daemon': 'dbus-daemon',
  'avahi-daemon': 'avahi-daemon',
  'avahi-browse': 'avahi-utils',
} as const;

/** Installs what plays a boat's network, where that can be done. Its tests are left out elsewhere. */
export function ensureBoatNetwork(): void {
  const missing = Object.entries(PROGRAMS).filter(([program]) => !onPath(program));
  if (missing.length === 0 || !canInstallPackages()) return;
  console.log('Installing what plays a boat’s network…');
  const problem = installPackages(...missing.map(([, name]) => name));
  if (problem) console.log(`It could not be installed:\n${problem}`);
}
