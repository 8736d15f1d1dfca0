/*
 * Keeps the rules that all pages share and puts them to the browser over its own session. A setter
 * for permissions or answer headers stores its rule and applies it at once if the browser runs;
 * the `started` event applies what is stored, so rules may be set before the first start.
 * Documents about to be requested, and answers that match the hook's patterns, are paused by the
 * browser and reach `#judge`, which must release each one. Rules for sockets, served requests and
 * reachable hosts are handed on to the gate, the server and the browser.
 */
import { readdir, stat } from 'node:fs/promises';
import path from 'node:path';
import type { Protocol } from 'devtools-protocol';
import { goneMeanwhile } from '../../../src/lib/dropped-failures.ts';
import type { AnswerHead, DatabaseCopy, PageAnswer, PageRequest, PageSession } from '../shell.ts';
import type { Browser } from './browser.ts';
import { cacheFolderIn, storageLockIn } from './browser-data.ts';
import { APP_ORIGIN, PAGE_ORIGIN, toBrowser, toCore } from './origin.ts';
import type { PageServer } from './page-server.ts';
import type { SocketGate } from './socket-gate.ts';

/**
 * Permissions a page could ask for or that are granted without asking. Writing to the clipboard is not
 * among them: a click on a copy button is enough for it.
 */
const PERMISSIONS = [
  'geolocation',
  'notifications',
  'camera',
  'microphone',
  'midi',
  'clipboard-read',
  'background-sync',
  'background-fetch',
  'idle-detection',
  'display-capture',
  'local-fonts',
  'window-management',
  'storage-access',
  'payment-handler',
  'accelerometer',
  'nfc',
];

type HeaderHook = (answer: AnswerHead) => Partial<AnswerHead> | null;

/** Whether the main frame of a page may go to an address of another origin, or anywhere at all. */
export type NavigationJudge = (target: string, address: string) => boolean;

/** What all pages share. The rules outlive the browser process and are set again when it restarts. */
export class ChromiumSession implements PageSession {
  readonly #dataFolder: () => string;
  readonly #browser: Browser;
  readonly #server: PageServer;
  readonly #gate: SocketGate;
  readonly #mayNavigate: NavigationJudge;
  /**
   * While this is null, `#applyPermissions` denies the whole list.
   */
  #mayUse: ((permission: string, origin: string) => boolean) | null = null;
  #patterns: readonly string[] = [];
  #hook: HeaderHook = () => null;

