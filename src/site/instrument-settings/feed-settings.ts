import {
  type BridgeResult,
  type NmeaBridge,
  offersAutomatic,
} from '../../desktop-bridge/desktop-bridge.ts';
import { asNmeaFeedStatus, asNmeaSource } from '../../instruments/feeds/feed-checks.ts';
import type {
  CanInterfaceInfo,
  InstrumentMode,
  NmeaFeedStatus,
  NmeaSource,
  SerialDeviceInfo,
} from '../../instruments/feeds/feed-records.ts';
import { asInstrumentMode, asNmeaCanInterfaces } from '../../instruments/feeds/inventory-checks.ts';
import {
  addressRefusalSentence,
  deviceRefusalSentence,
  interfaceRefusalSentence,
} from '../../instruments/feeds/nmea-words.ts';
import type { SignalKServer } from '../../instruments/signalk/address.ts';
import { createValueStore, type ValueStore } from '../../lib/value-store.ts';
import { answerOf, readBridgeDevices, readBridgeSource } from '../position/sources/core-feed.ts';
import { readPreference, writePreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { draftOf, EMPTY_DRAFT, type FeedDraft, type FeedKind, sourceOf } from './feed-draft.ts';

export interface FeedSettingsState {
  /** The kind that the fields are for. Choosing it changes nothing else. */
  kind: FeedKind;
  draft: FeedDraft;
  /** A server that the search has found, for its form. */
  found: SignalKServer | null;
  /** What the core process is set to read. */
  source: NmeaSource | null;
  /** Null until it is known. */
  mode: InstrumentMode | null;
  status: NmeaFeedStatus;
  problem: string | null;
  devices: readonly SerialDeviceInfo[];
  interfaces: readonly CanInterfaceInfo[];
}

type SentSource = NmeaSource | ReturnType<typeof sourceOf>;

/**
 * Where the boat's position comes from, as the user sets it. What the core process answers is what
 * counts; this page keeps a copy for its next start.
 */
export class FeedSettings {
  readonly #bridge: NmeaBridge;
  readonly #state: ValueStore<FeedSettingsState>;

  constructor(bridge: NmeaBridge) {
    this.#bridge = bridge;
    this.#state = createValueStore<FeedSettingsState>({
      kind: 'tcp',
      draft: EMPTY_DRAFT,
      found: null,
      mode: null,
      problem: null,
      source: readPreference(PREFERENCES.positionFeed),
      status: { kind: 'off' },
      devices: [],
      interfaces: [],
    });
  }

  readonly get = (): FeedSettingsState => this.#state.get();
  readonly subscribe = (listener: () => void): (() => void) => this.#state.subscribe(listener);

  /** Reads how things stand and follows the feed. Returns the end of that. */
  open(): () => void {
    const end = this.#bridge.subscribe((event) => {
      if (event.kind === 'status') this.#set({ status: asNmeaFeedStatus(event.status) });
    });
    void this.#readAll();
    return end;
  }

  choose(kind: FeedKind): void {
    this.#set({ kind, problem: null });
    if (kind === 'serial') void this.listDevices();
    if (kind === 'can') void this.listInterfaces();
  }

  edit(fields: Partial<FeedDraft>): void {
    this.#set({ draft: { ...this.get().draft, ...fields } });
  }

  /** Puts what the search has found into the fields. */
  fill(found: { kind: 'tcp' | 'signalk'; host: string; port: number }): void {
    const { kind, host, port } = found;
    this.#set({ kind, problem: null });
    if (kind === 'tcp') this.edit({ host, port: String(port) });
    else this.#set({ found: { host, port } });
  }

  async listDevices(): Promise<void> {
    this.#set({ devices: await readBridgeDevices(this.#bridge) });
  }

  async listInterfaces(): Promise<void> {
    this.#set({ interfaces: asNmeaCanInterfaces(await answerOf(this.#bridge.canInterfaces?.())) });
  }

  /** Reads from now on what the fields name. */
  async apply(): Promise<void> {
    const { kind, draft } = this.get();
    if (kind === 'automatic' || kind === 'signalk') return;
    this.#set({ problem: null });
    const problem = await this.#send(sourceOf(kind, draft));
    if (problem !== null) this.#set({ problem: refusalSentence(kind, problem) });
    if (isInUse(problem)) await answerOf(this.#bridge.start());
  }

  async clear(): Promise<void> {
    this.#set({ problem: null });
    const problem = await this.#send(null);
    if (problem !== null) this.#set({ problem: refusalSentence(this.get().kind, problem) });
    if (!isInUse(problem)) return;
    const { baud, preset } = this.get().draft;
    this.#set({ draft: { ...EMPTY_DRAFT, baud, preset } });
  }

  /** The page reads a Signal K server by itself. Answers what went wrong, or null. */
  async saveSignalK(server: SignalKServer | null): Promise<string | null> {
    const problem = await this.#send(server && { kind: 'signalk', ...server });
    return problem === null ? null : addressRefusalSentence(problem);
  }

  /** Reads only this one of the sources that were found. */
  async pin(source: NmeaSource): Promise<void> {
    this.#set({ problem: null });
    const problem = await this.#send(source);
    if (problem !== null) this.#set({ problem: refusalSentence(source.kind, problem) });
    if (!isInUse(problem)) return;
    this.#set({ kind: source.kind });
    await answerOf(this.#bridge.start());
  }

  takeMode(mode: InstrumentMode): void {
    this.#set({ mode });
    const isAutomatic = mode.mode === 'automatic';
    writePreference(PREFERENCES.automaticFeed, isAutomatic);
    if (isAutomatic) this.#use(null);
  }

  async #readAll(): Promise<void> {
    const [read, status, mode] = await Promise.all([
      readBridgeSource(this.#bridge),
      answerOf(this.#bridge.status()),
      answerOf(this.#bridge.mode?.()),
      this.listDevices(),
    ]);
    this.#set({ status: asNmeaFeedStatus(status) });
    // What could not be read is no reason to forget what the user chose.
    if (read.kind === 'read') {
      this.#use(read.source);
      if (read.source) {
        this.choose(read.source.kind);
        this.edit(draftOf(read.source));
      }
    }
    const known = asInstrumentMode(mode);
    if (!known) return;
    this.#set({ mode: known });
    writePreference(PREFERENCES.automaticFeed, known.mode === 'automatic');
    if (known.mode === 'automatic') this.choose('automatic');
  }

  /** Sets the source, or none. Answers the code of what went wrong, or null. */
  async #send(source: SentSource | null): Promise<string | null> {
    const answer = await this.#ask(source).catch(() => null);
    const problem = answer?.status === 'ok' ? null : (answer?.code ?? '');
    if (!isInUse(problem)) return problem;
    const taken = answer?.status === 'ok' ? answer.value : await answerOf(this.#bridge.source?.());
    this.#use(asNmeaSource(taken));
    // Whoever sets a source has made the choice himself: the core process has noted that too.
    if (source && offersAutomatic(this.#bridge)) {
      const { excluded = [], picked = [] } = this.get().mode ?? {};
      this.#set({ mode: { mode: 'pinned', excluded, picked } });
      writePreference(PREFERENCES.automaticFeed, false);
    }
    return problem;
  }

  #ask(source: SentSource | null): Promise<BridgeResult> {
    const { setSource, setEndpoint } = this.#bridge;
    if (setSource) return setSource(source);
    // An older application is offered addresses only.
    return setEndpoint(source && 'host' in source ? source : null);
  }

  #use(source: NmeaSource | null): void {
    this.#set({ source });
    writePreference(PREFERENCES.positionFeed, source);
  }

  #set(change: Partial<FeedSettingsState>): void {
    this.#state.set({ ...this.#state.get(), ...change });
  }
}

/** What can't be saved is read all the same, until the application ends. */
const isInUse = (problem: string | null): boolean => problem === null || problem === 'notSaved';

function refusalSentence(kind: FeedKind, code: string): string {
  if (kind === 'serial') return deviceRefusalSentence(code);
  return kind === 'can' ? interfaceRefusalSentence(code) : addressRefusalSentence(code);
}
