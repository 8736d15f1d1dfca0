import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { heardElsewhere } from '../../../src/lib/dropped-failures.ts';

const BIND_ADDRESS = '127.0.0.1';
const CALLBACK_PATH = '/auth/callback';
const DEFAULT_TIMEOUT_MS = 5 * 60_000;

const DONE_PAGE = page('Signed in. You can close this window and return to DUDAriva.');
/** What the provider said goes to the application alone: any page can send any words here. */
const FAILED_PAGE = page('Sign-in did not finish. Return to DUDAriva and try again.');

/** One sign-in in the user's own browser, which brings its code back to this machine. */
export interface LoopbackSignIn {
  /** Where the browser has to return to. */
  redirectUrl: string;
  /** The code, or the failure that ended the sign-in. */
  result: Promise<string>;
  cancel(): void;
}

export type CallbackVerdict =
  | { kind: 'code'; code: string }
  | { kind: 'error'; message: string }
  | { kind: 'ignore'; why: string };

export function readCallback(rawUrl: string, expectedState: string | null = null): CallbackVerdict {
  const base = `http://${BIND_ADDRESS}`;
  if (!URL.canParse(rawUrl, base)) return { kind: 'ignore', why: 'not an address' };
  const { pathname, searchParams } = new URL(rawUrl, base);
  if (pathname !== CALLBACK_PATH) return { kind: 'ignore', why: 'another path' };
  if (expectedState !== null && searchParams.get('state') !== expectedState)
    return { kind: 'ignore', why: 'another state' };
  const message = searchParams.get('error_description') ?? searchParams.get('error');
  if (message !== null) return { kind: 'error', message };
  const code = searchParams.get('code');
  return code ? { kind: 'code', code } : { kind: 'ignore', why: 'no code' };
}

/** Only who knows the state is heard: any page and program can reach the port. Fails when nothing may listen. */
export function openLoopback(
  expectedState: string | null = null,
  timeoutMs = DEFAULT_TIMEOUT_MS,
): Promise<LoopbackSignIn> {
  let settle: { resolve(code: string): void; reject(failure: Error): void };
  const result = new Promise<string>((resolve, reject) => {
    settle = { resolve, reject };
  });
  result.catch(heardElsewhere);
  let timer: NodeJS.Timeout | undefined;

  const server = createServer((request, response) => {
    const verdict = readCallback(request.url ?? '/', expectedState);
    // A connection kept open would keep the server.
    response.setHeader('connection', 'close');
    if (verdict.kind === 'ignore') {
      response.writeHead(404).end();
      return;
    }
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' });
    response.end(verdict.kind === 'code' ? DONE_PAGE : FAILED_PAGE);
    end();
    if (verdict.kind === 'code') settle.resolve(verdict.code);
    else settle.reject(new Error(verdict.message));
  });
  const end = () => {
    clearTimeout(timer);
    server.close();
  };
  const fail = (sentence: string) => {
    end();
    settle.reject(new Error(sentence));
  };

  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, BIND_ADDRESS, () => {
      timer = setTimeout(() => fail('sign-in was not completed in time'), timeoutMs);
      timer.unref();
      const { port } = server.address() as AddressInfo;
      resolve({
        redirectUrl: `http://${BIND_ADDRESS}:${port}${CALLBACK_PATH}${expectedState === null ? '' : `?${new URLSearchParams({ state: expectedState })}`}`,
        result,
        cancel: () => fail('sign-in cancelled'),
      });
    });
  });
}

function page(sentence: string): string {
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>DUDAriva</title>
<style>
  html { color-scheme: dark; background: #0b1220; color: #d7dee8; font: 18px/1.5 system-ui, sans-serif }
  body { display: grid; place-items: center; min-height: 100vh; margin: 0 }
  p { max-width: 30rem; padding: 1.5rem; text-align: center }
</style>
<p>${sentence}</p>
</html>
`;
}
