/*
 * Fetches a pack through a fixed path: ask the service for the build, wait for the lock on its
 * file, look for a whole file or a part that is there already, stream the rest in blocks, and
 * check the digest of the result. The record is stored before the first byte and again at the end,
 * so that a page that closes midway leaves something to go on from. Errors of the network, the
 * file store and a pause are sorted by whether a writer was open and how many bytes reached the
 * disk, which decides between partial, failed and no record.
 */
import { ROOM_MARGIN_BYTES } from '../../../lib/room-margin.ts';
import { tellsFullDisk } from '../../../lib/tells-full-disk.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import {
  isResumable,
  markFailed,
  markPartial,
  markWritten,
  newPackRecord,
  type PackFailure,
  type PackFormat,
  type PackRecord,
  UNKNOWN_BUILD,
} from '../../tiles/packs/pack-record.ts';
import { PackStore } from '../../tiles/packs/pack-store.ts';
import { type BundleAnswer, readBundleAnswer } from '../service/catalogue-format.ts';
import type { OfflineTransport } from '../service/offline-transport.ts';
import { isAbort } from '../service/ranged-download.ts';
import { BlockWriter, StorageError } from './block-writer.ts';
import { keepReadyPack, measurePack, storageFailureOf } from './finished-pack.ts';
import { asOnlyWriter } from './pack-lock.ts';
import { refusalOf } from './refusal.ts';
import { refuseForRoom } from './room.ts';

/**
 * The user decides whose record is written, while the file's path is shared: accounts that order
 * the same build use one file.
 */
export interface PackOrder {
  platform: HostPlatform;
  userId: string;
  region: string;
  format: PackFormat;
  transport: OfflineTransport;
}

export interface DownloadOptions {
  now?: () => number;
  blockBytes?: number;
  /** Ending it pauses the download. */
  signal?: AbortSignal;
  /** Told of the pack's record before the first byte. */
  onStarted?(record: PackRecord): void;
  /**
   * The first call gives the offset it goes on from, for example 50 of 100, and not always 0. It
   * isn't called when the whole file was there already.
   */
  onProgress?(bytes: number, total: number): void;
}

export interface DownloadResult {
  /** The record as it was last written. */
  pack: PackRecord;
  /** The pack is on the device, and is what was published. */
  ok: boolean;
}

/**
 * Takes one region's pack onto the device. Whatever happens is told by the pack's record; only a record
 * that can't be stored fails.
 */
export const downloadPack = (
  order: PackOrder,
  options: DownloadOptions = {},
): Promise<DownloadResult> => new PackDownload(order, options).run();

/**
 * Serves one download. It keeps no state of its progress in its fields; the record is handed from
 * step to step, and each step makes a new one from it.
 */
class PackDownload {
  readonly #order: PackOrder;
  readonly #options: DownloadOptions;
  readonly #store: PackStore;
  readonly #now: () => number;

  constructor(order: PackOrder, options: DownloadOptions) {
    this.#order = order;
    this.#options = options;
    this.#store = new PackStore(order.platform);
    this.#now = options.now ?? Date.now;
  }