  constructor(parts: {
    browser: Browser;
    server: PageServer;
    gate: SocketGate;
    dataFolder: () => string;
    mayNavigate: NavigationJudge;
  }) {
    this.#browser = parts.browser;
    this.#server = parts.server;
    this.#gate = parts.gate;
    this.#mayNavigate = parts.mayNavigate;
    this.#dataFolder = parts.dataFolder;
    // Each start needs the listener and both sets of rules again. The listener comes first: once
    // `Fetch.enable` is sent, matching requests stand still until somebody answers for them.
    this.#browser.on('started', () => {
      this.#browser.session.on('Fetch.requestPaused', (request) => this.#judge(request));
      this.#applyHooks();
      this.#applyPermissions();
    });
  }

  get databaseCopy(): DatabaseCopy | null {
    return this.#browser.databaseCopies;
  }

  get cacheFolder(): string {
    return cacheFolderIn(this.#dataFolder());
  }

  readonly storageLockIn = storageLockIn;

  serve(handler: (request: PageRequest) => PageAnswer | Promise<PageAnswer>): void {
    this.#server.serve = handler;
  }

  setPermissionRule(rule: (permission: string, requestingOrigin: string) => boolean): void {
    this.#mayUse = rule;
    if (this.#browser.running) this.#applyPermissions();
  }

  reachOnly(hosts: readonly string[]): void {
    this.#browser.reachable = hosts;
  }

  dropReferrerTowardsOthers(): void {
    this.#server.extraHeaders['referrer-policy'] = 'same-origin';
  }

  /**
   * Replaces the earlier patterns and hook; there is one hook at a time.
   */
  onAnswerHeaders(patterns: readonly string[], hook: HeaderHook): void {
    this.#patterns = patterns;
    this.#hook = hook;
    if (this.#browser.running) this.#applyHooks();
  }

  setSocketRule(allowed: (address: string) => boolean): void {
    this.#gate.allowed = allowed;
  }

  async cacheSize(): Promise<number> {
    const folder = this.cacheFolder;
    // There is no cache before the first page.
    const names = await readdir(folder).catch(() => []);
    // A file that disappears between the listing and its `stat` counts as 0. Folders inside are
    // not descended into.
    const sizes = await Promise.all(
      names.map((name) =>
        stat(path.join(folder, name)).then(
          ({ size }) => size,
          () => 0,
        ),
      ),
    );
    return sizes.reduce((sum, size) => sum + size, 0);
  }

  async clearCache(): Promise<void> {
    const { targetInfos } = await this.#browser.session.send('Target.getTargets');
    // The answer is given only over a page's own connection.
    const page = targetInfos.find(({ type }) => type === 'page');
    if (!page) throw new Error('no page is open');
    const { session, detach } = await this.#browser.attach(page.targetId);
    // Detaches after a failure too, and the failure still reaches the caller.
    await session.send('Network.clearBrowserCache').finally(detach);
  }

  #applyPermissions(): void {
    const rule = this.#mayUse ?? (() => false);
    // Without an origin the setting holds for all origins.
    const set = (name: string, granted: boolean, origin?: string) =>
      void this.#browser.session
        .send('Browser.setPermission', {
          permission: { name },
          setting: granted ? 'granted' : 'denied',
          ...(origin && { origin }),
        })
        // A browser that doesn't know a permission doesn't grant it either.
        .catch(() => {});
    for (const name of PERMISSIONS) {
      // First a refusal for everyone, then the rule's answer for the application alone. The rule
      // is asked about `APP_ORIGIN`, while the browser is told `PAGE_ORIGIN`.
      set(name, false);
      set(name, rule(name, APP_ORIGIN), PAGE_ORIGIN);
    }
    // No question to a person: the browser may not clear the pages' data to make room on the disk.
    set('persistent-storage', true, PAGE_ORIGIN);
  }

  #applyHooks(): void {
    // Without a `requestStage` a document is paused before it is sent, which is when a navigation
    // can still be stopped. The hook's patterns pause at the answer, when its headers are known.
    // The full list goes out each time, so changing the hook keeps the documents watched.
    const documents = { urlPattern: '*', resourceType: 'Document' as const };
    const answers = this.#patterns.map((urlPattern) => ({
      urlPattern,
      requestStage: 'Response' as const,
    }));
    this.#browser.session
      .send('Fetch.enable', { patterns: [documents, ...answers] })
      .catch(goneMeanwhile);
  }

  #judge(paused: Protocol.Fetch.RequestPausedEvent): void {
    const { requestId, request, frameId } = paused;
    const { session } = this.#browser;
    // A status code is there only when the pause is at the answer.
    const answered = paused.responseStatusCode !== undefined;
    if (answered) {
      const head = headOf(paused);
      // A hook that returns null lets the answer through as it came. One that returns `headers`
      // must give the complete set, since they are not merged with the old ones.
      const fixed = this.#hook(head);
      // "HTTP/1.1 404 Not Found" gives 404 and "Not Found"; "HTTP/1.1 204" gives an empty phrase,
      // which becomes "OK" below. Without a status line that fits, the answer's own code and text
      // are used.
      const status = fixed?.statusLine && /^HTTP\/\S+ (\d{3}) ?(.*)$/.exec(fixed.statusLine);
      session
        .send('Fetch.continueResponse', {
          requestId,
          ...(fixed && {
            responseCode: status ? Number(status[1]) : (paused.responseStatusCode ?? 200),
            responsePhrase: (status ? status[2] : paused.responseStatusText) || 'OK',
            responseHeaders: Object.entries(fixed.headers ?? head.headers).flatMap(
              ([name, values]) => values.map((value) => ({ name, value: toBrowser(value) })),
            ),
          }),
        })
        .catch(goneMeanwhile);
      return;
    }
    // A document whose request failed on the way is paused with an error reason and no status. It
    // goes on, so that the page gets the failure and the judge isn't asked about it again.
    const allowed =
      paused.resourceType !== 'Document' ||
      paused.responseErrorReason !== undefined ||
      this.#mayNavigate(frameId, request.url);
    // "Aborted" leaves the page where it is, like a link to a download.
    (allowed
      ? session.send('Fetch.continueRequest', { requestId })
      : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    ).catch(goneMeanwhile);
  }
}

function headOf(paused: Protocol.Fetch.RequestPausedEvent): AnswerHead {
  const headers: Record<string, string[]> = {};
  // Repeated headers collect under one name in their order: two `set-cookie` entries become one
  // list of two, and `#judge` sends them back as two.
  for (const { name, value } of paused.responseHeaders ?? [])
    headers[name] = [...(headers[name] ?? []), toCore(value)];
  // The event carries a code and a text but no version, so the line names HTTP/1.1. The trim
  // removes the space left by a missing text: 200 alone gives "HTTP/1.1 200".
  return {
    address: toCore(paused.request.url),
    method: paused.request.method,
    statusLine: `HTTP/1.1 ${paused.responseStatusCode} ${paused.responseStatusText ?? ''}`.trim(),
    headers,
  };
}
