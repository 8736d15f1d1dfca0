import type { IncomingHttpHeaders } from 'node:http';

/** One request as the parts of the backend see it. */
export interface Call {
  method: string;
  /** Below the part's own prefix, without a leading slash: `profiles`, `rpc/push_waypoints`. */
  path: string;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  body: Buffer;
}

export interface Reply {
  status: number;
  headers?: Record<string, string>;
  /** Objects are sent as JSON; a text or bytes as they are, with a `content-type` of their own. */
  body?: string | Buffer | object;
}

/** Ends a request with an answer that the client library reads as an error. */
export class Refusal extends Error {
  readonly reply: Reply;

  constructor(status: number, body: { message?: string } & Record<string, unknown>) {
    super(body.message ?? `refused with ${status}`);
    this.reply = { status, body };
  }
}

/** The body as a JSON object, or null. */
export function readObject(body: Buffer): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(body.toString());
    return isObject(value) ? value : null;
  } catch {
    return null;
  }
}

export function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function bearerOf(headers: IncomingHttpHeaders): string | null {
  return /^Bearer +(\S+)$/i.exec(headers.authorization ?? '')?.[1] ?? null;
}
