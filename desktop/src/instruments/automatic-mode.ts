import type { NetworkLookResult } from '../../../src/instruments/feeds/feed-records.ts';
import { DetectionWatch, type WatchedKey } from './detection/detection-watch.ts';
import {
  type DetectedSource,
  type DetectionDeps,
  type DetectionPass,
  type DetectionScope,
  detect,
  fromSerial,
} from './detection/instrument-detect.ts';
import { type NetworkFinds, NetworkLook } from './detection/network-look.ts';
import { SecondLooks } from './detection/second-looks.ts';
import type { FeedLog } from './feed-log.ts';
import type { FeedMaker } from './feeds/feed-for.ts';
import { Alarm, systemTiming } from './feeds/timing.ts';
import { InstrumentRegistry } from './instrument-registry.ts';
import { type LiveOutput, LiveSources } from './live-sources.ts';
import type { FeedOutput } from './pinned-feed.ts';
import type { ChooserEvent } from './position-chooser.ts';
import type { StoredInstrumentMode } from './records/instrument-mode.ts';

export interface AutomaticSurroundings {
  /** What detection looks at. */
  machine: Omit<DetectionDeps, 'excluded' | 'live'>;
  watchedKeys: readonly WatchedKey[];
  feedFor: FeedMaker;
  output: FeedOutput & Pick<LiveOutput, 'onUnused'>;
  log(line: string): void;
}

/** Finds the boat's instruments by itself, and reads the best of them while the feed is held. */
export class AutomaticMode {
  readonly #around: AutomaticSurroundings;
  readonly #mode: () => StoredInstrumentMode;
  readonly #live: LiveSources;
  readonly #watch: DetectionWatch;
  readonly #networkLook = new NetworkLook(() => this.#lookOnNetwork());
  readonly #delay = new Alarm(systemTiming);
  /** Scopes to detect once the pass under way is over. */
  readonly #waiting = new Set<DetectionScope>();
  #isDetecting = false;
  readonly #secondLooks = new SecondLooks((id) => this.#lookOnceMore(id));
  /** Devices that are being looked at once more: other passes leave them alone. */
  readonly #lookedAt = new Set<string>();
  /** Every pass under way, and what cuts them short. */
  readonly #passes = new Set<Promise<unknown>>();
  #cut = new AbortController();

  readonly registry = new InstrumentRegistry();

