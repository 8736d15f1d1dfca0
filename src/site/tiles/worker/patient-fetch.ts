/** Waits before the first and the second retry. */
const RETRY_BACKOFF_MS = [500, 2_000];
const MAX_RETRY_DELAY_MS = 10_000;
const MAX_CONCURRENT_RETRIES = 6;
const MAX_QUEUED_RETRIES = 32;
/** A random share, so that tiles that failed together don't come back together. */
const JITTER = 0.25;
/** When nothing has come for so long, the connection is dead. */
const SILENCE_MS = 30_000;
const SILENCE_CHECK_MS = 5_000;

type Outcome = { answer: Response } | { failure: unknown };

/**
 * Fetches tiles, and fetches again what failed in passing. The result is what a single fetch would
 * have given, only later and less often a failure. An outage never makes more than a few tiles wait.
 */
export class PatientFetch {
  readonly #fetch: typeof fetch;
  #slotsInUse = 0;
  readonly #queue: (() => void)[] = [];
  /** When a byte of any tile last arrived. */
  #heardAt = 0;

  constructor(fetcher: typeof fetch) {
    this.#fetch = fetcher;
  }

  async fetch(request: Request): Promise<Response> {
    let hasSlot = false;
    let last: Outcome;
    try {
      for (let attempt = 0; ; attempt += 1) {
        last = await this.#once(request);
        if ('answer' in last && !isPassing(last.answer)) break;
        const backoff = RETRY_BACKOFF_MS[attempt];
        if (backoff === undefined) break;
        hasSlot ||= await this.#takeSlot();
        if (!hasSlot) break;
        const asked = 'answer' in last ? retryAfterMs(last.answer) : 0;
        await sleep(withJitter(Math.max(backoff, asked)), request.signal);
        if (request.signal.aborted) break;
      }
    } finally {
      if (hasSlot) this.#freeSlot();
    }
    if ('answer' in last) return last.answer;
    throw last.failure;
  }

  async #once(request: Request): Promise<Outcome> {
    try {
      return { answer: await this.#fetchWhole(request) };
    } catch (failure) {
      // On a dead line the next try would take as long, and all that wait for their turn even longer.
      if (failure instanceof Error && /^(Abort|Timeout)Error$/.test(failure.name)) throw failure;
      return { failure };
    }
  }

  /**
   * Answers when the last byte is there, so that a tile that breaks off counts as failed. A dead
   * request is given up here, because not every browser tells the worker when the page gives it up.
   */
  async #fetchWhole(request: Request): Promise<Response> {
    const line = new AbortController();
    request.signal.addEventListener('abort', () => line.abort(request.signal.reason));
    let heardAt = performance.now();
    let hasBegun = false;
    const watch = setInterval(() => {
      // Before its answer begins, a tile may only be waiting for others to get through.
      const latest = hasBegun ? heardAt : Math.max(heardAt, this.#heardAt);
      if (performance.now() - latest < SILENCE_MS) return;
      line.abort(new DOMException('The tile service has fallen silent', 'TimeoutError'));
    }, SILENCE_CHECK_MS);
    try {
      const answer = await this.#fetch(request, { signal: line.signal });
      hasBegun = true;
      const body = answer.clone().body?.getReader();
      do {
        heardAt = performance.now();
        this.#heardAt = heardAt;
      } while (body && !(await body.read()).done);
      return answer;
    } finally {
      clearInterval(watch);
    }
  }

  async #takeSlot(): Promise<boolean> {
    if (this.#slotsInUse < MAX_CONCURRENT_RETRIES) {
      this.#slotsInUse += 1;
      return true;
    }
    if (this.#queue.length >= MAX_QUEUED_RETRIES) return false;
    await new Promise<void>((resolve) => this.#queue.push(resolve));
    return true;
  }

  /** The slot goes straight to the one that has waited longest. */
  #freeSlot(): void {
    const next = this.#queue.shift();
    if (next) next();
    else this.#slotsInUse -= 1;
  }
}

const isPassing = ({ status }: Response): boolean => status === 429 || status >= 500;

const withJitter = (ms: number): number => Math.round(ms * (1 + Math.random() * JITTER));

/** What the server asks for, in seconds or as a date; 0 when it asks for nothing. */
function retryAfterMs(answer: Response): number {
  const header = answer.headers.get('retry-after')?.trim();
  if (!header) return 0;
  const seconds = Number(header);
  const ms = Number.isNaN(seconds) ? Date.parse(header) - Date.now() : seconds * 1000;
  return Number.isNaN(ms) ? 0 : Math.min(Math.max(ms, 0), MAX_RETRY_DELAY_MS);
}

/** Ends early when the tile is no longer wanted. */
function sleep(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    if (signal.aborted) return resolve();
    const wake = () => {
      clearTimeout(timer);
      signal.removeEventListener('abort', wake);
      resolve();
    };
    const timer = setTimeout(wake, ms);
    signal.addEventListener('abort', wake);
  });
}
