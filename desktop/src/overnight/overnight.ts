import type {
  OvernightGrant,
  OvernightGrantAnswer,
} from '../../../src/desktop-bridge/overnight-grants.ts';
import { isWaiting, type NightWindow } from '../../../src/desktop-bridge/overnight-jobs.ts';
import { elapsedMs } from '../../../src/lib/elapsed.ts';
import { tellsFullDisk } from '../../../src/lib/tells-full-disk.ts';
import { isRecord, listOf } from '../../../src/lib/unknown-values.ts';
import type { DesktopFiles } from '../chart-store/files.ts';
import {
  type Conditions,
  holdFor,
  holdsPartial,
  type InterruptionCause,
  isJob,
  isValidWindow,
  type JobEvent,
  jobId,
  type NetworkReading,
  newJob,
  nextRunnable,
  OFFLINE_READING,
  type OvernightHold,
  type OvernightJob,
  reduceJob,
  reviveJob,
} from './overnight-gate.ts';
import type { NetworkCostReading } from './overnight-network.ts';
import { type TransferOrder, type TransferOutcome, transferBundle } from './overnight-transfer.ts';
import { RetryTimes } from './retry-times.ts';

/** Everything that the queue touches. */
export interface OvernightDeps {
  files: TransferOrder['files'] & Pick<DesktopFiles, 'partialSize' | 'truncatePartial'>;
  fetch: typeof fetch;
  power: { isOnBattery(): Promise<boolean> };
  network: { isOnline(): boolean; cost(): Promise<NetworkCostReading> };
  /** Returns the function that lets the machine sleep again. */
  keepAwake(): () => void;
  store: { load(): Promise<unknown>; save(state: OvernightQueueFile): Promise<void> };
  /** Asks the chart page for a download. */
  grant(job: OvernightJob): Promise<OvernightGrantAnswer>;
  acceptsUrl(url: string): boolean;
  notify(snapshot: OvernightSnapshot): void;
  now(): number;
  stallMs?: number;
}

export interface OvernightQueueFile {
  version: 1;
  window: NightWindow | null;
  jobs: readonly OvernightJob[];
}

export interface OvernightSnapshot extends Conditions {
  jobs: readonly OvernightJob[];
  hold: OvernightHold | null;
  /** A chart page is there that can ask for packs. */
  appAttached: boolean;
}

interface ActiveTransfer {
  id: string;
  controller: AbortController;
  /** What stopped it. */
  why: InterruptionCause | null;
  done: Promise<void>;
}

const POLL_MS = 15_000;
const COST_TTL_MS = 300_000;
/** Addresses of packs are good for a little longer. */
const URL_REUSE_MS = 720_000;
const UNCLEAN_TRIM_BYTES = 1_048_576;
const PUSH_EVERY_MS = 500;
const SAVE_EVERY_MS = 10_000;
/** Timers that are due are found so much after their time. */
const LATE_MS = 5;

const NOT_REACHED = 'Could not reach ZAVO to start the download; trying again shortly.';
const NOT_ACCEPTED = 'The download link was not one this app accepts.';

/**
 * Downloads chart packs when nothing speaks against it, one at a time. Every change is one step, and
 * steps never overlap; each ends by looking at what is to be done now.
 */
export class OvernightQueue {
  readonly #deps: OvernightDeps;
  readonly #retries: RetryTimes;
  #jobs: readonly OvernightJob[] = [];
  #window: NightWindow | null = null;
  // Nothing runs before the first reading.
  #onBattery = true;
  #network: NetworkReading = OFFLINE_READING;
  #costReadAt = 0;
  #appAttached = false;
  #isSuspended = false;
  #isDisposed = false;
  #active: ActiveTransfer | null = null;
  readonly #urls = new Map<string, { url: string; at: number }>();
  #lastStep: Promise<unknown> = Promise.resolve();
  #poll: NodeJS.Timeout | undefined;
  #wake: NodeJS.Timeout | undefined;
  #pushedAt = 0;
  #savedAt = 0;

  constructor(deps: OvernightDeps) {
    this.#deps = deps;
    this.#retries = new RetryTimes(deps.now);
  }

  snapshot(): OvernightSnapshot {
    return {
      ...this.#conditions,
      jobs: this.#jobs,
      hold: this.#hold,
      appAttached: this.#appAttached,
    };
  }

