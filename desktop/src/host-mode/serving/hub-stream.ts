import type { WebSocket } from 'ws';
import { isRecord, listOf, membersOf, parseJson } from '../../../../src/lib/unknown-values.ts';
import type { DeviceRole } from '../pairing/paired-device.ts';
import { type PathValue, selfDelta, TRACK_PATH, type Update } from './hub-deltas.ts';
import { pathMatches } from './path-pattern.ts';

const MAX_INBOUND_MESSAGES_PER_S = 20;
const LONGEST_PATTERN = 256;
/** The most subscriptions that one device may have; further ones are ignored. */
const MOST_PATTERNS = 64;
/** The longest that a timer can wait. */
const LONGEST_PERIOD_MS = 2 ** 31 - 1;
const POSITION = 'navigation.position';

export interface Caller {
  role: DeviceRole;
  deviceId: string;
}

interface Held {
  source: string;
  at: number;
  value: unknown;
  dueAt: number;
}

export interface StreamSurroundings {
  self: string;
  /** The address of this computer that the device called. */
  at: string;
  now(): number;
  /** What a device gets at once when it asks for more. */
  latest(caller: Caller): { position: Update | null; state: Update };
}

/** What one device reads as it happens: the newest of each value, as often as the device wants it. */
export class StreamClient {
  readonly caller: Caller;
  readonly at: string;
  readonly #socket: WebSocket;
  readonly #around: StreamSurroundings;
  readonly #sentAt = new Map<string, number>();
  readonly #held = new Map<string, Held>();
  #patterns: { path: string; minPeriodMs: number }[] = [];
  #heldPosition: (Update & { dueAt: number }) | null = null;
  #timer: NodeJS.Timeout | undefined;
  #arrivals: number[] = [];
  #isAlive = true;