  async run(): Promise<DownloadResult> {
    const { region, format, transport } = this.#order;
    const { signal } = this.#options;
    let answer: BundleAnswer | null;
    try {
      // An answer that can't be read may throw as well, and is then treated like a failed request.
      answer = readBundleAnswer(await transport.bundle(region, format, signal));
    } catch (failure) {
      // What was there before stays as it is.
      if (signal?.aborted) return { pack: this.#unknownBuild(), ok: false };
      // A status from 400 to 499 is a refusal and is told with its code. Everything else, such as
      // a 503 or a TypeError without a status, counts as unreachable.
      return this.#failEarly(refusalOf(failure) ?? { kind: 'unreachable' });
    }
    if (!answer) return this.#failEarly({ kind: 'unreachable' });
    // Without a digest the pack could never be checked, so it would be fetched for nothing.
    if (answer.sha256 === null) return this.#failEarly({ kind: 'no-digest' });

    const { bytes: expectedBytes, sha256: expectedSha256, ...build } = answer;
    const record = newPackRecord(
      { region, format, expectedBytes, expectedSha256, ...build },
      this.#now(),
    );
    try {
      // The lock is on the path, so tabs and accounts that want the same build take turns, and the
      // second finds the file of the first. Without the await, a rejection would pass by the catch
      // below.
      return await asOnlyWriter(record.path, signal, () => this.#fetch(record, answer));
    } catch (failure) {
      // Paused while another tab was writing the same pack.
      if (signal?.aborted && isAbort(failure)) return { pack: record, ok: false };
      // For instance a record that couldn't be stored: there is no other place to tell it, so the
      // caller gets the error.
      throw failure;
    }
  }

  /**
   * Runs while the lock is held, so nobody else changes the file between the questions asked here
   * and the writing.
   */
  async #fetch(record: PackRecord, answer: BundleAnswer): Promise<DownloadResult> {
    const { platform, userId } = this.#order;
    const { files } = platform;
    const { path, expectedBytes } = record;
    // Another account, or another tab, may have the very same pack here: it is checked, not fetched.
    const present = await files.size(path).catch(() => null);
    // The size only makes the file worth checking; the digest decides. When it doesn't match, the
    // download goes on as if nothing were there.
    if (present === expectedBytes) {
      this.#options.onStarted?.(record);
      const checked = await measurePack(files, record, this.#now);
      if (checked.state === 'ready') return this.#finish(checked);
    }
    const kept = await files.partialSize(path);
    // The records are changed in memory only, to be judged below as parts that can be gone on
    // with. They are read before earlier tries are cleared away.
    const sharers = (await this.#store.everybodys()).map(({ record: each }) =>
      // Nobody else is writing now, so this download was left behind by a page that closed.
      each.state === 'downloading' ? markPartial(each, kept, null, this.#now()) : each,
    );
    // The part may come from another account's try, as long as its record has the same path and
    // fits the build now offered.
    const canResume = sharers.some((each) => each.path === path && isResumable(each, answer, kept));
    const resumeFrom = canResume ? kept : 0;
    // Comes before the question of room, because the part of an older build may take up what this
    // one needs.
    await this.#store.clearEarlierTries(userId, record);
    const refusal = await refuseForRoom(platform, expectedBytes, resumeFrom);
    if (refusal) return this.#failEarly(refusal);

    // If the page closes during the transfer, this is the record that remains, and the next try
    // starts from it.
    await this.#store.put(userId, record);
    this.#options.onStarted?.(record);
    const received = await this.#transfer(record, answer.signedUrl, resumeFrom);
    // Anything but a number is an ending that has been dealt with already.
    if (typeof received !== 'number') return received;
    // The whole file is measured, including the part of an earlier try, so bytes spoiled back then
    // are found here.
    const checked = await measurePack(files, markWritten(record, received, this.#now()), this.#now);
    if (checked.state === 'ready') return this.#finish(checked);
    // A file of full length with wrong content can't be gone on with. If it can't be removed, the
    // failure is still recorded.
    await files.remove(path).catch(() => undefined);
    return this.#settle(checked);
  }

  /** How many bytes there are when all have come, else how it ended. */
  async #transfer(
    record: PackRecord,
    url: string,
    resumeFrom: number,
  ): Promise<number | DownloadResult> {
    const { platform, transport } = this.#order;
    const { signal, onProgress, blockBytes } = this.#options;
    const { path, expectedBytes: total } = record;
    // Stays null until the server has answered with data to write. That tells the catch below
    // whether an earlier part has been touched.
    let writer: BlockWriter | null = null;
    try {
      await transport.download(url, {
        resumeFrom,
        total,
        signal,
        // The offset is the one the server really sends from. It can be 0 although 60 was asked
        // for, and the file is then begun anew.
        open: async (offset) => {
          writer = await BlockWriter.open(platform.files, path, { offset, blockBytes });
          // With 40 bytes in the file and data from 60 on, a gap of 20 would go unnoticed until
          // the digest. As a StorageError it makes the part be dropped.
          if (writer.onDisk !== offset) {
            const message = `resume mismatch: the file has ${writer.onDisk} bytes and the server is sending from ${offset}`;
            throw new StorageError(new Error(message));
          }
          onProgress?.(offset, total);
        },
        sink: async (bytes) => writer?.take(bytes),
        onProgress: (bytes) => onProgress?.(bytes, total),
      });
      // The assignment happens inside a callback, which the type checker doesn't follow; without
      // the cast it would take the writer for null.
      const opened = writer as BlockWriter | null;
      if (!opened) throw new Error('the transport produced no response');
      await opened.finish();
      return opened.onDisk;
    } catch (failure) {
      return writer
        ? this.#stopWriting(record, writer, failure)
        : this.#stopBeforeData(record, resumeFrom, failure);
    }
  }

  /** Ends before any data has come: an earlier part of the file stays as it is. */
  async #stopBeforeData(
    record: PackRecord,
    kept: number,
    failure: unknown,
  ): Promise<DownloadResult> {
    if (kept === 0) return this.#endWithNothing(record, failure);
    // A refused link, such as a 403, also ends here as unreachable: the part is still good, and
    // the next try asks for a new link.
    const reason = failure instanceof StorageError ? storageFailureOf(failure) : UNREACHABLE;
    return this.#settle(markPartial(record, kept, this.#isPaused ? null : reason, this.#now()));
  }

  /**
   * Saves as much as can be gone on with. Blocks are flushed first, then the size is read, and
   * only then is the part kept or dropped.
   */
  async #stopWriting(
    record: PackRecord,
    writer: BlockWriter,
    failure: unknown,
  ): Promise<DownloadResult> {
    let reason = failure;
    // After a pause or a lost connection the last bytes are still in memory: with blocks of 20 and
    // 50 received, this adds the final 10. When the store itself has failed, no further write is
    // tried. A refused flush replaces the reason.
    if (!(reason instanceof StorageError)) {
      await writer.flush().catch((refused: unknown) => {
        reason = refused;
      });
    }
    // Read before the part is kept, since keeping it on a full disk may give some back: 60 here
    // can be 35 afterwards.
    const { onDisk } = writer;
    if (reason instanceof StorageError && tellsFullDisk(reason.message)) {
      await writer.keep();
      return this.#stopFull(record, onDisk);
    }
    // After any other storage error the part can't be relied on, and without a byte there is
    // nothing to go on with.
    if (reason instanceof StorageError || onDisk === 0) {
      await writer.abort();
      return this.#endWithNothing(record, reason);
    }
    await writer.keep();
    const why = this.#isPaused ? null : UNREACHABLE;
    return this.#settle(markPartial(record, onDisk, why, this.#now()));
  }

  /** The file store has kept what it could. */
  async #stopFull(record: PackRecord, arrived: number): Promise<DownloadResult> {
    const { files } = this.#order.platform;
    // Counted from what had arrived, not from what is kept. With 60 of 100 bytes that is 40 and
    // the margin.
    const missing = record.expectedBytes - arrived + ROOM_MARGIN_BYTES;
    const failure = { kind: 'full', missing } as const;
    // Asked anew, because the store may have given back bytes, even all of them.
    const kept = await files.partialSize(record.path);
    if (kept > 0) return this.#settle(markPartial(record, kept, failure, this.#now()));
    await files.remove(record.path).catch(() => undefined);
    return this.#settle(markFailed(record, failure, this.#now()));
  }

  /**
   * A pause without data takes back the record stored at the start, so the region looks as if it
   * had never been tried. The record returned is then in the result only.
   */
  async #endWithNothing(record: PackRecord, failure: unknown): Promise<DownloadResult> {
    const { userId } = this.#order;
    if (this.#isPaused) {
      await this.#store.removeById(userId, record.id);
      return { pack: record, ok: false };
    }
    return this.#settle(markFailed(record, failureWithNothing(failure), this.#now()));
  }

