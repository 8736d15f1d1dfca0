import { createSocket, type Socket as UdpSocket } from 'node:dgram';
import { setMaxListeners } from 'node:events';
import { connect, type Socket } from 'node:net';
import { networkInterfaces } from 'node:os';
import type {
  DiscoveryCandidate,
  DiscoveryResult,
} from '../../../../src/instruments/feeds/feed-records.ts';
import { Alarm, systemTiming, type Timing } from '../feeds/timing.ts';
import { dialableAnnounced, type NetworkInterfaces, onLocalLink, ownAddresses } from '../ipv4.ts';
import { hearAnnouncements } from './announcements.ts';
import { sniff } from './gateway-sniff.ts';
import { type AnnouncedService, collectServices, decodeResponse } from './mdns-query.ts';
import {
  compareCandidates,
  DISCOVERY_PORTS,
  type SearchedNetwork,
  type SearchTarget,
  searchedNetworks,
  sweepTargets,
} from './nmea-discovery-plan.ts';
import { checkPort } from './port-check.ts';

const NMEA_SERVICE = '_nmea-0183._tcp.local';
const DISCOVERY_SERVICE_TYPES = [
  '_signalk-ws._tcp.local',
  '_signalk-http._tcp.local',
  NMEA_SERVICE,
];

export const DISCOVERY_TUNING = {
  concurrency: 256,
  connectTimeoutMs: 800,
  sampleMs: 3000,
  sampleMaxLines: 64,
  sampleMaxBytes: 16_384,
  searchLimitMs: 12_000,
  announceListenMs: 3000,
  announceRepeatMs: 1000,
  /** A refusal faster than this comes from this machine. */
  refusedFastMs: 50,
  maxCandidates: 64,
  /** Answers that are read, of one sender and of all; a boat's devices need a few. */
  maxAnswersPerSender: 32,
  maxAnswers: 512,
  /** Services that one sender can announce. */
  maxAnnouncedPerSender: 16,
};

export interface SearchSurroundings extends Timing {
  networkInterfaces(): NetworkInterfaces;
  connect(host: string, port: number): Socket;
  createUdp(): UdpSocket;
  announceTo?: { address: string; port: number };
  /** The raw sample of every TCP candidate that is kept. */
  onSample(host: string, port: number, raw: string): void;
  ports: readonly number[];
  tuning: typeof DISCOVERY_TUNING;
  queryId: number;
}

/**
 * Looks once over the boat's networks for instruments: dials their usual ports on every host, and
 * asks for announced services. It never fails.
 */
