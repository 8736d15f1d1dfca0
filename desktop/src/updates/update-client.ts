import { createHash } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, readdir, rm, stat, statfs } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { request } from 'node:https';
import { join } from 'node:path';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import * as v from 'valibot';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { eachOf, finite, orNull, readerOf, record, writtenText } from '../../../src/lib/schema.ts';
import { parseJson } from '../../../src/lib/unknown-values.ts';
import { isNewer } from '../../../src/lib/version-order.ts';
import { Emitter } from '../../shell/events.ts';
import { isVersion } from './update-policy.ts';
import { CHECKSUM_MISMATCH } from './update-progress.ts';

const MOST_REDIRECTS = 5;
const LONGEST_ANSWER = 1_000_000;
const ANSWER_WAIT_MS = 30_000;

const releaseFile = record({
  /** May be relative to the feed. */
  url: writtenText,
  size: v.pipe(finite, v.gtValue(0)),
  /** In hexadecimal digits. */
  sha512: v.pipe(v.string(), v.regex(/^[\da-f]{128}$/i), v.toLowerCase()),
});
export type ReleaseFile = v.InferOutput<typeof releaseFile>;

/** What the feed says of the newest version. The first file is this system's. */
const release = record({
  version: writtenText,
  files: eachOf(releaseFile),
  notes: orNull(v.string()),
});
export type Release = v.InferOutput<typeof release>;

const readRelease = readerOf(release);

/** Puts a downloaded file in the place of this application. */
export interface Installer {
  /** The folder that would have to change and can't, or null when nothing speaks against an install. */
  closedFolder(): string | null;
  /** Fails when the file is not to be trusted. */
  judge(file: string, version: string): Promise<void>;
  /** The folder that gets a copy of the file before it takes the place, if one does. */
  readonly copiesTo?: string;
  /**
   * At the end of this copy, which waits for nothing. Answers what to start from now on, null when that
   * starts by itself; fails when this application stays as it is.
   */
  install(file: string, version: string, restarts: boolean): { program: string | null };
}

export interface UpdateClientOptions {
  version: string;
  feed: string;
  /** What speaks against an address; every one that is used is asked about. */
  problemsOf(address: string): string[];
  /** The folder for files that are being downloaded. */
  folder: string;
  installer: Installer;
  /** A certificate to trust beside those of the system. */
  ca?: string;
}

/** Asks the feed, downloads, and installs when the application ends; never by itself, never backwards. */
export class UpdateClient extends Emitter<{ progress: { transferred: number; total: number } }> {
  /** Requests to the server that have not ended. */
  openRequests = 0;
  readonly #options: UpdateClientOptions;
  #ready: { file: string; version: string } | null = null;

  constructor(options: UpdateClientOptions) {
    super();
    this.#options = options;
  }

  /** Null when there is nothing newer. */
  async check(): Promise<Release | null> {
    const { feed, version } = this.#options;
    const late = AbortSignal.timeout(ANSWER_WAIT_MS);
    const answer = await this.#ask(feed, late);
    let text = '';
    for await (const piece of answer.setEncoding('utf8')) {
      text += piece;
      if (text.length > LONGEST_ANSWER) throw new Error('the update feed says too much');
    }
    const release = readRelease(parseJson(text));
    if (!release) throw new Error('the update feed gave an answer that can not be read');
    if (!isVersion(release.version)) throw new Error('the update feed offers what is no version');
    return isNewer(release.version, version) ? release : null;
  }

  /** The folder that an install would have to change and can't, or null. */
  closedFolder(): string | null {
    return this.#options.installer.closedFolder();
  }

  /** Downloads the release and judges it; it then installs when the application ends. */
  async download(release: Release, signal: AbortSignal): Promise<void> {
    const { folder, installer, feed } = this.#options;
    const [wanted] = release.files;
    if (!wanted) throw new Error('the update feed lists no file');
    const file = join(folder, `${wanted.sha512.slice(0, 32)}.part`);
    await mkdir(folder, { recursive: true });
    await this.#clear(file);
    // A file that was downloaded but could not be installed is still there.
    const isHere = (await digestOf(file, signal)) === wanted.sha512;
    await this.#demandRoom(wanted.size, isHere);
    if (!isHere) await this.#fetch(new URL(wanted.url, feed).href, wanted, file, signal);
    this.emit('progress', { transferred: wanted.size, total: wanted.size });
    try {
      await installer.judge(file, release.version);
      signal.throwIfAborted();
    } catch (failure) {
      await rm(file, { force: true });
      throw failure;
    }
    this.#ready = { file, version: release.version };
  }

