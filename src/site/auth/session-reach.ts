import type { Session } from '@supabase/auth-js';
import * as v from 'valibot';
import { filledText, readerOf, record } from '../../lib/schema.ts';
import { isFiniteNumber, membersOf, parseJson } from '../../lib/unknown-values.ts';
import { withinMs } from '../../lib/within-ms.ts';
import type { BackendClient } from '../backend/backend-client.ts';
import {
  AUTH_STORAGE_KEY,
  authSessionStorage,
  type MirroredStorage,
} from '../backend/session-storage.ts';
import { loadBackend, SIGN_IN_CONFIGURED } from './backend-access.ts';

/** What the stored session and the backend both say of a person. */
export interface AccountUser {
  id: string;
  email?: string;
  user_metadata?: Record<string, unknown>;
  app_metadata?: Record<string, unknown>;
}

export interface ReachQuestion {
  /** Asks the backend also when it was silent before, or the device says it is offline. */
  fresh?: boolean;
  /** An access token that the backend no longer takes, whatever this device's clock says of it. */
  refused?: string;
}

/** How much of the sign-in kept on this device can be used now. */
export type SessionReach =
  | { kind: 'live'; session: Session }
  /** Signed in, but the server that could confirm it does not answer. */
  | { kind: 'unreachable'; user: AccountUser }
  | { kind: 'none' };

export class AuthServerUnreachableError extends Error {
  override name = 'AuthServerUnreachableError';

  constructor() {
    super('The DUDAriva session could not be refreshed without a network.');
  }
}

/** The longest anybody waits to learn whether a person is signed in. */
export const SESSION_REFRESH_WAIT_MS = 3_000;
/** A session this near its end must be refreshed, which takes a network. */
export const REFRESH_MARGIN_MS = 90_000;

const STORED_KEYS = [
  AUTH_STORAGE_KEY,
  `${AUTH_STORAGE_KEY}-code-verifier`,
  `${AUTH_STORAGE_KEY}-user`,
];

interface Surroundings {
  configured: boolean;
  backend(): Promise<{
    auth: Pick<BackendClient['auth'], 'getSession' | 'refreshSession'>;
  } | null>;
  storage: Pick<MirroredStorage, 'getItem' | 'removeItem'>;
  now(): number;
  isOffline(): boolean;
  whenOnline(listener: () => void): void;
}

/** Kept whole, as the backend wrote it. */
const accountUser = v.custom<AccountUser>((value) => {
  const { id } = membersOf(value);
  return typeof id === 'string' && id !== '';
});

const storedSession = v.pipe(
  record({
    access_token: v.string(),
    refresh_token: filledText,
    expires_at: v.custom<unknown>((value) => value !== undefined),
    user: accountUser,
  }),
  v.transform(({ user, expires_at: seconds }) => ({
    user,
    expiresAtMs: isFiniteNumber(seconds) ? seconds * 1000 : null,
  })),
);
type StoredSession = v.InferOutput<typeof storedSession>;
const readStoredSession = readerOf(storedSession);

/**
 * Tells a sign-in that cannot be refreshed at sea from a sign-out. Once the server has failed to
 * answer, everybody is told so at once, until something shows that it may answer again.
 */
export class SessionReader {
  readonly #around: Surroundings;
  #serverIsSilent = false;
  #listensForNetwork = false;
  #reading: Promise<SessionReach> | null = null;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  async read({ fresh = false, refused }: ReachQuestion = {}): Promise<SessionReach> {
    if (!this.#around.configured) return { kind: 'none' };
    const stored = await this.#readStored();
    if (!stored) return this.#ask(null);
    this.#listenForNetwork();
    const unreachable: SessionReach = { kind: 'unreachable', user: stored.user };
    if (!fresh && (this.#serverIsSilent || this.#needsMissingNetwork(stored))) return unreachable;

    const ask = () => {
      this.#reading ??= this.#ask(stored, { fresh }).finally(() => {
        this.#reading = null;
      });
      return this.#reading;
    };
    const reading = refused === undefined ? ask() : this.#ask(stored, { fresh, refused });
    return withinMs(SESSION_REFRESH_WAIT_MS, reading, () => {
      this.#serverIsSilent = true;
      return unreachable;
    });
  }

  async readAccessToken(): Promise<string | null> {
    const reach = await this.read();
    if (reach.kind === 'unreachable') throw new AuthServerUnreachableError();
    return reach.kind === 'live' ? reach.session.access_token : null;
  }

  async forget(): Promise<void> {
    this.#serverIsSilent = false;
    await Promise.allSettled(STORED_KEYS.map((key) => this.#around.storage.removeItem(key)));
  }

  noteAuthEvent(event: string, session: Session | null): void {
    if (session || event === 'SIGNED_OUT') this.#serverIsSilent = false;
  }

  async #ask(
    stored: StoredSession | null,
    { fresh = false, refused }: ReachQuestion = {},
  ): Promise<SessionReach> {
    let session: Session | null = null;
    let unanswered = false;
    try {
      const auth = (await this.#around.backend())?.auth;
      // Its client answers for a minute out of the last failure.
      if (auth && fresh) Reflect.set(auth, 'lastRefreshFailure', null);
      const held = await auth?.getSession();
      const isRefused = refused !== undefined && held?.data.session?.access_token === refused;
      const answer = isRefused ? await auth?.refreshSession() : held;
      session = answer?.data.session ?? null;
      unanswered = answer?.error?.name === 'AuthRetryableFetchError';
    } catch {
      // The client's own code could not be loaded.
      unanswered = true;
    }
    if (session) {
      this.#serverIsSilent = false;
      return { kind: 'live', session };
    }
    if (!stored || !unanswered) return { kind: 'none' };
    this.#serverIsSilent = true;
    return { kind: 'unreachable', user: stored.user };
  }

  #needsMissingNetwork({ expiresAtMs }: StoredSession): boolean {
    return (
      expiresAtMs !== null &&
      expiresAtMs - this.#around.now() < REFRESH_MARGIN_MS &&
      this.#around.isOffline()
    );
  }

  #listenForNetwork(): void {
    if (this.#listensForNetwork) return;
    this.#listensForNetwork = true;
    this.#around.whenOnline(() => {
      this.#serverIsSilent = false;
    });
  }

  async #readStored(): Promise<StoredSession | null> {
    try {
      const text = await this.#around.storage.getItem(AUTH_STORAGE_KEY);
      return readStoredSession(parseJson(text));
    } catch {
      return null;
    }
  }
}

const reader = new SessionReader({
  configured: SIGN_IN_CONFIGURED,
  backend: loadBackend,
  storage: authSessionStorage,
  now: Date.now,
  isOffline: () => navigator.onLine === false,
  whenOnline: (listener) => window.addEventListener('online', listener),
});

export const readSessionReach = (question?: ReachQuestion): Promise<SessionReach> =>
  reader.read(question);

/** The live token, or null when nobody is signed in; fails with `AuthServerUnreachableError`. */
export const readAccessToken = (): Promise<string | null> => reader.readAccessToken();

export const forgetStoredSession = (): Promise<void> => reader.forget();

export const noteAuthEvent = (event: string, session: Session | null): void =>
  reader.noteAuthEvent(event, session);