  constructor(around: AutomaticSurroundings, mode: () => StoredInstrumentMode, log: FeedLog) {
    this.#around = around;
    this.#mode = mode;
    this.registry.remember(this.#kept(mode().remembered));
    this.#live = new LiveSources({
      registry: this.registry,
      feedFor: around.feedFor,
      picked: () => mode().picked,
      output: {
        onLines: around.output.onLines,
        onUnused: around.output.onUnused,
        onStatus: (status) => {
          around.output.onStatus(status);
          log.next('automatic', status);
        },
        onChoice: (event) => around.log(`automatic: ${this.#describeChoice(event)}`),
      },
    });
    this.#watch = new DetectionWatch(around.watchedKeys, (scopes) => void this.#detect(scopes));
  }

  get status() {
    return this.#live.status;
  }

  get counters() {
    return this.#live.counters;
  }

  /** Begins to look for instruments, after a while at launch. */
  enter(delayMs: number): void {
    this.#delay.set(delayMs, () => this.#watch.start());
  }

  /** Settles when nothing that automatic mode opened is open any more. */
  async leave(): Promise<void> {
    this.#delay.cancel();
    this.#watch.stop();
    this.#secondLooks.stop();
    this.#live.stop();
    this.#waiting.clear();
    this.#cut.abort();
    await Promise.allSettled(this.#passes);
    this.#cut = new AbortController();
  }

  start(): void {
    this.#live.start();
  }

  stop(): void {
    this.#live.stop();
  }

  /** The user has picked, let go of, excluded or put back sources. */
  followChoices(): void {
    const { excluded, remembered } = this.#mode();
    for (const id of excluded) this.registry.forget(id);
    this.registry.remember(this.#kept(remembered));
    this.#live.sync();
    this.#planSecondLooks();
  }

  /** Detects plugged-in instruments again, when automatic mode does that at all. */
  lookAgain(): void {
    this.#watch.lookAgain();
  }

  /** Looks on the network once, in any mode; fails when that fails. */
  lookOnNetwork(): Promise<NetworkLookResult> {
    return this.#networkLook.look();
  }

  /** One pass at a time; what is asked for meanwhile comes after it. */
  async #detect(scopes: ReadonlySet<DetectionScope>): Promise<void> {
    for (const scope of scopes) this.#waiting.add(scope);
    if (this.#isDetecting) return;
    this.#isDetecting = true;
    while (this.#waiting.size > 0) {
      const asked = new Set(this.#waiting);
      this.#waiting.clear();
      const { signal } = this.#cut;
      try {
        const pass = await this.#runPass(asked);
        if (signal.aborted) continue;
        this.#take(pass);
        const identified = pass.sources.filter(({ state }) => state === 'identified').length;
        const result = `${identified} identified of ${pass.sources.length}`;
        this.#around.log(`detection ${[...asked].join('+')}: ${result}`);
      } catch (error) {
        this.#around.log(`detection failed: ${error instanceof Error ? error.name : 'error'}`);
      }
    }
    this.#isDetecting = false;
  }

  async #lookOnNetwork(): Promise<NetworkFinds> {
    // A gateway that is being read may refuse a second connection, so it counts as found.
    const inUse = [...this.#live.openIds].filter((id) => /^(tcp|udp):/.test(id));
    const { isWhole, ...pass } = await this.#runPass(new Set(['network']));
    this.#take(pass);
    const others = pass.sources.filter(
      ({ id, state }) => state === 'identified' && !inUse.includes(id),
    );
    const found = inUse.length + others.length;
    this.#around.log(`look on the network (pressed): ${found} found`);
    return { found, isWhole };
  }

  /** Looks at one device again, beside other passes, so that newly plugged ones need not wait. */
  async #lookOnceMore(id: string): Promise<void> {
    const where = this.registry.get(id)?.where;
    // The pass under way looks at this device, too.
    if (where === undefined || this.#isDetecting) return;
    const { signal } = this.#cut;
    this.#lookedAt.add(id);
    const probe = await this.#followed(this.#around.machine.probeSerial(where, signal, true));
    this.#lookedAt.delete(id);
    if (signal.aborted || probe.state === 'readHere' || !this.registry.get(id)) return;
    this.#takeAlone(fromSerial(where, probe));
    if (probe.state === 'identified')
      this.#around.log('detection: a device that could not be read speaks now');
  }

  #runPass(scopes: ReadonlySet<DetectionScope>): Promise<DetectionPass> {
    const deps = {
      ...this.#around.machine,
      onIdentified: (source: DetectedSource) => this.#takeAlone(source),
      excluded: new Set(this.#mode().excluded),
      live: new Set([...this.#live.heldIds, ...this.#lookedAt]),
    };
    return this.#followed(detect(scopes, deps, this.#cut.signal));
  }

  async #followed<Result>(pass: Promise<Result>): Promise<Result> {
    this.#passes.add(pass);
    try {
      return await pass;
    } finally {
      this.#passes.delete(pass);
    }
  }

  /** Takes in one source and leaves all that is known of others. */
  #takeAlone(source: DetectedSource): void {
    this.#take({ scope: new Set(), sources: [source], held: new Set() });
  }

  #take(pass: Parameters<InstrumentRegistry['apply']>[0]): void {
    const { picked, remembered } = this.#mode();
    const sources = this.#kept(pass.sources);
    this.registry.apply({ ...pass, sources, held: new Set([...pass.held, ...picked]) });
    this.registry.remember(this.#kept(remembered));
    this.#live.sync();
    this.#planSecondLooks();
  }

  /** Without what the user has left out, perhaps while a pass was under way. */
  #kept<Source extends { id: string }>(sources: readonly Source[]): Source[] {
    const { excluded } = this.#mode();
    return sources.filter(({ id }) => !excluded.includes(id));
  }

  /** In the other modes, a look on the network leaves the ports alone. */
  #planSecondLooks(): void {
    if (this.#mode().mode === 'automatic')
      this.#secondLooks.follow(this.registry.snapshot().sources);
  }

  #describeChoice(event: ChooserEvent): string {
    const why = 'why' in event ? ` (${event.why})` : '';
    const to = 'to' in event ? (this.registry.get(event.to)?.transport ?? '?') : 'nothing';
    return `${event.kind}${why} → ${to}`;
  }
}
