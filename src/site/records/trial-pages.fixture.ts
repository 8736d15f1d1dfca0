import { vi } from 'vitest';

/** What pages of one browser share, for a test that plays several of them: locks, and channels that freeze. */

interface Request {
  name: string;
  signal?: AbortSignal | undefined;
  grant(): void;
  fail(failure: Error): void;
}

class TrialLocks {
  #held: Request[] = [];
  #waiting: Request[] = [];

  request(name: string, ...rest: [...LockOptions[], () => unknown]): Promise<unknown> {
    const work = rest.at(-1) as () => unknown;
    const { signal, steal } = rest.length > 1 ? (rest[0] as LockOptions) : {};
    return new Promise((resolve, reject) => {
      const request: Request = {
        name,
        signal,
        fail: reject,
        grant: () => {
          this.#held.push(request);
          void Promise.resolve()
            .then(work)
            .then(resolve, reject)
            .then(() => this.#free(request));
        },
      };
      const abort = () => new DOMException('This request was aborted', 'AbortError');
      signal?.addEventListener('abort', () => {
        this.#waiting = this.#waiting.filter((other) => other !== request);
        reject(abort());
      });
      const holder = this.#held.find((other) => other.name === name);
      if (holder && !steal) return this.#waiting.push(request);
      this.#held = this.#held.filter((other) => other !== holder);
      holder?.fail(abort());
      request.grant();
    });
  }

  query(): Promise<LockManagerSnapshot> {
    return Promise.resolve({ held: this.#held.map(({ name }) => ({ name })), pending: [] });
  }

  #free(request: Request): void {
    if (!this.#held.includes(request)) return;
    this.#held = this.#held.filter((other) => other !== request);
    const next = this.#waiting.find(({ name }) => name === request.name);
    this.#waiting = this.#waiting.filter((other) => other !== next);
    next?.grant();
  }
}

const channels = new Set<TrialChannel>();

class TrialChannel {
  onmessage: ((event: { data: unknown }) => void) | null = null;
  readonly name: string;
  /** What came while the page was frozen. */
  kept: unknown[] | null = null;

  constructor(name: string) {
    this.name = name;
    channels.add(this);
  }

  postMessage(data: unknown): void {
    if (!channels.has(this)) throw new DOMException('Channel is closed', 'InvalidStateError');
    const copy = structuredClone(data);
    for (const other of channels)
      if (other !== this && other.name === this.name) setTimeout(() => other.receive(copy));
  }

  receive(data: unknown): void {
    if (this.kept) this.kept.push(data);
    else if (channels.has(this)) this.onmessage?.({ data });
  }

  close(): void {
    channels.delete(this);
  }
}

/** From now on this test's modules find them in place of the platform's own. */
export function playPages(): void {
  channels.clear();
  vi.stubGlobal('navigator', { locks: new TrialLocks() });
  vi.stubGlobal('BroadcastChannel', TrialChannel);
}

/** Answers a function that freezes, or wakes, whatever listens once `open` has run. */
export function freezable(open: () => void): (isFrozen: boolean) => void {
  const before = new Set(channels);
  open();
  const own = [...channels].filter((channel) => !before.has(channel));
  return (isFrozen) => {
    for (const channel of own) {
      const kept = channel.kept ?? [];
      channel.kept = isFrozen ? kept : null;
      if (!isFrozen) for (const data of kept) channel.receive(data);
    }
  };
}
