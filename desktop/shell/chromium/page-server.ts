import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { PageAnswer, PageRequest } from '../shell.ts';
import { APP_ORIGIN, BOX_HOST, PAGE_HOST, toBrowser, toCore, WINDOW_PATH } from './origin.ts';

type Handler = (request: PageRequest) => PageAnswer | Promise<PageAnswer>;

const NOT_SERVED: Handler = () => ({ status: 404, body: 'not found' });

/**
 * Serves the pages to the browser on a port that changes with every launch, under names that don't.
 * Any program on the machine can reach the port, and any web page can try to: a request that doesn't
 * carry one of the two names gets nothing.
 */
export class PageServer {
  /** Pages of the application, by the core. */
  serve: Handler = NOT_SERVED;
  /** Pages of message boxes. */
  serveBox: Handler = NOT_SERVED;
  /** Added to every answer of the application, for example a referrer policy. */
  readonly extraHeaders: Record<string, string> = {};
  readonly http: Server;

  constructor() {
    this.http = createServer((request, answer) => {
      this.#answer(request, answer).catch((error: unknown) => {
        // The reader has gone in the middle of an answer.
        if (codeOf(error) === 'ERR_STREAM_PREMATURE_CLOSE') return void answer.destroy();
        console.error(`[pages] ${request.method} ${pathIn(request)} failed:`, error);
        if (answer.headersSent) answer.destroy();
        else answer.writeHead(500, { 'content-type': 'text/plain' }).end('This page has failed.');
      });
    });
  }

  async open(): Promise<number> {
    await new Promise<void>((resolve, reject) => {
      this.http.once('error', reject).listen(0, '127.0.0.1', resolve);
    });
    return (this.http.address() as AddressInfo).port;
  }

  close(): void {
    this.http.close();
    this.http.closeAllConnections();
  }

  async #answer(request: IncomingMessage, answer: ServerResponse): Promise<void> {
    const { host } = request.headers;
    const target = request.url ?? '/';
    if ((host !== PAGE_HOST && host !== BOX_HOST) || !target.startsWith('/')) {
      answer.writeHead(421).end();
      return;
    }
    const headers = Object.fromEntries(
      Object.entries(request.headers).map(([name, value]) => [name, toCore(String(value))]),
    );
    const asked = { address: APP_ORIGIN + target, method: request.method ?? 'GET', headers };
    const own = target.startsWith(WINDOW_PATH) ? blankPage(target) : null;
    const given = own ?? (await (host === BOX_HOST ? this.serveBox : this.serve)(asked));
    const said = Object.entries({
      'cache-control': 'no-cache',
      ...this.extraHeaders,
      ...given.headers,
    }).map(([name, value]) => [name, toBrowser(value)] as const);
    answer.writeHead(given.status, Object.fromEntries(said));
    const { body } = given;
    if (body === undefined || asked.method === 'HEAD') answer.end();
    else if (typeof body === 'string' || body instanceof Uint8Array) answer.end(body);
    else await pipeline(Readable.from(body, { objectMode: false }), answer);
  }
}

/** What a window shows before its first page: its colour and its title, nothing else. */
export function blankAddress(name: string, window: { title: string; background: string }): string {
  return `http://${PAGE_HOST}${WINDOW_PATH}${name}?${new URLSearchParams({
    title: window.title,
    background: window.background,
  })}`;
}

function blankPage(target: string): PageAnswer {
  const asked = new URL(target, APP_ORIGIN).searchParams;
  const background = /^#[\da-f]{6}$/i.exec(asked.get('background') ?? '')?.[0] ?? '#000000';
  const title = (asked.get('title') ?? '').replace(/[<&]/g, '');
  return {
    status: 200,
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'",
    },
    body: `<!doctype html><title>${title}</title><style>html{background:${background}}</style>`,
  };
}

/** The address for log lines, without the query, which may hold secrets. */
const pathIn = ({ url = '' }: IncomingMessage): string => url.replace(/\?.*$/s, '');

const codeOf = (error: unknown): unknown => error instanceof Error && Reflect.get(error, 'code');
