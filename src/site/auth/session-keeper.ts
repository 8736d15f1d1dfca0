import type { AuthChangeEvent, Session } from '@supabase/auth-js';
import { Listeners } from '../../lib/listeners.ts';
import { withinMs } from '../../lib/within-ms.ts';
import type { BackendClient } from '../backend/backend-client.ts';
import { type AccountUser, SESSION_REFRESH_WAIT_MS, type SessionReach } from './session-reach.ts';

export interface AuthState {
  session: Session | null;
  /** Signed in on this device, while the server that could confirm it does not answer. */
  unreachableUser: AccountUser | null;
  /** Nothing is known yet. */
  loading: boolean;
}

/** Something of an account that must not outlive its sign-in. */
export interface AccountTrace {
  /** What a page keeps is forgotten by each page for itself, also when another one signs out. */
  keptBy: 'page' | 'device';
  /** Once the signal is aborted nobody waits any more, and the same account may be back. */
  forget(userId: string | null, signal: AbortSignal): unknown;
}

type SessionEvents = Pick<BackendClient['auth'], 'initialize' | 'onAuthStateChange' | 'signOut'>;

interface Surroundings {
  backend(): Promise<{ auth: SessionEvents } | null>;
  readReach(): Promise<SessionReach>;
  forgetStoredSession(): Promise<void>;
  noteAuthEvent(event: string, session: Session | null): void;
  announce(): void;
  /** They go before the session, one after the other. */
  traces: readonly AccountTrace[];
  /** Whether this page can't do without the account now, though another device ended its sign-in; `end` follows. */
  holds(userId: string, end: () => void): boolean;
}

const SIGNED_OUT: AuthState = { session: null, unreachableUser: null, loading: false };

/** Follows who is signed in, and signs out so that nothing of the account stays on the device. */
export class SessionKeeper {
  readonly #around: Surroundings;
  readonly #listeners = new Listeners();
  #state: AuthState = { ...SIGNED_OUT, loading: true };
  #signingOut = false;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  readonly state = (): AuthState => this.#state;

  readonly subscribe = this.#listeners.add;

  /** Answers the function that ends it. */
  readonly start = (): (() => void) => {
    let ended = false;
    let unsubscribe = () => {};
    let classified = false;

    void this.#around.readReach().then((reach) => {
      classified = true;
      if (ended) return;
      this.#set({
        session: reach.kind === 'live' ? reach.session : null,
        unreachableUser: reach.kind === 'unreachable' ? reach.user : null,
        loading: false,
      });
    });
    this.#around.backend().then(
      (client) => {
        if (ended || !client) return;
        const { data } = client.auth.onAuthStateChange((event, session) =>
          this.#follow(event, session, classified),
        );
        unsubscribe = () => data.subscription.unsubscribe();
      },
      // Without the client's code the stored session is all there is to go by.
      () => undefined,
    );
    return () => {
      ended = true;
      unsubscribe();
    };
  };

  readonly signOut = async (): Promise<void> => {
    const client = await this.#around.backend().catch(() => undefined);
    if (client === null) return;
    const reach = await this.#around.readReach();
    const userId = this.#user()?.id ?? (reach.kind === 'unreachable' ? reach.user.id : null);
    await this.#forget(this.#around.traces, userId);
    await this.#signOutLocally(client?.auth, reach.kind === 'unreachable');
  };

  /**
   * Ends the sign-in alone, for somebody who is about to sign in again: all that the account has on this
   * device stays.
   */
  readonly endSession = async (): Promise<void> => {
    const client = await this.#around.backend().catch(() => null);
    await this.#signOutLocally(client?.auth, false);
  };

  #user(): AccountUser | null {
    const { session, unreachableUser } = this.#state;
    return session?.user ?? unreachableUser;
  }

  async #forget(traces: readonly AccountTrace[], userId: string | null): Promise<void> {
    for (const trace of traces) {
      const patience = new AbortController();
      const forgetting = (async () => trace.forget(userId, patience.signal))().catch(
        () => undefined,
      );
      // Its code may have to come over a line that is dead.
      await withinMs(SESSION_REFRESH_WAIT_MS, forgetting, () => patience.abort());
    }
  }

  #follow(event: AuthChangeEvent, session: Session | null, classified: boolean): void {
    this.#around.noteAuthEvent(event, session);
    // A refresh that was under way must not bring back a session that is being given up.
    if (this.#signingOut && event === 'TOKEN_REFRESHED') return;
    const isOwnAct = this.#signingOut;
    if (event === 'SIGNED_OUT' || event === 'SIGNED_IN') this.#signingOut = false;
    const user = this.#user();
    const hasEnded = event === 'SIGNED_OUT';
    const end = () => this.#state.session || this.#follow(event, session, classified);
    // A new password ends all other sign-ins, but no chart under way: its page goes on as without a line.
    const isHeld = hasEnded && !isOwnAct && user !== null && this.#around.holds(user.id, end);
    const signedOut = hasEnded && !isHeld;
    if (signedOut) {
      const ofPage = this.#around.traces.filter(({ keptBy }) => keptBy === 'page');
      void this.#forget(ofPage, user?.id ?? null);
    }
    this.#set({
      session,
      unreachableUser: session || signedOut ? null : isHeld ? user : this.#state.unreachableUser,
      // "No session" at the start may only mean that the server is out of reach: wait to be sure.
      loading: this.#state.loading && !session && !signedOut && !classified,
    });
    this.#around.announce();
  }

  /** A server that is out of reach, or silent, cannot keep anybody signed in here. */
  async #signOutLocally(auth: SessionEvents | undefined, force: boolean): Promise<void> {
    this.#signingOut = true;
    const signOut = async (): Promise<'done' | 'failed'> => {
      // Its client first finishes what it has begun. On a dead line somebody else may be in by then.
      await auth?.initialize().catch(() => null);
      if (!this.#signingOut) return 'failed';
      const answer = await auth?.signOut({ scope: 'local' }).catch(() => null);
      return answer && !answer.error ? 'done' : 'failed';
    };
    if (!force && (await withinMs(SESSION_REFRESH_WAIT_MS, signOut(), () => 'failed')) === 'done') {
      return;
    }
    // Whoever looked at this page again meanwhile was told to be signed in.
    this.#signingOut = true;
    await this.#around.forgetStoredSession();
    this.#set(SIGNED_OUT);
    this.#around.announce();
    void signOut().then((end) =>
      end === 'failed' && this.#signingOut ? this.#around.forgetStoredSession() : undefined,
    );
  }

  #set(state: AuthState): void {
    this.#state = state;
    this.#listeners.tell();
  }
}
