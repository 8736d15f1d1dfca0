import { elapsedMs } from '../../../../src/lib/elapsed.ts';
import { Listeners } from '../../../../src/lib/listeners.ts';
import { b64url } from '../hub-encoding.ts';
import { bareAddress, type InterfaceAddress, isNetworkAddress, onSubnet } from './hub-addresses.ts';
import {
  type ApprovalRow,
  type ApprovalsFile,
  approvalRows,
  defaultLabel,
  forget,
  type NetworkApproval,
  newApprovalFile,
  recognise,
  remember,
  subnetOf,
} from './hub-net-approval.ts';
import type { LinkKind, NetworkIdentity, NetworkWatch } from './network-identity.ts';

const WATCH = {
  tickMs: 1000,
  routerWaitMs: 10_000,
  fullReadMs: 30_000,
  /** A Wi-Fi may break off for a moment. */
  graceMs: 10_000,
} as const;
const ID_BYTES = 9;

/** A question to the captain: may the boat's server be reached on this network? */
export interface ServeRequest {
  id: string;
  interface: string;
  link: LinkKind;
  router: string | null;
  ssid: string | null;
  open: boolean | null;
  /** The network can be told again, so the answer can hold for the next time. */
  rememberable: boolean;
  suggestedLabel: string;
}

export type ServeAnswer =
  { serve: 'no' } | { serve: 'once' } | { serve: 'remember'; label: string };

type Watched =
  | {
      kind: 'approved';
      identity: NetworkIdentity;
      remembered: NetworkApproval | null;
      /** Since when the interface has been on no network. */
      goneAt?: number | undefined;
    }
  | { kind: 'waiting'; identity: NetworkIdentity; since: number }
  | { kind: 'asking'; identity: NetworkIdentity; request: ServeRequest }
  | { kind: 'declined'; identity: NetworkIdentity };

export interface ApprovedNetworksDependencies {
  watch: NetworkWatch;
  loadApprovals(): ApprovalsFile | null;
  saveApprovals(file: ApprovalsFile): void;
  randomBytes(count: number): Uint8Array;
  now(): number;
  setInterval(action: () => void, ms: number): unknown;
  clearInterval(timer: unknown): void;
}

/** Knows on which networks the boat's server may be reached now, and asks about the others. */
export class ApprovedNetworks {
  readonly #given: ApprovedNetworksDependencies;
  readonly #listeners = new Set<(addresses: readonly string[]) => void>();
  readonly #requestListeners = new Listeners<readonly ServeRequest[]>();
  readonly #watched = new Map<string, Watched>();
  #file: ApprovalsFile | null = null;
  #served: readonly string[] = [];
  #emittedRequests = '';
  #running: { timer: unknown; endChanges?: () => void } | null = null;
  #isTicking = false;
  #reading: Promise<void> | null = null;
  #wantsAnotherRead = false;
  #addressKey: string | null = null;
  #readAt = Number.NEGATIVE_INFINITY;

  constructor(given: ApprovedNetworksDependencies) {
    this.#given = given;
  }

  /** The addresses to serve on, sorted. */
  current(): readonly string[] {
    return this.#served;
  }

