import { isWebPage } from '../../lib/web-page.ts';

/** How the page reaches the backend's server functions for the signed-in user. */
export interface FunctionAccess {
  functionsUrl: string;
  anonKey: string;
  /** Null when nobody is signed in; fails when the account server cannot be reached. */
  accessToken(): Promise<string | null>;
  fetch?: typeof fetch;
}

export interface FunctionQuestion {
  name: string;
  /** In the order in which they are sent; those without a value are left out. */
  parameters?: readonly (readonly [string, string | number | undefined])[];
  /** Posted as JSON. */
  body?: object;
  /** "POST" for a question that is posted without a body. */
  method?: 'GET' | 'POST';
  headers?: Record<string, string>;
  timeoutMs: number;
  signal?: AbortSignal;
}

export type Exchange =
  /** `body` is undefined when it was no JSON. */
  | { kind: 'answered'; status: number; headers: Headers; body: unknown }
  | { kind: 'signed-out' }
  /** No whole answer in time, or nobody could say who is signed in. */
  | { kind: 'unreachable' };

/** Asks one server function. Fails only with the caller's own cancellation. */
export async function askFunction(
  settings: FunctionAccess,
  question: FunctionQuestion,
): Promise<Exchange> {
  const { signal, timeoutMs } = question;
  signal?.throwIfAborted();
  const request = new AbortController();
  const end = () => request.abort();
  const deadline = setTimeout(end, timeoutMs);
  signal?.addEventListener('abort', end);
  try {
    // Also a sign-in that never says who is there must not keep the caller waiting.
    return await Promise.race([
      exchange(settings, question, request.signal),
      ended(request.signal),
    ]);
  } catch {
    signal?.throwIfAborted();
    return { kind: 'unreachable' };
  } finally {
    clearTimeout(deadline);
    signal?.removeEventListener('abort', end);
  }
}

const ended = (signal: AbortSignal): Promise<never> =>
  new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));

async function exchange(
  { functionsUrl, anonKey, accessToken, fetch: request = fetch }: FunctionAccess,
  { name, parameters = [], body, method = body ? 'POST' : 'GET', headers }: FunctionQuestion,
  signal: AbortSignal,
): Promise<Exchange> {
  const token = await accessToken();
  if (token === null) return { kind: 'signed-out' };
  const given = parameters.flatMap(([key, value]) =>
    value === undefined ? [] : [[key, String(value)]],
  );
  const query = given.length > 0 ? `?${new URLSearchParams(given)}` : '';
  const answer = await request(`${functionsUrl.replace(/\/+$/, '')}/${name}${query}`, {
    method,
    headers: {
      ...headers,
      ...(body && { 'content-type': 'application/json' }),
      apikey: anonKey,
      Authorization: `Bearer ${token}`,
    },
    body: body && JSON.stringify(body),
    signal,
  });
  const text = await answer.text();
  if (answer.ok && isWebPage(text)) return { kind: 'unreachable' };
  return { kind: 'answered', status: answer.status, headers: answer.headers, body: readJson(text) };
}

export const isSuccess = (status: number): boolean => status >= 200 && status <= 299;

function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