export class InstrumentSearch {
  readonly #around: SearchSurroundings;
  readonly #interfaces: NetworkInterfaces;
  readonly #networks: readonly SearchedNetwork[];
  /** All targets by host and port, also those already checked. */
  readonly #targets = new Map<string, SearchTarget>();
  readonly #queue: SearchTarget[] = [];
  readonly #candidates = new Map<string, DiscoveryCandidate>();
  readonly #counts = {
    checked: 0,
    notChecked: 0,
    refusedByThisMachine: 0,
    announcementsDropped: 0,
    candidatesDropped: 0,
  };
  readonly #checks = new Set<Promise<void>>();
  /** The announcements that were read, also by sender. */
  readonly #answers = { total: 0, of: new Map<string, number>() };
  /** What each sender has added to the targets and the candidates. */
  readonly #announced = new Map<string, number>();
  #startedAt = 0;
  #isListening = true;
  /** Ends every check that is under way. */
  readonly #cut = new AbortController();
  #endWith: (ended: DiscoveryResult['ended']) => void = () => {};
  #result: Promise<DiscoveryResult> | null = null;

  constructor(around: Partial<SearchSurroundings> = {}) {
    this.#around = {
      ...systemTiming,
      // Only how long things took matters here, whatever is done to the machine's clock.
      now: () => performance.now(),
      networkInterfaces,
      connect: (host, port) => connect({ host, port }),
      createUdp: () => createSocket('udp4'),
      onSample: () => {},
      ports: DISCOVERY_PORTS,
      tuning: DISCOVERY_TUNING,
      queryId: Math.floor(Math.random() * 65_535),
      ...around,
    };
    // Every check under way listens to the signal, so no number of listeners is a leak.
    setMaxListeners(0, this.#cut.signal);
    this.#interfaces = this.#around.networkInterfaces();
    this.#networks = searchedNetworks(this.#interfaces);
  }

  /** A search runs once: another call answers the same result. */
  run(): Promise<DiscoveryResult> {
    this.#result ??= this.#search();
    return this.#result;
  }

  /** Ends a running search; it answers what it has found. */
  stop(): void {
    this.#endWith('stopped');
  }

  async #search(): Promise<DiscoveryResult> {
    const { tuning, now } = this.#around;
    this.#startedAt = now();
    const limit = new Alarm(this.#around);
    const ended = new Promise<DiscoveryResult['ended']>((resolve) => {
      this.#endWith = resolve;
    });
    limit.set(tuning.searchLimitMs, () => this.#endWith('timeLimit'));
    for (const target of sweepTargets(this.#networks, this.#around.ports)) this.#add(target);
    this.#hear();
    this.#startChecks();

    const how = await ended;
    limit.cancel();
    this.#counts.notChecked += this.#queue.splice(0).length;
    this.#cut.abort();
    await Promise.all(this.#checks);
    return {
      networks: this.#networks.map(({ interfaceName, cidr }) => ({ interfaceName, cidr })),
      candidates: [...this.#candidates.values()].sort(compareCandidates),
      ...this.#counts,
      durationMs: Math.round(now() - this.#startedAt),
      ended: how,
    };
  }

  #add(target: SearchTarget): void {
    const key = `${target.host}:${target.port}`;
    const known = this.#targets.get(key);
    if (known) known.announcedAs ??= target.announcedAs;
    else {
      this.#targets.set(key, target);
      this.#queue.push(target);
    }
  }

  #startChecks(): void {
    while (this.#checks.size < this.#around.tuning.concurrency) {
      const target = this.#queue.shift();
      if (!target) break;
      const check = this.#check(target).finally(() => {
        this.#checks.delete(check);
        this.#startChecks();
      });
      this.#checks.add(check);
    }
    if (this.#checks.size === 0 && !this.#isListening) this.#endWith('complete');
  }

  async #check(target: SearchTarget): Promise<void> {
    const { host, port } = target;
    const check = await checkPort(this.#around, target, this.#cut.signal);
    if (!check.isConnected && this.#cut.signal.aborted) {
      this.#counts.notChecked++;
      return;
    }
    this.#counts.checked++;
    if (check.isRefusedHere) this.#counts.refusedByThisMachine++;
    // What can't be kept isn't read: one machine can answer for every address.
    if (!check.isConnected || !this.#hasRoom()) return;
    const { notNmea, bytes, raw } = check;
    const lines = check.lines.map(({ at, line }) => ({
      at: Math.round(at - this.#startedAt),
      line,
    }));
    const { found, announcedAs } = target;
    const { protocol } = sniff(raw);
    const isKept = this.#keep({
      kind: 'tcp',
      host,
      port,
      found,
      announcedAs,
      lines,
      notNmea,
      bytes,
      protocol,
    });
    if (isKept) this.#around.onSample(host, port, raw);
  }

  #keep(candidate: DiscoveryCandidate): boolean {
    const key = `${candidate.kind} ${candidate.host}:${candidate.port}`;
    if (this.#candidates.has(key) || !this.#hasRoom()) return false;
    this.#candidates.set(key, candidate);
    return true;
  }

  /** For one more candidate; notes the one that has none. */
  #hasRoom(): boolean {
    const isFull = this.#candidates.size >= this.#around.tuning.maxCandidates;
    if (isFull) this.#counts.candidatesDropped++;
    return !isFull;
  }

  #hear(): void {
    const { queryId: id, tuning } = this.#around;
    const around = {
      ...this.#around,
      networks: this.#networks,
      listenMs: tuning.announceListenMs,
      repeatMs: tuning.announceRepeatMs,
    };
    const onAnswer = (packet: Uint8Array, sender: string) => {
      const isRead = this.#admits(sender) && onLocalLink(sender, this.#interfaces);
      const answer = isRead ? decodeResponse(packet) : null;
      if (answer?.id !== id) this.#counts.announcementsDropped++;
      else {
        for (const service of collectServices(answer.records, DISCOVERY_SERVICE_TYPES))
          this.#take(service, sender);
        this.#startChecks();
      }
    };
    const question = { id, services: DISCOVERY_SERVICE_TYPES };
    void hearAnnouncements(around, question, onAnswer, this.#cut.signal).then(() => {
      this.#isListening = false;
      this.#startChecks();
    });
  }

  /** Limits what one sender may announce, so that a faulty one can't hold up the search. */
  #admits(sender: string): boolean {
    const { maxAnswers, maxAnswersPerSender } = this.#around.tuning;
    const before = this.#answers.of.get(sender) ?? 0;
    if (this.#answers.total >= maxAnswers || before >= maxAnswersPerSender) return false;
    this.#answers.total++;
    this.#answers.of.set(sender, before + 1);
    return true;
  }

  #take(service: AnnouncedService, sender: string): void {
    const address = service.addresses.find(dialableAnnounced);
    const known = this.#targets.size + this.#candidates.size;
    const announced = this.#announced.get(sender) ?? 0;
    if (!address || announced >= this.#around.tuning.maxAnnouncedPerSender) {
      this.#counts.announcementsDropped++;
      return;
    }
    const host = ownAddresses(this.#interfaces).includes(address) ? '127.0.0.1' : address;
    this.#note(service, host);
    if (this.#targets.size + this.#candidates.size > known)
      this.#announced.set(sender, announced + 1);
  }

  #note({ type, instance, port, txt }: AnnouncedService, host: string): void {
    if (type === NMEA_SERVICE) {
      this.#add({ host, port, found: 'announced', announcedAs: instance || type });
      return;
    }
    const mmsi = txt.get('vmmsi') ?? '';
    const software = [txt.get('swname'), txt.get('swvers')].filter(Boolean).join(' ').slice(0, 63);
    this.#keep({
      kind: 'signalk',
      host,
      port,
      announcedAs: instance,
      vesselName: txt.get('vname') || null,
      vesselMmsi: /^\d{9}$/.test(mmsi) ? mmsi : null,
      software: txt.get('swname') ? software : null,
    });
  }
}
