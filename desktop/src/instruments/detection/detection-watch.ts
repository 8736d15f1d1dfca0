import { canLinks } from '../feeds/can-interfaces.ts';
import { enumerate } from '../feeds/serial-devices.ts';
import { pause, systemTiming, type Timing } from '../feeds/timing.ts';
import type { Platform } from '../records/nmea-device.ts';
import type { DetectionScope } from './instrument-detect.ts';

const POLL_MS = 2000;
/** There a program has to start for each list. */
const WINDOWS_SERIAL_POLL_MS = 5000;

export interface WatchedKey {
  scope: DetectionScope;
  everyMs: number;
  /** A text that changes when a device comes or goes. */
  read(): Promise<string>;
}

/** Asks for a detection at its start, and whenever something is plugged in or unplugged. */
export class DetectionWatch {
  readonly #keys: readonly WatchedKey[];
  readonly #onChange: (scopes: ReadonlySet<DetectionScope>) => void;
  readonly #timing: Timing;
  /** Present while the watch runs; a new start never meets the loops of the one before. */
  #run: AbortController | null = null;

  constructor(
    keys: readonly WatchedKey[],
    onChange: (scopes: ReadonlySet<DetectionScope>) => void,
    timing: Timing = systemTiming,
  ) {
    this.#keys = keys;
    this.#onChange = onChange;
    this.#timing = timing;
  }

  start(): void {
    if (this.#run) return;
    this.#run = new AbortController();
    void this.#watch(this.#run.signal);
  }

  stop(): void {
    this.#run?.abort();
    this.#run = null;
  }

  /** Asks for everything again; nothing when the watch doesn't run. */
  lookAgain(): void {
    if (this.#run) this.#onChange(new Set(this.#keys.map(({ scope }) => scope)));
  }

  async #watch(cut: AbortSignal): Promise<void> {
    const first = await Promise.all(this.#keys.map(readKey));
    if (cut.aborted) return;
    this.lookAgain();
    await Promise.all(this.#keys.map((key, index) => this.#poll(key, first[index]!, cut)));
  }

  async #poll(key: WatchedKey, first: string, cut: AbortSignal): Promise<void> {
    for (let last = first; ; ) {
      await pause(this.#timing, key.everyMs, cut);
      const next = cut.aborted ? last : await readKey(key);
      if (cut.aborted) return;
      if (next !== last) this.#onChange(new Set([key.scope]));
      last = next;
    }
  }
}

/** What can't be read hasn't changed; another look follows soon. */
const readKey = (key: WatchedKey): Promise<string> => key.read().catch(() => '');

/** What is watched on this system. */
export function watchedKeys(platform: Platform): WatchedKey[] {
  const serial: WatchedKey = {
    scope: 'serial',
    everyMs: platform === 'win32' ? WINDOWS_SERIAL_POLL_MS : POLL_MS,
    read: async () => keyOf((await enumerate(platform)).map(({ path }) => path)),
  };
  const can: WatchedKey = {
    scope: 'can',
    everyMs: POLL_MS,
    read: async () => {
      const links = platform === 'linux' ? await canLinks() : [];
      return keyOf(links.map(({ name, up }) => `${name}:${up ? 'up' : 'down'}`));
    },
  };
  return [can, serial];
}

const keyOf = (names: readonly string[]): string => [...names].sort().join(' ');