  /** The networks are watched while anybody listens. */
  subscribe(listener: (addresses: readonly string[]) => void): () => void {
    const own = (addresses: readonly string[]) => listener(addresses);
    this.#listeners.add(own);
    if (this.#listeners.size === 1) this.#start();
    return () => {
      if (this.#listeners.delete(own) && this.#listeners.size === 0) this.#stop();
    };
  }

  /** Whether whoever calls there comes from the network that was approved for it. */
  peerAllowed(remote: string, local: string): boolean {
    const here = bareAddress(local);
    for (const entry of this.#watched.values()) {
      if (entry.kind !== 'approved' || entry.goneAt !== undefined) continue;
      const served = networkAddresses(entry.identity).find(({ address }) => address === here);
      if (served) return onSubnet(bareAddress(remote), served);
    }
    return false;
  }

  requests(): ServeRequest[] {
    return [...this.#watched.values()].flatMap((entry) =>
      entry.kind === 'asking' ? [entry.request] : [],
    );
  }

  readonly onRequests = this.#requestListeners.add;

  answer(requestId: string, answer: ServeAnswer): void {
    for (const [name, entry] of this.#watched) {
      if (entry.kind !== 'asking' || entry.request.id !== requestId) continue;
      this.#watched.set(name, this.#answered(entry, answer));
      this.#publish();
      return;
    }
  }

  /** The captain may have thought again about a network that he declined. */
  askAgain(): void {
    for (const [name, { kind, identity }] of this.#watched) {
      if (kind === 'declined') this.#watched.set(name, this.#judge(identity));
    }
    this.#publish();
  }

  rows(): ApprovalRow[] {
    return approvalRows(this.#approvals());
  }

  forget(id: string): void {
    this.#save(forget(this.#approvals(), id));
    for (const [name, entry] of this.#watched) {
      if (entry.kind === 'approved' && entry.remembered?.id === id) {
        this.#watched.set(name, this.#judge(entry.identity));
      }
    }
    this.#publish();
  }

  #answered(entry: Watched & { kind: 'asking' }, answer: ServeAnswer): Watched {
    const { identity, request } = entry;
    if (answer.serve === 'no') return { kind: 'declined', identity };
    if (answer.serve === 'once' || !request.rememberable) {
      return { kind: 'approved', identity, remembered: null };
    }
    const { now } = this.#given;
    this.#save(remember(this.#approvals(), identity, answer.label, now(), this.#newId()));
    const recognised = recognise(this.#approvals(), identity);
    const remembered = recognised.kind === 'approved' ? recognised.approval : null;
    return { kind: 'approved', identity, remembered };
  }

  #start(): void {
    const { watch, setInterval } = this.#given;
    this.#running = {
      endChanges: watch.onChange?.(() => void this.#read()),
      timer: setInterval(() => void this.#tick(), WATCH.tickMs),
    };
    void this.#read();
  }

  #stop(): void {
    this.#given.clearInterval(this.#running?.timer);
    this.#running?.endChanges?.();
    this.#running = null;
    this.#watched.clear();
    this.#addressKey = null;
    this.#served = [];
    this.#emitRequests();
  }

  async #tick(): Promise<void> {
    if (this.#isTicking) return;
    this.#isTicking = true;
    try {
      if (await this.#isReadDue()) await this.#read();
    } finally {
      this.#isTicking = false;
    }
  }

  async #isReadDue(): Promise<boolean> {
    const { watch, now } = this.#given;
    const sinceRead = now() - this.#readAt;
    // A clock that was set back would hold the next read off for as long.
    const isLate = sinceRead >= WATCH.fullReadMs || sinceRead < 0;
    let isDue = watch.readEveryTick || isLate || this.#addressKeyNow() !== this.#addressKey;
    for (const entry of [...this.#watched.values()]) {
      isDue ||= goneAtOf(entry) !== undefined;
      const { router, routerMac, interface: name } = entry.identity;
      const isWatched =
        entry.kind === 'waiting' ||
        isUnsure(entry) ||
        (entry.kind === 'approved' && routerMac !== null);
      if (router === null || !isWatched) continue;
      const answer = await watch.routerMac(name, router).catch(() => null);
      const hasWaited = entry.kind === 'waiting' && now() - entry.since >= WATCH.routerWaitMs;
      isDue ||= (answer !== null && answer !== routerMac) || hasWaited;
    }
    return isDue;
  }

  /** One read at a time; whoever asks meanwhile gets one more after it. */
  #read(): Promise<void> {
    if (this.#reading) {
      this.#wantsAnotherRead = true;
      return this.#reading;
    }
    this.#reading = this.#readAll().finally(() => {
      this.#reading = null;
    });
    return this.#reading;
  }

  async #readAll(): Promise<void> {
    do {
      this.#wantsAnotherRead = false;
      this.#addressKey = this.#addressKeyNow();
      this.#readAt = this.#given.now();
      // What can't be read hasn't changed; the next tick looks again.
      const identities = await this.#given.watch.read().catch(() => null);
      if (identities && this.#running) this.#apply(identities);
    } while (this.#wantsAnotherRead && this.#running);
  }

  #addressKeyNow(): string {
    const interfaces = this.#given.watch.addresses();
    const keys = interfaces.map(({ name, addresses }) => `${name}=${keyOf(addresses)}`);
    return keys.sort().join(';');
  }

  #apply(identities: readonly NetworkIdentity[]): void {
    const usable = identities.filter((identity) => networkAddresses(identity).length > 0);
    for (const identity of usable) {
      const entry = this.#watched.get(identity.interface);
      this.#watched.set(identity.interface, this.#next(entry, identity));
    }
    const names = new Set(usable.map(({ interface: name }) => name));
    for (const [name, entry] of this.#watched) {
      if (names.has(name)) continue;
      if (entry.kind !== 'approved' || this.#graceIsOver(entry)) this.#watched.delete(name);
      else this.#watched.set(name, { ...entry, goneAt: entry.goneAt ?? this.#given.now() });
    }
    this.#publish();
  }

