import type { SignalKServer } from './address.ts';

/** What an address alone shows of where a host is. */
export type HostClass = 'loopback' | 'local' | 'other';

/** What a browser says of a permission; "unsupported" when it knows none. */
export type PermissionAnswer = 'granted' | 'denied' | 'prompt' | 'unsupported';

export function hostClass(host: string): HostClass {
  const name = host.toLowerCase();
  if (name === 'localhost' || name.endsWith('.localhost') || name === '[::1]') return 'loopback';
  if (name.endsWith('.local')) return 'local';
  if (/^\d{1,3}(\.\d{1,3}){3}$/.test(name)) return ipv4Class(name);
  if (name.startsWith('[') && name.endsWith(']')) return ipv6Class(name.slice(1, -1));
  return 'other';
}

function ipv4Class(address: string): HostClass {
  const [first = 0, second = 0] = address.split('.').map(Number);
  if (first === 127) return 'loopback';
  const isLocal =
    first === 10 ||
    (first === 172 && second >= 16 && second <= 31) ||
    (first === 192 && second === 168) ||
    (first === 169 && second === 254) ||
    (first === 100 && second >= 64 && second <= 127);
  return isLocal ? 'local' : 'other';
}

/** Unique local and link-local addresses are on the local network. */
function ipv6Class(address: string): HostClass {
  const first = Number.parseInt(address.split(':')[0] || '0', 16);
  return (first & 0xfe00) === 0xfc00 || (first & 0xffc0) === 0xfe80 ? 'local' : 'other';
}

/** Whether a page can open an unencrypted connection: at once, once the user allows it, or never. */
export type SignalKReach = 'direct' | 'permission' | 'refused';

export interface PageSituation {
  /** The page came over an encrypted connection. */
  secure: boolean;
  /** The application decides which connections its pages open, and the browser does not. */
  hostGates: boolean;
  /** The browser has a permission for the local network. */
  localNetworkPermission: boolean;
}

export function signalKReach(server: SignalKServer, page: PageSituation): SignalKReach {
  if (page.hostGates || !page.secure) return 'direct';
  return page.localNetworkPermission && hostClass(server.host) !== 'other'
    ? 'permission'
    : 'refused';
}

/** The permission had another name in earlier browsers. */
const PERMISSION_NAMES = {
  loopback: ['loopback-network', 'local-network-access'],
  local: ['local-network', 'local-network-access'],
};

/** `ask` puts the question to the browser; a name that it doesn't know is "unsupported". */
export async function queryLocalNetworkPermission(
  reached: Exclude<HostClass, 'other'>,
  ask: (name: string) => Promise<PermissionAnswer>,
): Promise<PermissionAnswer> {
  for (const name of PERMISSION_NAMES[reached]) {
    const answer = await ask(name);
    if (answer !== 'unsupported') return answer;
  }
  return 'unsupported';
}
