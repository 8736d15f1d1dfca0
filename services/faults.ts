import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';

/** What goes wrong with the next requests that match; the parts may be combined. */
export interface Fault {
  /** Start of the path with its query, as `/rest/v1/profiles`; `*` stands for any run of characters. */
  path: string;
  method?: string;
  /** How many requests it strikes; 1 when left out. */
  times: number;
  delayMs?: number;
  status?: number;
  headers?: Record<string, string>;
  body?: unknown;
  /** The connection breaks after so many bytes of the body; 0 gives no answer at all. */
  cutAfterBytes?: number;
}

/** An order of one service's own. What it returns is the answer; a thrown `RangeError` is a 400. */
export type OwnOrder = (input: Record<string, unknown>) => unknown;

const CONTROL = '/__control/';
const LONGEST_ORDER_BYTES = 1_000_000;
const MOST_FAULTS = 1_000;

/**
 * Faults on demand, for tests and for trying the application by hand. Orders are POSTed as JSON:
 * `/__control/fault` takes a `Fault`, `/__control/clear` ends them all, and each service adds its own.
 */
export class Faults {
  #faults: { fault: Fault; matches: RegExp; left: number }[] = [];
  readonly #orders: Map<string, OwnOrder>;
  readonly #pageOrigins: readonly string[];

  constructor(
    options: { orders?: Record<string, OwnOrder>; pageOrigins?: readonly string[] } = {},
  ) {
    this.#orders = new Map(Object.entries(options.orders ?? {}));
    this.#pageOrigins = options.pageOrigins ?? [];
  }

  /** True when the request has been answered here; the service then leaves it alone. */
  async handle(req: IncomingMessage, res: ServerResponse): Promise<boolean> {
    const url = req.url ?? '/';
    if (url.startsWith(CONTROL)) {
      await this.#control(req, res, url.slice(CONTROL.length).split('?')[0] ?? '');
      return true;
    }
    // A browser's preflight isn't the request that the order speaks of.
    if (this.#faults.length === 0 || req.method === 'OPTIONS') return false;
    const struck = this.#faults.find(
      ({ fault, matches }) => matches.test(url) && (fault.method ?? req.method) === req.method,
    );
    if (!struck) return false;
    struck.left -= 1;
    if (struck.left <= 0) this.#faults = this.#faults.filter((each) => each !== struck);
    return strike(struck.fault, req, res);
  }

  add(fault: Fault): void {
    if (this.#faults.length >= MOST_FAULTS) throw new RangeError('too many faults are waiting');
    this.#faults.push({ fault, matches: patternOf(fault.path), left: fault.times });
  }

  clear(): void {
    this.#faults = [];
  }

  async #control(req: IncomingMessage, res: ServerResponse, name: string): Promise<void> {
    const origin = req.headers.origin;
    if (!isLoopback(req.socket.remoteAddress)) {
      return answer(res, 403, { error: 'orders are taken from this machine only' });
    }
    if (origin !== undefined && !this.#pageOrigins.includes(origin)) {
      return answer(res, 403, { error: 'a web page may not give orders' });
    }
    if (req.method !== 'POST') return answer(res, 405, { error: 'orders are POSTed as JSON' });
    try {
      const input = await readOrder(req);
      const own = this.#orders.get(name);
      if (own) return answer(res, 200, (await own(input)) ?? { ok: true });
      if (name === 'clear') this.clear();
      else if (name === 'fault') this.add(readFault(input));
      else return answer(res, 404, { error: `there is no order "${name}"` });
      answer(res, 200, { ok: true });
    } catch (error) {
      if (!(error instanceof RangeError)) throw error;
      answer(res, 400, { error: error.message });
    }
  }
}

async function strike(fault: Fault, req: IncomingMessage, res: ServerResponse): Promise<boolean> {
  if (fault.delayMs) await sleep(fault.delayMs);
  if (fault.cutAfterBytes === 0) {
    req.socket.destroy();
    return true;
  }
  if (fault.cutAfterBytes !== undefined) cutAfter(res, fault.cutAfterBytes);
  if (fault.status === undefined) return false;
  // The page must be able to read the failure, as it could read the service's own.
  const origin = req.headers.origin;
  if (origin) {
    res.setHeader('access-control-allow-origin', origin);
    res.setHeader('access-control-expose-headers', '*, retry-after');
    res.setHeader('vary', 'origin');
  }
  for (const [name, value] of Object.entries(fault.headers ?? {})) res.setHeader(name, value);
  req.resume();
  answer(res, fault.status, fault.body ?? { error: 'ordered_fault', message: 'Ordered fault' });
  return true;
}