  async #finish(record: PackRecord): Promise<DownloadResult> {
    await keepReadyPack(this.#order, this.#order.transport, record);
    return { pack: record, ok: true };
  }

  async #settle(record: PackRecord): Promise<DownloadResult> {
    await this.#store.put(this.#order.userId, record);
    return { pack: record, ok: false };
  }

  /** Before anything is known of a build that could be fetched. */
  #failEarly(failure: PackFailure): Promise<DownloadResult> {
    // The record carries the placeholder build and a size of 0, so the failure isn't tied to a
    // build that the service has named.
    return this.#settle(markFailed(this.#unknownBuild(), failure, this.#now()));
  }

  #unknownBuild(): PackRecord {
    const { region, format } = this.#order;
    const unknown = { buildId: UNKNOWN_BUILD, buildTag: UNKNOWN_BUILD };
    const pack = { region, format, expectedBytes: 0, expectedSha256: null, ...unknown };
    return newPackRecord(pack, this.#now());
  }

  /**
   * Looks at the signal and not at the error, since an ended request may surface as a different
   * failure.
   */
  get #isPaused(): boolean {
    return this.#options.signal?.aborted === true;
  }
}

const UNREACHABLE = { kind: 'unreachable' } as const;

/**
 * A pause has been handled before this, so an abort seen here was not the user's. An error with an
 * empty message still gets a detail, "no response".
 */
function failureWithNothing(failure: unknown): PackFailure {
  if (failure instanceof StorageError) return storageFailureOf(failure);
  // The browser has no other word for a network that is gone.
  if (isAbort(failure) || failure instanceof TypeError) return UNREACHABLE;
  const detail = failure instanceof Error ? failure.message.trim() : '';
  return { kind: 'not-started', detail: detail || 'no response' };
}
