import { finiteOrNull, membersOf, parseJson } from '../../lib/unknown-values.ts';
import { type AccountStore, accountRecords } from '../records/account-records.ts';
import type { HostPlatform } from '../storage/platform.ts';
import {
  type CrewConnection,
  type CrewConsentEvent,
  type CrewInviteRecord,
  parseCrewConnection,
  parseCrewConsent,
  parseCrewInvite,
} from './crew-records.ts';

const connectionRecords = accountRecords('crew_connection', parseCrewConnection);
const inviteRecords = accountRecords('crew_invite', parseCrewInvite);
const consentRecords = accountRecords('crew_consent', parseCrewConsent);

export const PULL_STATE_KEY = 'dudariva.sync.crew';

/** What the account server was asked for, and when. A list that was never read isn't an empty one. */
export interface CrewPullState {
  userId: string;
  hasPulled: boolean;
  hasPulledInvites: boolean;
  lastPulledAt: number | null;
}

/** The crew of each account on this device, and the answers given here, for pages and worker alike. */
export class CrewStore {
  readonly #connections: AccountStore<CrewConnection>;
  readonly #invites: AccountStore<CrewInviteRecord>;
  readonly #consents: AccountStore<CrewConsentEvent>;

  constructor(platform: Pick<HostPlatform, 'records'>) {
    this.#connections = connectionRecords(platform);
    this.#invites = inviteRecords(platform);
    this.#consents = consentRecords(platform);
  }

  getConnection(userId: string, id: string): Promise<CrewConnection | null> {
    return this.#connections.get(userId, id);
  }

  /** Listed with the newest first. */
  async listConnections(userId: string): Promise<CrewConnection[]> {
    const connections = await this.#connections.list(userId);
    return connections.sort(descendingBy(({ connectedAt }) => connectedAt));
  }

  putConnections(userId: string, connections: readonly CrewConnection[]): Promise<void> {
    return this.#connections.putMany(userId, connections);
  }

  /** Changes a connection in one step that no other writer can come between. */
  async changeConnection(
    userId: string,
    id: string,
    change: (connection: CrewConnection) => CrewConnection,
  ): Promise<void> {
    await this.#connections.edit(userId, id, (record) => ({ ok: true, record: change(record) }));
  }

  removeConnection(userId: string, id: string): Promise<void> {
    return this.#connections.remove(userId, id);
  }

  /** Listed with the newest first. */
  async listInvites(userId: string): Promise<CrewInviteRecord[]> {
    const invites = await this.#invites.list(userId);
    return invites.sort(descendingBy(({ createdAt }) => createdAt));
  }

  putInvites(userId: string, invites: readonly CrewInviteRecord[]): Promise<void> {
    return this.#invites.putMany(userId, invites);
  }

  removeInvite(userId: string, id: string): Promise<void> {
    return this.#invites.remove(userId, id);
  }

  async listConsentEventsFor(userId: string, connectionId: string): Promise<CrewConsentEvent[]> {
    const events = await this.#consents.list(userId);
    return events.filter((event) => event.connectionId === connectionId);
  }

  /** The answers that the server doesn't know yet, in the order in which they were given. */
  async pushQueue(userId: string): Promise<CrewConsentEvent[]> {
    // The list comes by ascending id, which sorting keeps for those of the same time.
    const events = await this.#consents.list(userId);
    return events
      .filter(({ pushedAt }) => pushedAt === null)
      .sort((one, other) => one.occurredAt - other.occurredAt);
  }

  putConsentEvent(userId: string, event: CrewConsentEvent): Promise<void> {
    return this.#consents.put(userId, event);
  }

  async markPushed(userId: string, eventId: string, pushedAt: number): Promise<void> {
    await this.#consents.edit(userId, eventId, (event) => ({
      ok: true,
      record: { ...event, pushedAt },
    }));
  }
}

const descendingBy =
  <Item>(textOf: (item: Item) => string) =>
  (one: Item, other: Item): number =>
    textOf(one) < textOf(other) ? 1 : textOf(one) > textOf(other) ? -1 : 0;

export async function readCrewPullState(
  { kv }: Pick<HostPlatform, 'kv'>,
  userId: string,
): Promise<CrewPullState> {
  const stored = membersOf(parseJson(await kv.get(PULL_STATE_KEY).catch(() => null)));
  const { hasPulled, hasPulledInvites, lastPulledAt } = stored.userId === userId ? stored : {};
  return {
    userId,
    hasPulled: hasPulled === true,
    hasPulledInvites: hasPulledInvites === true,
    lastPulledAt: finiteOrNull(lastPulledAt),
  };
}

export const writeCrewPullState = (
  { kv }: Pick<HostPlatform, 'kv'>,
  state: CrewPullState,
): Promise<void> => kv.set(PULL_STATE_KEY, JSON.stringify(state));
