import { joinedBytes } from '../../lib/joined-bytes.ts';

/** A dead line behind a living router says nothing at all, for minutes. */
export const SILENCE_MAX_MS = 15_000;
/** A poor line at sea still sends this fast: a request gets more time the longer it is. */
const SLOWEST_BYTES_PER_MS = 5;

interface WholeRequest extends RequestInit {
  body?: string;
  signal?: AbortSignal;
}

/** The answer with its whole body; fails when the server falls silent, or with the signal's reason. */
export async function fetchWhole(
  url: string,
  { signal, ...init }: WholeRequest,
  request: typeof fetch = fetch,
): Promise<Response> {
  signal?.throwIfAborted();
  const ending = new AbortController();
  const giveUp = () => ending.abort(new Error('The server has not answered.'));
  const end = () => ending.abort(signal?.reason);
  const sendingMs = (init.body?.length ?? 0) / SLOWEST_BYTES_PER_MS;
  let patience = setTimeout(giveUp, SILENCE_MAX_MS + sendingMs);
  signal?.addEventListener('abort', end);
  try {
    const answer = await request(url, { ...init, signal: ending.signal });
    const parts: Uint8Array<ArrayBuffer>[] = [];
    const reader = answer.body?.getReader();
    for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) {
      clearTimeout(patience);
      patience = setTimeout(giveUp, SILENCE_MAX_MS);
      parts.push(part.value);
    }
    const { status, statusText, headers } = answer;
    // An answer whose status allows no body may not even be given an empty one. A `Blob` of the parts
    // would go by way of another process.
    const body = parts.length > 0 ? joinedBytes(parts) : null;
    return new Response(body, { status, statusText, headers });
  } finally {
    clearTimeout(patience);
    signal?.removeEventListener('abort', end);
  }
}
