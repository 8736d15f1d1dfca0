import {
  type HostClass,
  type PermissionAnswer,
  queryLocalNetworkPermission,
} from '../../../instruments/signalk/reach.ts';

/** The platform's query takes more names than its type knows. */
interface Permissions {
  query(permission: { name: string }): Promise<{ state: string }>;
}

/** What the browser says of a permission, without asking the user. */
export async function askPagePermission(name: string): Promise<PermissionAnswer> {
  const permissions: Permissions | undefined = globalThis.navigator?.permissions;
  try {
    const state = (await permissions?.query({ name }))?.state;
    return state === 'granted' || state === 'denied' || state === 'prompt' ? state : 'unsupported';
  } catch {
    return 'unsupported';
  }
}

/** Whether this page may speak to a host that is as near as that. */
export const askLocalNetwork = (reached: Exclude<HostClass, 'other'>): Promise<PermissionAnswer> =>
  queryLocalNetworkPermission(reached, askPagePermission);
