import * as v from 'valibot';
import { heardElsewhere } from '../../../src/lib/dropped-failures.ts';
import { elapsedMs } from '../../../src/lib/elapsed.ts';
import { filledText, finite, readerOf, record } from '../../../src/lib/schema.ts';
import { parseJson } from '../../../src/lib/unknown-values.ts';
import type { StateFile } from '../profile/state-file.ts';

/** A boat must not be steered by what somebody did long ago. */
const LASTS_MS = 30 * 60_000;
/** A computer without a battery for its clock wakes up in the past: at the last hour that it saved. */
const MAY_LIE_AHEAD_MS = 60 * 60_000;
const NOTED_EVERY_MS = 60_000;

const noted = record({ v: v.literal(1), at: finite, text: filledText });
const readNoted = readerOf(noted);

/**
 * What the chart steers by, kept on the disk while it does: a launch soon after a kill or a power cut
 * goes on with it. An ordinary end leaves nothing.
 */
export class LastNavigation {
  readonly #file: Pick<StateFile, 'read' | 'write'>;
  readonly #now: () => number;
  /** Undefined until this launch has said something: the file is the earlier one's. */
  #text: string | null | undefined;
  #notedAt = 0;

  constructor(file: Pick<StateFile, 'read' | 'write'>, now = Date.now) {
    this.#file = file;
    this.#now = now;
  }

  /** What a launch that was cut short has left; null when there is none, or it is too old. */
  async left(): Promise<string | null> {
    const read = readNoted(parseJson(await this.#file.read()));
    if (!read) return null;
    const ageMs = this.#now() - read.at;
    return ageMs <= LASTS_MS && ageMs >= -MAY_LIE_AHEAD_MS ? read.text : null;
  }

  /** Null while nothing is navigated. */
  keep(text: string | null): void {
    if (text === this.#text) return;
    this.#text = text;
    this.#note();
  }

  /** The page that steers by it is alive. */
  beat(): void {
    if (this.#text && elapsedMs(this.#notedAt, this.#now()) >= NOTED_EVERY_MS) this.#note();
  }

  async end(): Promise<void> {
    this.#text = null;
    await this.#file.write(null);
  }

  #note(): void {
    const at = this.#now();
    const text = this.#text ?? null;
    this.#notedAt = at;
    const written =
      text && JSON.stringify({ v: 1, at, text } satisfies v.InferOutput<typeof noted>);
    // Where the disk is full, the navigation goes on without being kept.
    this.#file.write(written).catch(heardElsewhere);
  }
}
