import { goneMeanwhile } from '../../../src/lib/dropped-failures.ts';
import { Listeners } from '../../../src/lib/listeners.ts';
import { describeCause, describeHostState, type HostState, type StopReason } from './host-state.ts';
import { type HubIdentity, withPort } from './hub-identity.ts';
import type { AdvertLoss, HubAdvertiser } from './networks/hub-advert.ts';
import type { FirewallVerdict } from './system/firewall-verdict.ts';
import type { HubFirewall } from './system/hub-win-host.ts';

const ADVERTISER_RESTART_MS = 2000;
const LISTEN_AGAIN_MS = 1000;

export interface RunningServer {
  /** The one that the system gave. */
  port: number;
  /** The addresses at which it listens now. */
  served(): readonly string[];
  /** Goes on at these addresses, as far as it can. Phones at those that stay notice nothing. */
  serveOn(addresses: readonly string[]): Promise<void>;
  close(): Promise<void>;
}

export interface LifecycleDependencies {
  /** Null where no firewall stands in the way. */
  firewall: HubFirewall | null;
  advertiser: HubAdvertiser;
  networks: {
    subscribe(listener: (addresses: readonly string[]) => void): () => void;
    current(): readonly string[];
  };
  server: {
    start(identity: HubIdentity, addresses: readonly string[]): Promise<RunningServer>;
  };
  identities: {
    load(): HubIdentity;
    save(identity: HubIdentity): void;
  };
  setTimer?(action: () => void, ms: number): void;
  log(line: string): void;
}

/** Turns the boat's server on and off, one step after another. */
export class HostLifecycle {
  readonly #given: LifecycleDependencies;
  readonly #listeners = new Listeners<HostState>();
  #state: HostState = { phase: 'off' };
  #lastStep: Promise<void> = Promise.resolve();
  #running: RunningServer | null = null;
  #endNetworks: (() => void) | null = null;
  #endLosses: (() => void) | null = null;
  /** A lost announcement is restarted once each time the Host is turned on. */
  #hasRestarted = false;
  /** Networks may still start the server. */
  #isActive = false;
  #listensAgain = false;

  constructor(given: LifecycleDependencies) {
    this.#given = given;
  }

  get state(): HostState {
    return this.#state;
  }

  readonly subscribe = this.#listeners.add;

