/*
 * Reads a user's connections and invitations from this device's storage and wraps each list in a
 * slot telling whether it is known. The caller says why the server could not be asked, if so.
 * slotOf weighs that reason against the record of earlier pulls, kept separately for the two
 * lists.
 */
import type { HostPlatform } from '../storage/platform.ts';
import type { CrewConnection, CrewInviteRecord } from './crew-records.ts';
import { CrewStore, readCrewPullState } from './crew-store.ts';

export type UnknownReason = 'signed-out' | 'unconfigured' | 'unreadable';

/** A list that was never read from the server is unknown, never empty. */
export type CrewSlot<Item> =
  | { kind: 'ready'; value: readonly Item[]; stale: boolean }
  | { kind: 'unknown'; reason: UnknownReason };

export interface CrewView {
  connections: CrewSlot<CrewConnection>;
  invites: CrewSlot<CrewInviteRecord>;
}

/** What this device knows, given why the server couldn't be asked just now. */
export async function readCrewView(
  platform: Pick<HostPlatform, 'kv' | 'records'>,
  userId: string,
  reason: UnknownReason | null,
): Promise<CrewView> {
  const store = new CrewStore(platform);
  const [connections, invites, pulled] = await Promise.all([
    store.listConnections(userId),
    store.listInvites(userId),
    readCrewPullState(platform, userId),
  ]);
  return {
    connections: slotOf(connections, pulled.hasPulled, reason),
    invites: slotOf(invites, pulled.hasPulledInvites, reason),
  };
}

function slotOf<Item>(
  value: readonly Item[],
  wasRead: boolean,
  reason: UnknownReason | null,
): CrewSlot<Item> {
  // Signed out or unconfigured hides even a list read before; 'unreadable' lets it through as
  // stale.
  if (wasRead && (reason === null || reason === 'unreadable')) {
    return { kind: 'ready', value, stale: reason !== null };
  }
  // Never pulled and no reason given still yields 'unreadable'.
  return { kind: 'unknown', reason: reason ?? 'unreadable' };
}
