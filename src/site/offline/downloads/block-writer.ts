import type { Bytes, FileStore, FileWriter } from '../../storage/file-store.ts';

/** Received pieces are gathered until so many bytes wait, and written in one go. */
export const WRITE_BLOCK_BYTES = 8 * 1024 * 1024;
/** Over a slow line that much is minutes of paid data; a page that dies must not cost them. */
const LONGEST_WAIT_MS = 10_000;

/** The device would not store what came. */
export class StorageError extends Error {
  override name = 'StorageError';

  constructor(cause: unknown) {
    super((cause instanceof Error && cause.message) || 'storage refused', { cause });
  }
}

async function stored<Answer>(act: () => Promise<Answer>): Promise<Answer> {
  try {
    return await act();
  } catch (failure) {
    throw new StorageError(failure);
  }
}

/** Writes a download into its file, in large blocks. Whatever the device refuses is a `StorageError`. */
export class BlockWriter {
  readonly #writer: FileWriter;
  readonly #blockBytes: number;
  #waiting: Bytes[] = [];
  #waitingBytes = 0;
  #writtenAt = performance.now();
  /** Bytes of the file that are on disk. */
  onDisk: number;

  private constructor(writer: FileWriter, blockBytes: number) {
    this.#writer = writer;
    this.#blockBytes = blockBytes;
    this.onDisk = writer.startedAt;
  }

  static async open(
    files: FileStore,
    path: string,
    { offset, blockBytes = WRITE_BLOCK_BYTES }: { offset: number; blockBytes?: number },
  ): Promise<BlockWriter> {
    const writer = await stored(() => files.openWrite(path, { append: offset > 0 }));
    return new BlockWriter(writer, blockBytes);
  }

  get received(): number {
    return this.onDisk + this.#waitingBytes;
  }

  async take(piece: Bytes): Promise<void> {
    // The sender may use its buffer again, so the piece is copied.
    this.#waiting.push(piece.slice());
    this.#waitingBytes += piece.length;
    const isLate = performance.now() - this.#writtenAt >= LONGEST_WAIT_MS;
    if (isLate || this.#waitingBytes >= this.#blockBytes) await this.flush();
  }

  async flush(): Promise<void> {
    if (this.#waitingBytes === 0) return;
    const block = new Uint8Array(this.#waitingBytes);
    let at = 0;
    for (const piece of this.#waiting) {
      block.set(piece, at);
      at += piece.length;
    }
    this.#waiting = [];
    this.#waitingBytes = 0;
    await stored(() => this.#writer.write(block));
    this.onDisk += block.length;
    this.#writtenAt = performance.now();
  }

  async finish(): Promise<void> {
    await this.flush();
    await stored(() => this.#writer.close());
  }

  /** Leaves what is on disk for a later download to go on with. */
  keep = (): Promise<void> => this.#writer.keep().catch(() => undefined);

  abort = (): Promise<void> => this.#writer.abort().catch(() => undefined);
}