  constructor(socket: WebSocket, caller: Caller, around: StreamSurroundings) {
    this.caller = caller;
    this.#socket = socket;
    this.#around = around;
    this.at = around.at;
    socket.on('pong', () => {
      this.#isAlive = true;
    });
    socket.on('message', (data) => this.#hear(String(data)));
    socket.on('error', () => socket.terminate());
    socket.on('close', () => clearTimeout(this.#timer));
  }

  /** "*" with a period of 0 is everything, as it comes. */
  open({ wantsAll, wantsLatest }: { wantsAll: boolean; wantsLatest: boolean }): void {
    if (wantsAll) this.#patterns = [{ path: '*', minPeriodMs: 0 }];
    if (wantsAll && wantsLatest) this.#deliverLatest();
  }

  /** A position and what is said of it belong together: all of it is sent, or held. */
  deliverPosition(update: Update): void {
    this.#heldPosition = null;
    const values = this.#wanted(update.values);
    const lead = values.find(({ path }) => path === POSITION) ?? values[0];
    if (lead) {
      const dueAt = this.#dueAt(lead.path);
      if (dueAt <= this.#around.now()) this.#send({ ...update, values });
      else this.#heldPosition = { ...update, values, dueAt };
    }
    this.#schedule();
  }

  deliver({ source, at, values }: Update): void {
    const ready: PathValue[] = [];
    const now = this.#around.now();
    for (const { path, value } of this.#wanted(values)) {
      const dueAt = this.#dueAt(path);
      this.#held.delete(path);
      if (dueAt <= now) ready.push({ path, value });
      else this.#held.set(path, { source, at, value, dueAt });
    }
    this.#send({ source, at, values: ready });
    this.#schedule();
  }

  /** Never held back, so that no point is missing. */
  deliverTrack(update: Update): void {
    if (this.#periodOf(TRACK_PATH) !== null) this.#write(selfDelta(this.#around.self, update));
  }

  /** Ends a connection that no longer answers. */
  ping(): void {
    if (!this.#isAlive) {
      this.#socket.terminate();
      return;
    }
    this.#isAlive = false;
    this.#socket.ping();
  }

  close(code: number, reason: string): void {
    clearTimeout(this.#timer);
    this.#socket.close(code, reason);
  }

  greet(message: object): void {
    this.#write(message);
  }

  #hear(text: string): void {
    const now = this.#around.now();
    // A clock that was set back forgets what it counted.
    this.#arrivals = this.#arrivals.filter((at) => now - at < 1000 && at <= now);
    this.#arrivals.push(now);
    if (this.#arrivals.length > MAX_INBOUND_MESSAGES_PER_S) {
      this.close(1008, 'too many messages');
      return;
    }
    const message = parseJson(text);
    if (!isRecord(message)) return;
    const { put, context } = message;
    if (put !== undefined) {
      const requestId = typeof message.requestId === 'string' ? message.requestId : null;
      this.#write({ requestId, state: 'COMPLETED', statusCode: 405 });
      return;
    }
    if (![undefined, 'vessels.self', this.#around.self].includes(context as string)) return;
    for (const wish of listOf(message.unsubscribe)) this.#forget(membersOf(wish).path);
    if (!Array.isArray(message.subscribe)) return;
    for (const wish of message.subscribe) this.#add(membersOf(wish));
    this.#deliverLatest();
  }

  #add({ path, minPeriod }: Readonly<Record<string, unknown>>): void {
    const isWish = typeof path === 'string' && path.length <= LONGEST_PATTERN;
    if (!isWish || this.#patterns.length >= MOST_PATTERNS) return;
    const period = typeof minPeriod === 'number' && minPeriod > 0 ? minPeriod : 0;
    this.#patterns.push({ path, minPeriodMs: Math.min(period, LONGEST_PERIOD_MS) });
  }

  #forget(path: unknown): void {
    this.#patterns = this.#patterns.filter((pattern) => path !== '*' && pattern.path !== path);
  }

  #deliverLatest(): void {
    const { position, state } = this.#around.latest(this.caller);
    if (position) this.deliverPosition(position);
    this.deliver(state);
  }

  /** Null for a path that the device doesn't want. */
  #periodOf(path: string): number | null {
    const periods = this.#patterns
      .filter((pattern) => pathMatches(pattern.path, path))
      .map(({ minPeriodMs }) => minPeriodMs);
    return periods.length > 0 ? Math.min(...periods) : null;
  }

  #wanted(values: readonly PathValue[]): PathValue[] {
    return values.filter(({ path }) => this.#periodOf(path) !== null);
  }

  #dueAt(path: string): number {
    const sentAt = this.#sentAt.get(path) ?? Number.NEGATIVE_INFINITY;
    // After the clock was set back, the time of the last message lies ahead.
    return sentAt > this.#around.now() ? 0 : sentAt + (this.#periodOf(path) ?? 0);
  }

  #schedule(): void {
    clearTimeout(this.#timer);
    const dues = [...this.#held.values(), ...(this.#heldPosition ? [this.#heldPosition] : [])];
    if (dues.length === 0) return;
    const next = Math.min(...dues.map(({ dueAt }) => dueAt));
    const wait = Math.min(Math.max(0, next - this.#around.now()), LONGEST_PERIOD_MS);
    this.#timer = setTimeout(() => this.#flushHeld(), wait).unref();
  }

  #flushHeld(): void {
    const now = this.#around.now();
    const position = this.#heldPosition;
    if (position && position.dueAt <= now) {
      this.#heldPosition = null;
      this.#send({ ...position, values: this.#wanted(position.values) });
    }
    const groups = new Map<string, Update & { values: PathValue[] }>();
    for (const [path, { source, at, value, dueAt }] of this.#held) {
      if (dueAt > now) continue;
      this.#held.delete(path);
      if (this.#periodOf(path) === null) continue;
      const key = `${source} ${at}`;
      const group = groups.get(key) ?? { source, at, values: [] };
      group.values.push({ path, value });
      groups.set(key, group);
    }
    for (const group of groups.values()) this.#send(group);
    this.#schedule();
  }

  #send(update: Update): void {
    if (update.values.length === 0) return;
    for (const { path } of update.values) this.#sentAt.set(path, this.#around.now());
    this.#write(selfDelta(this.#around.self, update));
  }

  #write(message: object): void {
    if (this.#socket.readyState === this.#socket.OPEN) this.#socket.send(JSON.stringify(message));
  }
}