  #graceIsOver(entry: Watched): boolean {
    const goneAt = goneAtOf(entry);
    return goneAt !== undefined && elapsedMs(goneAt, this.#given.now()) >= WATCH.graceMs;
  }

  #next(entry: Watched | undefined, identity: NetworkIdentity): Watched {
    const isComingBack = entry && goneAtOf(entry) !== undefined && !this.#graceIsOver(entry);
    // The way to the router is known a moment after the addresses.
    if (isComingBack && identity.router === null && entry.identity.router !== null) return entry;
    if (!entry || hasMoved(entry.identity, identity)) return this.#judge(identity);
    if (entry.kind === 'waiting') {
      const hasWaited = this.#given.now() - entry.since >= WATCH.routerWaitMs;
      if (identity.routerMac !== null || hasWaited) return this.#judge(identity, true);
    }
    // On a boat whose router starts last, the network that was approved long ago.
    if (isUnsure(entry) && identity.routerMac !== null) return this.#judge(identity, true);
    // A look that misses a detail for a moment doesn't take it away.
    const routerMac = identity.routerMac ?? entry.identity.routerMac;
    const ssid = identity.ssid ?? entry.identity.ssid;
    const router = identity.router ?? entry.identity.router;
    const seen = { ...entry, identity: { ...identity, router, routerMac, ssid } };
    return seen.kind === 'approved' ? { ...seen, goneAt: undefined } : seen;
  }

  #judge(identity: NetworkIdentity, hasWaited = false): Watched {
    const recognised = recognise(this.#approvals(), identity);
    if (recognised.kind === 'approved') {
      return { kind: 'approved', identity, remembered: recognised.approval };
    }
    if (recognised.kind === 'unrecognisable' && recognised.why === 'no-mac' && !hasWaited) {
      return { kind: 'waiting', identity, since: this.#given.now() };
    }
    const request: ServeRequest = {
      id: this.#newId(),
      interface: identity.interface,
      link: identity.link,
      router: identity.router,
      ssid: identity.ssid,
      open: identity.open,
      rememberable: recognised.kind === 'new',
      suggestedLabel: defaultLabel(identity),
    };
    return { kind: 'asking', identity, request };
  }

  #publish(): void {
    const served = [...this.#watched.values()]
      .filter(({ kind }) => kind === 'approved')
      .flatMap(({ identity }) => networkAddresses(identity).map(({ address }) => address))
      .sort();
    if (served.join() !== this.#served.join()) {
      this.#served = served;
      for (const listener of [...this.#listeners]) listener(served);
    }
    this.#emitRequests();
  }

  #emitRequests(): void {
    const requests = this.requests();
    const ids = requests.map(({ id }) => id).join();
    if (ids === this.#emittedRequests) return;
    this.#emittedRequests = ids;
    this.#requestListeners.tell(requests);
  }

  #approvals(): ApprovalsFile {
    this.#file ??= this.#given.loadApprovals();
    return this.#file ?? this.#save(newApprovalFile(this.#given.randomBytes));
  }

  #save(file: ApprovalsFile): ApprovalsFile {
    this.#file = file;
    this.#given.saveApprovals(file);
    return file;
  }

  #newId(): string {
    return b64url(this.#given.randomBytes(ID_BYTES));
  }
}

const goneAtOf = (entry: Watched): number | undefined =>
  entry.kind === 'approved' ? entry.goneAt : undefined;

const networkAddresses = ({ addresses }: NetworkIdentity): InterfaceAddress[] =>
  addresses.filter(({ address }) => isNetworkAddress(address));

const keyOf = (addresses: readonly InterfaceAddress[]): string =>
  addresses
    .map(({ address, prefix }) => `${address}/${prefix}`)
    .sort()
    .join();

const isIpv4 = ({ address }: InterfaceAddress): boolean => !address.includes(':');

/**
 * Whether the interface is on another network now, as far as both looks can tell. Where there was no
 * router, one is a sign of another network: many give the same addresses.
 */
function hasMoved(before: NetworkIdentity, now: NetworkIdentity): boolean {
  const differs = (one: string | null, other: string | null) =>
    one !== null && other !== null && one !== other;
  return (
    subnetOf(before) !== subnetOf(now) ||
    (now.router !== null && before.router !== now.router) ||
    keyOf(before.addresses.filter(isIpv4)) !== keyOf(now.addresses.filter(isIpv4)) ||
    differs(before.ssid, now.ssid) ||
    differs(before.routerMac, now.routerMac)
  );
}

/** The captain is asked because the router hasn't shown itself. */
const isUnsure = ({ kind, identity }: Watched): boolean =>
  kind === 'asking' && identity.routerMac === null;