  /** Installs what was downloaded, if anything was, and answers as the installer does. */
  install(restarts: boolean): ReturnType<Installer['install']> | null {
    const ready = this.#ready;
    this.#ready = null;
    return ready && this.#options.installer.install(ready.file, ready.version, restarts);
  }

  /** A download that could not be installed in the end would be offered again and again. */
  async #demandRoom(size: number, isHere: boolean): Promise<void> {
    const { folder, installer } = this.#options;
    const { copiesTo } = installer;
    if (copiesTo === undefined) return;
    const [download, copy, { bavail, bsize }] = await Promise.all([
      stat(folder),
      stat(copiesTo),
      statfs(copiesTo),
    ]);
    const copies = !isHere && download.dev === copy.dev ? 2 : 1;
    if (bavail * bsize >= size * copies) return;
    throw Object.assign(new Error(`no space for the update in ${copiesTo}`), { code: 'ENOSPC' });
  }

  async #fetch(
    address: string,
    { size, sha512 }: ReleaseFile,
    file: string,
    signal: AbortSignal,
  ): Promise<void> {
    const answer = await this.#ask(address, signal);
    const hash = createHash('sha512');
    let transferred = 0;
    const count = new Transform({
      transform: (piece: Buffer, _, done) => {
        transferred += piece.length;
        hash.update(piece);
        if (transferred > size) return done(damaged());
        // The end is told once the file is known to be whole.
        if (transferred < size) this.emit('progress', { transferred, total: size });
        done(null, piece);
      },
    });
    try {
      await pipeline(answer, count, createWriteStream(file, { flush: true }), { signal });
      if (transferred < size) throw new Error('Response ends without all of the file');
      if (hash.digest('hex') !== sha512) throw damaged();
    } catch (failure) {
      await rm(file, { force: true });
      throw failure;
    }
  }

  /** The answer with the body still to come. */
  async #ask(address: string, signal: AbortSignal): Promise<IncomingMessage> {
    let next = address;
    for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects += 1) {
      const problems = this.#options.problemsOf(next);
      if (problems.length > 0) throw new Error(problems.join('; '));
      const answer = await this.#request(next, signal);
      const { statusCode = 0, headers } = answer;
      if (statusCode === 200) return answer;
      answer.destroy();
      if (statusCode < 300 || statusCode >= 400 || !headers.location)
        throw Object.assign(new Error(`HTTP ${statusCode} from ${new URL(next).host}`), {
          statusCode,
        });
      next = new URL(headers.location, next).href;
    }
    throw new Error('the update server sends from one place to another');
  }

  #request(address: string, signal: AbortSignal): Promise<IncomingMessage> {
    const { ca } = this.#options;
    this.openRequests += 1;
    return new Promise((resolve, reject) => {
      request(address, { signal, ...(ca && { ca }), headers: { 'cache-control': 'no-cache' } })
        .once('response', resolve)
        .once('error', reject)
        .once('close', () => {
          this.openRequests -= 1;
        })
        .end();
    });
  }

  /** Earlier downloads are of no use beside this one. */
  async #clear(kept: string): Promise<void> {
    const { folder } = this.#options;
    for (const name of await readdir(folder)) {
      const file = join(folder, name);
      if (file === kept || file === this.#ready?.file) continue;
      await rm(file, { recursive: true, force: true }).catch((failure: unknown) =>
        console.warn(`[updater] an old download stays: ${failureMessage(failure)}`),
      );
    }
  }
}

const damaged = () =>
  Object.assign(new Error('sha512 checksum mismatch'), { code: CHECKSUM_MISMATCH });

async function digestOf(file: string, signal: AbortSignal): Promise<string | null> {
  const hash = createHash('sha512');
  return pipeline(createReadStream(file), hash, { signal }).then(
    () => hash.digest('hex'),
    () => null,
  );
}