  /** Packs whose parts are still needed. */
  keepPaths(): string[] {
    return this.#jobs.filter(holdsPartial).flatMap(({ path }) => path ?? []);
  }

  start(): Promise<OvernightSnapshot> {
    return this.#step(async () => {
      const state = await this.#deps.store.load();
      if (isRecord(state)) {
        const now = this.#deps.now();
        this.#window = isValidWindow(state.window) ? state.window : null;
        this.#jobs = listOf(state.jobs)
          .filter(isJob)
          .map((job) => reviveJob(job, now));
      }
      await this.#readConditions({ forced: true });
    });
  }

  dispose(): void {
    this.#isDisposed = true;
    clearInterval(this.#poll);
    clearTimeout(this.#wake);
    // Without a cause the job stays at work in the saved state, and is revived from there.
    this.#active?.controller.abort();
  }

  enqueue(order: Pick<OvernightJob, 'userId' | 'bundle' | 'format'>): Promise<OvernightSnapshot> {
    return this.#step(() => {
      const id = jobId(order.userId, order.bundle);
      const known = this.#job(id);
      if (known && known.phase !== 'verified' && known.phase !== 'failed') {
        if (known.phase === 'paused') this.#apply(id, { type: 'resume' });
        return;
      }
      const fresh = newJob(order, this.#deps.now());
      this.#retries.forget(id);
      this.#jobs = known
        ? this.#jobs.map((job) => (job === known ? fresh : job))
        : [...this.#jobs, fresh];
    });
  }

  pause(id: string): Promise<OvernightSnapshot> {
    return this.#step(() => {
      const job = this.#job(id);
      if (this.#active?.id === id) void this.#stop('user');
      else if (job && isWaiting(job)) {
        this.#replace({ ...job, phase: 'paused', updatedAt: this.#deps.now() });
      }
    });
  }

  resume(id: string): Promise<OvernightSnapshot> {
    return this.#step(() => {
      this.#retries.forget(id);
      this.#apply(id, { type: 'resume' });
    });
  }

  cancel(id: string): Promise<OvernightSnapshot> {
    return this.#step(async () => {
      if (this.#active?.id === id) await this.#stop('user');
      this.#jobs = this.#jobs.filter((job) => job.id !== id);
      this.#urls.delete(id);
      this.#retries.forget(id);
    });
  }

  setWindow(window: NightWindow | null): Promise<OvernightSnapshot> {
    return this.#step(() => {
      this.#window = isValidWindow(window) ? window : null;
    });
  }

  /** The page has checked a download. */
  settle(id: string, ok: boolean, note: string | null): Promise<OvernightSnapshot> {
    return this.#step(() => {
      this.#apply(id, { type: 'settled', ok, note });
      if (!ok) this.#urls.delete(id);
    });
  }

  setAppAttached(isAttached: boolean): Promise<OvernightSnapshot> {
    return this.#step(() => {
      this.#appAttached = isAttached;
      if (!isAttached) return;
      const updatedAt = this.#deps.now();
      this.#jobs = this.#jobs.map((job) =>
        job.phase === 'waiting-app' ? { ...job, phase: 'queued', updatedAt } : job,
      );
    });
  }

  refresh(): Promise<OvernightSnapshot> {
    return this.#step(() => this.#readConditions({ forced: true }));
  }

  suspend(): Promise<OvernightSnapshot> {
    return this.#step(async () => {
      this.#isSuspended = true;
      await this.#stop('suspend');
    });
  }

  wakeUp(): Promise<OvernightSnapshot> {
    return this.#step(() => {
      this.#isSuspended = false;
      return this.#readConditions({ forced: true });
    });
  }

  get #conditions(): Conditions {
    return { onBattery: this.#onBattery, network: this.#network, window: this.#window };
  }

  get #hold(): OvernightHold | null {
    return holdFor(this.#conditions, this.#deps.now());
  }

  #job(id: string): OvernightJob | null {
    return this.#jobs.find((job) => job.id === id) ?? null;
  }

  #replace(next: OvernightJob): void {
    this.#jobs = this.#jobs.map((job) => (job.id === next.id ? next : job));
  }

  #apply(id: string, event: JobEvent): void {
    const job = this.#job(id);
    if (job) this.#replace(reduceJob(job, event, this.#deps.now()));
  }

  /** Ends the transfer under way; settles when it has ended. */
  #stop(why: InterruptionCause): Promise<void> {
    const active = this.#active;
    if (!active) return Promise.resolve();
    active.why ??= why;
    active.controller.abort();
    return active.done;
  }

  #step(work: () => void | Promise<void>): Promise<OvernightSnapshot> {
    const step = this.#lastStep.then(async () => {
      if (!this.#isDisposed) {
        await work();
        await this.#evaluate();
      }
      return this.snapshot();
    });
    this.#lastStep = step.catch(() => undefined);
    return step;
  }

  async #readConditions({ forced = false } = {}): Promise<void> {
    const { power, network, now } = this.#deps;
    this.#onBattery = await power.isOnBattery();
    if (!network.isOnline()) {
      this.#network = OFFLINE_READING;
      return;
    }
    const isFresh = this.#network.online && elapsedMs(this.#costReadAt, now()) < COST_TTL_MS;
    if (isFresh && !forced) return;
    const cost = await network.cost().catch(() => OFFLINE_READING);
    this.#network = { ...cost, online: true };
    this.#costReadAt = now();
  }

  async #evaluate(): Promise<void> {
    const hold = this.#hold;
    if (hold && this.#active && this.#active.why === null) void this.#stop(hold);
    for (const { id } of this.#jobs) this.#apply(id, { type: 'conditions', hold });
    if (!hold && !this.#active && !this.#isSuspended) await this.#beginNext();
    this.#schedule();
    await this.#save();
    this.#push();
  }

  /** A job whose user isn't there lets those of others go first. */
  async #beginNext(): Promise<void> {
    const absent = new Set<string>();
    for (;;) {
      const next = nextRunnable(
        this.#jobs.filter(({ id, userId }) => this.#retries.isDue(id) && !absent.has(userId)),
      );
      if (!next) return;
      await this.#begin(next);
      if (this.#job(next.id)?.phase !== 'waiting-app') return;
      absent.add(next.userId);
    }
  }

  async #begin(job: OvernightJob): Promise<void> {
    const { id, bundle } = job;
    const answer = this.#rememberedGrant(job) ?? (await this.#ask(job));
    if (answer.kind === 'no-app') return this.#apply(id, { type: 'no-app' });
    if (answer.kind === 'refused') return this.#apply(id, { type: 'failed', note: answer.note });
    if (answer.kind === 'unreachable') {
      this.#retries.backOff(id);
      return this.#apply(id, { type: 'deferred', note: NOT_REACHED });
    }
    const { url, grant } = answer;
    const isSound =
      this.#deps.acceptsUrl(url) && isPackPathFor(bundle, grant.path) && grant.bytes > 0;
    if (!isSound) return this.#apply(id, { type: 'failed', note: NOT_ACCEPTED });
    // An address ages from its first grant, not from its last use.
    if (this.#urls.get(id)?.url !== url) this.#urls.set(id, { url, at: this.#deps.now() });

    await this.#readConditions();
    const hold = this.#hold;
    if (hold) return this.#apply(id, { type: 'conditions', hold });
    const resumeFrom = grant.resumeFrom > 0 ? await this.#partToTrust(job, grant.path) : 0;
    this.#apply(id, { type: 'granted', grant: { ...grant, resumeFrom } });
    this.#run(id, url, { ...grant, resumeFrom });
  }

  #rememberedGrant({ id, buildId, path, expectedBytes: bytes }: OvernightJob) {
    const remembered = this.#urls.get(id);
    if (!remembered || !buildId || !path) return null;
    const { url, at } = remembered;
    if (this.#deps.now() - at >= URL_REUSE_MS) return null;
    // Whatever is on disk.
    const grant = { buildId, path, bytes, sha256: null, resumeFrom: 1 };
    return { kind: 'granted', url, grant } as const;
  }

  async #ask(job: OvernightJob): Promise<OvernightGrantAnswer> {
    if (!this.#appAttached) return { kind: 'no-app' };
    return this.#deps.grant(job).catch(() => ({ kind: 'no-app' }));
  }

  /** Where the part ends; what a crash or a power cut may have torn is cut off first. */
  async #partToTrust(job: OvernightJob, path: string): Promise<number> {
    const { files } = this.#deps;
    const size = async (otherwise: number) => {
      const answer = await files.partialSize(path);
      return answer.status === 'ok' ? answer.value : otherwise;
    };
    if (job.unclean) {
      const sound = Math.min(job.bytesOnDisk, await size(job.bytesOnDisk)) - UNCLEAN_TRIM_BYTES;
      const cut = await files.truncatePartial(path, Math.max(0, sound));
      const { unclean: _, ...clean } = this.#job(job.id) ?? job;
      this.#replace(cut.status === 'ok' ? { ...clean, bytesOnDisk: cut.value } : clean);
    }
    return size(0);
  }

  #run(id: string, url: string, grant: OvernightGrant): void {
    const { files, fetch: request, stallMs, keepAwake } = this.#deps;
    const controller = new AbortController();
    const { path, resumeFrom, bytes: expectedBytes } = grant;
    const sleepAgain = keepAwake();
    const transfer = transferBundle({
      url,
      path,
      resumeFrom,
      expectedBytes,
      files,
      stallMs,
      fetch: request,
      signal: controller.signal,
      onProgress: (bytesOnDisk) => this.#progress(id, bytesOnDisk),
    }).catch(
      (failure: unknown): TransferOutcome => ({
        kind: 'refused',
        message: String(failure),
        bytesOnDisk: 0,
      }),
    );
    const active: ActiveTransfer = { id, controller, why: null, done: Promise.resolve() };
    active.done = transfer.then((outcome) => {
      sleepAgain();
      void this.#step(() => {
        this.#active = null;
        this.#apply(id, this.#outcomeEvent(id, outcome, active.why));
      });
    });
    this.#active = active;
  }

  #outcomeEvent(id: string, outcome: TransferOutcome, why: InterruptionCause | null): JobEvent {
    const { bytesOnDisk } = outcome;
    if (outcome.kind === 'complete') {
      this.#retries.forget(id);
      return { type: 'transferred', bytesOnDisk };
    }
    if (outcome.kind === 'refused') {
      this.#urls.delete(id);
      const why = tellsFullDisk(outcome.message) ? 'the disk is full' : outcome.message;
      return { type: 'failed', note: `The download stopped: ${why}.` };
    }
    const cause = outcome.cause === 'signal' ? (why ?? 'network') : outcome.cause;
    if (cause === 'expired') this.#urls.delete(id);
    if (cause === 'stall' || cause === 'network' || cause === 'expired') {
      this.#retries.backOff(id, { isFirstFree: cause === 'expired' });
    } else this.#retries.forget(id);
    return { type: 'interrupted', why: cause, bytesOnDisk };
  }

  #progress(id: string, bytesOnDisk: number): void {
    this.#apply(id, { type: 'progress', bytesOnDisk });
    const now = this.#deps.now();
    if (elapsedMs(this.#pushedAt, now) >= PUSH_EVERY_MS) {
      this.#pushedAt = now;
      this.#push();
    }
    if (elapsedMs(this.#savedAt, now) >= SAVE_EVERY_MS) {
      this.#savedAt = now;
      void this.#save();
    }
  }

  #schedule(): void {
    const isPending = this.#jobs.some((job) => isWaiting(job) || job.phase === 'downloading');
    clearTimeout(this.#wake);
    if (this.#isDisposed || !isPending) {
      clearInterval(this.#poll);
      this.#poll = undefined;
      return;
    }
    this.#poll ??= setInterval(
      () => void this.#step(() => this.#readConditions()).catch(() => undefined),
      POLL_MS,
    ).unref();
    const waitMs = this.#retries.untilNextMs();
    if (waitMs === null) return;
    this.#wake = setTimeout(() => void this.#step(() => {}), waitMs + LATE_MS).unref();
  }

  /** A state that can't be saved is written with the next change. */
  #save(): Promise<void> {
    const state = { version: 1, window: this.#window, jobs: this.#jobs } as const;
    return this.#deps.store.save(state).catch(() => undefined);
  }

  #push(): void {
    this.#deps.notify(this.snapshot());
  }
}

/** Packs of a bundle lie in its own folder; a page can't have anything else written. */
export function isPackPathFor(bundle: string, path: string): boolean {
  const [, folder] = /^packs\/([\w-]+)\/[\w.-]+\.(?:pmtiles|mbtiles)$/.exec(path) ?? [];
  return folder === bundle && !path.includes('..');
}