  turnOn(): Promise<void> {
    return this.#step(async () => {
      const { phase } = this.#state;
      if (phase !== 'off' && phase !== 'stopped') return;
      this.#hasRestarted = false;
      this.#isActive = true;
      const { firewall, identities } = this.#given;
      const { port } = identities.load();
      if (!firewall) return this.#startOnNetworks();
      this.#set({ phase: 'checking-firewall' });
      const verdict = await firewall.verdict(port);
      if (verdict === 'blocked') this.#set({ phase: 'explain-block' });
      else await this.#goOnAfter(verdict, firewall, port);
    });
  }

  /** What the captain answers when a rule of the firewall blocks the server. */
  removeBlock(): Promise<void> {
    return this.#step(async () => {
      const { firewall, identities } = this.#given;
      if (this.#state.phase !== 'explain-block' || !firewall) return;
      const { port } = identities.load();
      this.#set({ phase: 'asking', prompt: 'remove-block' });
      const removal = await firewall.removeBlockRules(port);
      if (removal.outcome === 'unsupported') {
        return this.#stop({ why: 'unsupported', rules: removal.rules });
      }
      if (removal.outcome === 'cancelled' || removal.outcome === 'failed') {
        return this.#stop({ why: removal.outcome });
      }
      const verdict = removal.after ?? (await firewall.verdict(port));
      if (verdict === 'blocked') await this.#stop({ why: 'still-blocked' });
      else await this.#goOnAfter(verdict, firewall, port);
    });
  }

  turnOff(): Promise<void> {
    return this.#step(async () => {
      this.#isActive = false;
      await this.#tearDown();
      this.#set({ phase: 'off' });
    });
  }

  async #goOnAfter(
    verdict: Exclude<FirewallVerdict, 'blocked'>,
    firewall: HubFirewall,
    port: number,
  ): Promise<void> {
    if (verdict === 'managed' || verdict === 'all-inbound-blocked') {
      return this.#stop({ why: verdict });
    }
    if (verdict === 'needs-rule') {
      this.#set({ phase: 'asking', prompt: 'add-rule' });
      const answer = await firewall.addRule(port);
      if (answer !== 'added') return this.#stop({ why: answer });
    }
    await this.#startOnNetworks();
  }

  async #startOnNetworks(): Promise<void> {
    const { networks, advertiser } = this.#given;
    this.#endNetworks ??= networks.subscribe((addresses) => {
      void this.#step(() => this.#serveOn(addresses));
    });
    this.#endLosses ??= advertiser.onGone((loss) => {
      void this.#step(async () => this.#announcementLost(loss));
    });
    await this.#serveOn(networks.current());
  }

  async #serveOn(addresses: readonly string[]): Promise<void> {
    if (!this.#isActive) return;
    if (addresses.length === 0) await this.#closeServer();
    else if (this.#running) await this.#running.serveOn(addresses);
    else this.#running = await this.#startServer(addresses);
    if (!this.#isActive) return;
    const served = this.#running?.served() ?? [];
    if (served.length < addresses.length) this.#listenAgain();
    const { phase } = this.#state;
    const before = phase === 'serving' ? this.#state.addresses : [];
    if (served.length === 0) {
      if (phase === 'waiting-for-network') return;
      await this.#given.advertiser.withdraw().catch(goneMeanwhile);
      this.#set({ phase: 'waiting-for-network' });
    } else if (served.join() !== before.join()) {
      const { port } = this.#running!;
      this.#set({ phase: 'serving', addresses: served, port, advertising: 'on' });
      await this.#advertise().catch((cause) => this.#setAdvertising('failed', cause));
    }
  }

  /** The system lets nobody listen at a new IPv6 address before it knows that it is free. */
  #listenAgain(): void {
    if (this.#listensAgain) return;
    this.#listensAgain = true;
    this.#after(LISTEN_AGAIN_MS, () => {
      this.#listensAgain = false;
      return this.#serveOn(this.#given.networks.current());
    });
  }

  /** Null when the server had to stop instead. */
  async #startServer(addresses: readonly string[]): Promise<RunningServer | null> {
    const { server, identities, firewall } = this.#given;
    const identity = identities.load();
    try {
      return await server.start(identity, addresses);
    } catch (failure) {
      if (!isPortTaken(failure)) throw failure;
    }
    const moved = await server.start(withPort(identity, 0), addresses);
    identities.save(withPort(identity, moved.port));
    const verdict = firewall ? await firewall.verdict(moved.port) : 'off';
    if (verdict === 'allowed' || verdict === 'off') return moved;
    await moved.close();
    await this.#stop({ why: 'port-moved', port: moved.port });
    return null;
  }

  #announcementLost(loss: AdvertLoss): void {
    if (this.#state.phase !== 'serving') return;
    if (loss === 'denied' || this.#hasRestarted) {
      this.#setAdvertising(loss === 'denied' ? 'denied' : 'failed');
      return;
    }
    this.#hasRestarted = true;
    this.#setAdvertising('restarting');
    this.#after(ADVERTISER_RESTART_MS, () => this.#restartAdvertiser());
  }

  #after(ms: number, step: () => Promise<void>): void {
    const setTimer = this.#given.setTimer ?? ((action, ms) => setTimeout(action, ms).unref());
    setTimer(() => void this.#step(step), ms);
  }

  async #restartAdvertiser(): Promise<void> {
    if (this.#state.phase !== 'serving' || this.#state.advertising !== 'restarting') return;
    try {
      await this.#advertise();
      this.#setAdvertising('on');
    } catch (cause) {
      this.#setAdvertising('failed', cause);
    }
  }

  async #advertise(): Promise<void> {
    if (this.#state.phase !== 'serving') return;
    const { port, addresses } = this.#state;
    const { advertiser, identities } = this.#given;
    const { hubId, name } = identities.load();
    await advertiser.advertise({ port, addresses, hubId, name });
  }

  #setAdvertising(advertising: 'on' | 'restarting' | 'failed' | 'denied', cause?: unknown): void {
    if (this.#state.phase === 'serving') this.#set({ ...this.#state, advertising }, cause);
  }

  async #stop(reason: StopReason, cause?: unknown): Promise<void> {
    this.#isActive = false;
    await this.#tearDown();
    this.#set({ phase: 'stopped', reason }, cause);
  }

  async #tearDown(): Promise<void> {
    this.#endNetworks?.();
    this.#endLosses?.();
    this.#endNetworks = null;
    this.#endLosses = null;
    await this.#given.advertiser.withdraw().catch(goneMeanwhile);
    await this.#closeServer();
  }

  async #closeServer(): Promise<void> {
    const running = this.#running;
    this.#running = null;
    await running?.close().catch(goneMeanwhile);
  }

  /** Steps never overlap. One that fails stops the server. */
  #step(action: () => Promise<void>): Promise<void> {
    const stepped = this.#lastStep
      .then(action)
      .catch((cause) => this.#stop({ why: 'error' }, cause))
      // The state says it; what else fails while stopping must not hold the next step.
      .catch(() => {});
    this.#lastStep = stepped;
    return stepped;
  }

  #set(state: HostState, cause?: unknown): void {
    this.#state = state;
    const because = cause === undefined ? '' : ` — ${describeCause(cause)}`;
    try {
      this.#given.log(`${describeHostState(state)}${because}`);
    } catch {
      // A full disk must not stop the boat's server.
    }
    this.#listeners.tell(state);
  }
}

const isPortTaken = (failure: unknown): boolean =>
  failure instanceof Error && 'code' in failure && failure.code === 'EADDRINUSE';
