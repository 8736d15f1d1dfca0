import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { parseJson } from '../../../../src/lib/unknown-values.ts';
import { HTTP_ERRORS, type HubErrorCode, MAX_BODY_BYTES } from './hub-protocol.ts';

export function send(
  response: ServerResponse,
  status: number,
  body: unknown,
  headers: OutgoingHttpHeaders = {},
): void {
  const text = Buffer.from(JSON.stringify(body));
  response.writeHead(status, {
    'content-type': 'application/json',
    'cache-control': 'no-store',
    'content-length': text.length,
    ...headers,
  });
  response.end(text);
}

export const sendNothing = (response: ServerResponse): void => void response.writeHead(204).end();

/** The message is for logs: devices have words of their own. */
export interface HubError {
  error: HubErrorCode;
  message: string;
}

export const fail = (
  response: ServerResponse,
  error: HubErrorCode,
  message: string = error,
  headers: OutgoingHttpHeaders = {},
): void => send(response, HTTP_ERRORS[error], { error, message } satisfies HubError, headers);

/** The token that a request carries; null without one. */
export function bearer({ headers }: IncomingMessage): string | null {
  const [, token] = /^Bearer ([\w-]{16,128})$/.exec(headers.authorization?.trim() ?? '') ?? [];
  return token ?? null;
}

/** The revision that a write names, however it is quoted. */
export function ifMatch({ headers }: IncomingMessage): string | null {
  const named = headers['if-match']?.trim().replace(/^W\//, '');
  return named === undefined ? null : named.replace(/^"(.*)"$/, '$1');
}

export const etag = (rev: string): OutgoingHttpHeaders => ({ etag: `"${rev}"` });

export type BodyResult =
  | { ok: true; body: object }
  | { ok: false; error: 'unsupported_media_type' | 'payload_too_large' | 'bad_request' };

/** Reads a JSON object or list. What is too large is cut off, and its connection with it. */
export async function readJson(request: IncomingMessage): Promise<BodyResult> {
  const type = request.headers['content-type']?.split(';')[0]?.trim().toLowerCase();
  if (type !== 'application/json') return { ok: false, error: 'unsupported_media_type' };
  if (Number(request.headers['content-length']) > MAX_BODY_BYTES) {
    return { ok: false, error: 'payload_too_large' };
  }
  const chunks: Buffer[] = [];
  let length = 0;
  try {
    for await (const chunk of request) {
      chunks.push(chunk as Buffer);
      length += (chunk as Buffer).length;
      // Leaving the loop ends the request.
      if (length > MAX_BODY_BYTES) return { ok: false, error: 'payload_too_large' };
    }
  } catch {
    return { ok: false, error: 'bad_request' };
  }
  const body = parseJson(Buffer.concat(chunks).toString('utf8'));
  return body instanceof Object ? { ok: true, body } : { ok: false, error: 'bad_request' };
}