/** Lets the first bytes of the body out, then breaks the connection. */
function cutAfter(res: ServerResponse, bytes: number): void {
  const write = res.write.bind(res) as (chunk: Buffer, done?: () => void) => boolean;
  const end = res.end.bind(res) as () => ServerResponse;
  let left = bytes;
  const pass = (chunk: unknown): boolean => {
    if (left <= 0) return false;
    const part = typeof chunk === 'string' ? Buffer.from(chunk) : Buffer.from(chunk as Uint8Array);
    const kept = part.subarray(0, left);
    left -= kept.length;
    return left > 0 ? write(kept) : write(kept, () => res.socket?.destroy());
  };
  const callback = (args: unknown[]) =>
    args.find((arg): arg is () => void => typeof arg === 'function');
  res.write = ((chunk: unknown, ...rest: unknown[]) => {
    const went = pass(chunk);
    callback(rest)?.();
    return went;
  }) as typeof res.write;
  res.end = ((...args: unknown[]) => {
    const [chunk] = args;
    if (typeof chunk === 'string' || chunk instanceof Uint8Array) {
      // The promised length stays the whole one, so that the reader notices the loss.
      if (!res.headersSent) res.setHeader('content-length', Buffer.byteLength(chunk));
      pass(chunk);
    }
    if (left > 0) end();
    callback(args)?.();
    return res;
  }) as typeof res.end;
}

function readFault(input: Record<string, unknown>): Fault {
  const { path, method, times = 1, delayMs, status, headers, body, cutAfterBytes } = input;
  if (typeof path !== 'string' || !path.startsWith('/')) {
    throw new RangeError('"path" must begin with "/"');
  }
  if (method !== undefined && typeof method !== 'string') {
    throw new RangeError('"method" must be a text');
  }
  if (headers !== undefined && !isTextRecord(headers)) {
    throw new RangeError('"headers" must hold texts by name');
  }
  const fault: Fault = { path, times: whole('times', times, 1, 1_000_000) ?? 1, body };
  if (method) fault.method = method.toUpperCase();
  if (headers) fault.headers = headers;
  fault.delayMs = whole('delayMs', delayMs, 0, 600_000);
  fault.status = whole('status', status, 200, 599);
  fault.cutAfterBytes = whole('cutAfterBytes', cutAfterBytes, 0, Number.MAX_SAFE_INTEGER);
  if ((fault.delayMs ?? fault.status ?? fault.cutAfterBytes) === undefined) {
    throw new RangeError('a fault needs "status", "delayMs" or "cutAfterBytes"');
  }
  return fault;
}

function whole(name: string, value: unknown, min: number, max: number): number | undefined {
  if (value === undefined) return undefined;
  if (typeof value === 'number' && Number.isInteger(value) && value >= min && value <= max) {
    return value;
  }
  throw new RangeError(`"${name}" must be a whole number from ${min} to ${max}`);
}

function isTextRecord(value: unknown): value is Record<string, string> {
  return (
    typeof value === 'object' &&
    value !== null &&
    Object.values(value).every((each) => typeof each === 'string')
  );
}

function patternOf(path: string): RegExp {
  const parts = path.split('*').map((part) => part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'));
  return new RegExp(`^${parts.join('.*')}`);
}

function isLoopback(address: string | undefined): boolean {
  return address !== undefined && /^(::1|(::ffff:)?127\.\d+\.\d+\.\d+)$/.test(address);
}

async function readOrder(req: IncomingMessage): Promise<Record<string, unknown>> {
  const parts: Buffer[] = [];
  let bytes = 0;
  for await (const part of req as AsyncIterable<Buffer>) {
    bytes += part.length;
    if (bytes > LONGEST_ORDER_BYTES) throw new RangeError('the order is too long');
    parts.push(part);
  }
  if (bytes === 0) return {};
  let order: unknown;
  try {
    order = JSON.parse(Buffer.concat(parts).toString());
  } catch {
    throw new RangeError('the order is not JSON');
  }
  if (typeof order !== 'object' || order === null || Array.isArray(order)) {
    throw new RangeError('the order must be a JSON object');
  }
  return order as Record<string, unknown>;
}

function answer(res: ServerResponse, status: number, body: unknown): void {
  if (!res.hasHeader('content-type')) res.setHeader('content-type', 'application/json');
  res.statusCode = status;
  res.end(typeof body === 'string' ? body : JSON.stringify(body));
}
