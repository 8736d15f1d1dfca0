import { heardElsewhere } from '../../lib/dropped-failures.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { OpenPassage } from './open-passage.ts';
import { aheadKey } from './open-passage-texts.ts';
import {
  discardLocalPassage,
  pauseLocalPassage,
  type ReopenAnswer,
  recordLocalFix,
  resumeLocalPassage,
  resumeOpenPassage,
  savePassage,
  startLocalPassage,
  stopLocalPassage,
  takeOverPassage,
} from './passage-actions.ts';
import { PASSAGE_TUNING, type PassageTuning, passageLastEvidence } from './passage-model.ts';
import type { PassagePoint, PassageRecord } from './passage-record.ts';
import type { PassageAnswer, PassageNews, PassageRequest } from './recording.ts';
import type { RecordingClock } from './recording-clock.ts';

/** What the device has refused is offered to it again, also when no fix comes. */
const RETRY_MS = 10_000;
/**
 * So often fixes go to the device, however many a receiver tells: each write costs a memory card far more than
 * the fix, and a process that is killed loses no more.
 */
const WRITE_MS = 1_000;
/** Two pages hear of the same fix within less than this. */
const SAME_FIX_MS = 1_000;
const CLOCK_SET_MS = 1_000;

export interface PassageWriterParts {
  platform: HostPlatform;
  userId: string;
  tuning: PassageTuning;
  /** This page's clock, which has gone on while another page wrote. */
  clock: RecordingClock;
  tell(news: PassageNews): void;
  /** Called when this page has begun to write; null when nothing had been interrupted. */
  takenUp(reopened: ReopenAnswer | null): void;
}

/** Records for all pages of an account, in the one that may write. */
export class PassageWriter {
  readonly #parts: PassageWriterParts;
  readonly #open: OpenPassage;
  /** Null while it isn't known. */
  #storedAheadMs: number | null = 0;
  #failed = false;
  /** Set until the device has let this page go on with what is open. */
  #due: { seen: PassageRecord | null | undefined } | null = null;
  /** The user has ended the passage, and the device has no room for it yet. */
  #dueStop: { act: 'stop'; at: number } | null = null;
  /** When what the device lacks is offered to it next, should no fix come before. */
  #writing: ReturnType<typeof setTimeout> | undefined;
  /** Until then fixes wait for each other. */
  #nextWriteAt = 0;
  /** What the pages know; null when one of them doesn't. */
  #told: PassageNews | null = null;
  #lastFix: { page: string; point: PassagePoint } | null = null;

  constructor(parts: PassageWriterParts) {
    this.#parts = parts;
    this.#open = new OpenPassage(parts.platform, parts.userId);
  }

  /**
   * Goes on with what is open. `seen` is what this page knows of it from the one that wrote before;
   * undefined when there was none.
   */
  async takeUp(seen: PassageRecord | null | undefined): Promise<void> {
    this.#due = { seen };
    const reopened = await this.#attempt(async () => {
      const answer = await this.#goOn(seen);
      this.#due = null;
      return answer;
    });
    this.#tell();
    this.#parts.takenUp(reopened);
  }

  async serve(request: PassageRequest): Promise<PassageAnswer> {
    if (!(await this.#isTakenUp())) return REFUSED;
    if (request.act === 'show') {
      this.#told = null;
      this.#tell();
      return DONE;
    }
    if (request.act === 'fix' && this.#isKnown(request.page, request.point)) return DONE;
    if (request.act !== 'fix') this.#dueStop = null;
    const answer = await this.#attempt(() => this.#act(request));
    if (!answer && request.act === 'stop') await this.#holdStop(request.at);
    this.#tell();
    return answer ?? REFUSED;
  }

  /** Leaves none waiting, for a page that may end the next moment. */
  async leaveFixes(): Promise<void> {
    await this.#open.leaveFixes().catch((failure: unknown) => {
      console.warn('[passage] the last fixes of this page were not stored', failure);
    });
  }

  end(): void {
    clearTimeout(this.#writing);
    void this.leaveFixes();
  }

  /** To be called when another page has taken over the writing. */
  lose(): void {
    this.end();
    this.#open.leave();
  }

  /** Tries once more what the device has refused so far. */
  async #isTakenUp(): Promise<boolean> {
    if (this.#due) await this.takeUp(this.#open.held ?? this.#due.seen);
    return this.#due === null;
  }

  async #goOn(seen: PassageRecord | null | undefined): Promise<ReopenAnswer | null> {
    const { platform, userId, tuning, clock } = this.#parts;
    // A chart that was left and opened again may hold what the device had no room for.
    const known = seen === undefined ? this.#open.held : seen;
    const passage = await takeOverPassage(platform, userId, known);
    if (!passage) return null;
    if (seen) {
      this.#storedAheadMs = null;
    } else {
      this.#storedAheadMs = Number(await platform.kv.get(aheadKey(userId))) || 0;
      clock.goOn(passageLastEvidence(passage), this.#storedAheadMs);
    }
    const now = clock.now();
    if (seen && now - passageLastEvidence(passage) < PASSAGE_TUNING.liveGapMs) return null;
    return resumeOpenPassage(platform, userId, now, tuning);
  }

  async #act(request: Exclude<PassageRequest, { act: 'show' }>): Promise<PassageAnswer> {
    const { platform, userId, tuning, clock } = this.#parts;
    if (request.act === 'fix') {
      const { page, point } = request;
      this.#lastFix = { page, point };
      const waitMs = this.#failed ? 0 : this.#nextWriteAt - performance.now();
      if (waitMs > 0) this.#writeIn(waitMs);
      else this.#nextWriteAt = performance.now() + WRITE_MS;
      await recordLocalFix(platform, userId, point, tuning, waitMs > 0);
      return DONE;
    }
    const { at } = request;
    if (request.act === 'start') {
      const { ok } = await startLocalPassage(platform, userId, at);
      // The device's clock may have been set back since the last passage.
      if (ok) clock.reset();
      return { ok, notice: null };
    }
    if (request.act === 'stop') {
      const answer = await stopLocalPassage(platform, userId, at, tuning);
      if (!answer.ok) return REFUSED;
      const { kind } = answer;
      return {
        ok: true,
        notice:
          kind === 'saved'
            ? { kind, id: answer.record.id }
            : { kind, recordedMs: answer.recordedMs },
      };
    }
    if (request.act === 'discard') {
      await discardLocalPassage(platform, userId);
      return DONE;
    }
    const change = request.act === 'pause' ? pauseLocalPassage : resumeLocalPassage;
    const { ok } = await change(platform, userId, at);
    return { ok, notice: null };
  }

  /** Whether another page has told of the same fix. */
  #isKnown(page: string, { at, latitude, longitude }: PassagePoint): boolean {
    const last = this.#lastFix;
    return (
      last !== null &&
      last.page !== page &&
      last.point.latitude === latitude &&
      last.point.longitude === longitude &&
      Math.abs(at - last.point.at) < SAME_FIX_MS
    );
  }

  async #attempt<Answer>(act: () => Promise<Answer>): Promise<Answer | null> {
    try {
      const answer = await act();
      this.#failed = false;
      await this.#keepClock();
      return answer;
    } catch (failure) {
      console.warn('[passage] the device refused a record of the passage', failure);
      this.#failed = true;
      this.#writeIn(RETRY_MS);
      return null;
    }
  }

  /** Nothing more is recorded; the passage stays in hand until it can be stored. */
  async #holdStop(at: number): Promise<void> {
    this.#dueStop = { act: 'stop', at };
    const { platform, userId } = this.#parts;
    await pauseLocalPassage(platform, userId, at).catch(heardElsewhere);
  }

  #writeIn(ms: number): void {
    clearTimeout(this.#writing);
    this.#writing = setTimeout(() => void this.#writeDue(), ms);
  }

  async #writeDue(): Promise<void> {
    if (!(await this.#isTakenUp())) return;
    if (this.#dueStop) return void (await this.serve(this.#dueStop));
    this.#nextWriteAt = performance.now() + WRITE_MS;
    await this.#attempt(() => savePassage(this.#parts.platform, this.#parts.userId));
    this.#tell();
  }

  /** Stores how far the passage's time is ahead, so that it goes on after a reload. */
  async #keepClock(): Promise<void> {
    const aheadMs = this.#open.held ? this.#parts.clock.aheadMs : 0;
    const stored = this.#storedAheadMs;
    if (stored !== null && Math.abs(aheadMs - stored) < CLOCK_SET_MS) return;
    const { platform, userId } = this.#parts;
    await platform.kv.set(aheadKey(userId), String(aheadMs));
    this.#storedAheadMs = aheadMs;
  }

  #tell(): void {
    const open = this.#open.held;
    const aheadMs = open ? this.#parts.clock.aheadMs : 0;
    const news = { open, failed: this.#failed, aheadMs };
    // Fixes that were written together are told of once.
    if (this.#told && isAlike(this.#told, news)) return;
    this.#told = news;
    this.#parts.tell(news);
  }
}

const isAlike = (one: PassageNews, other: PassageNews): boolean =>
  one.open === other.open && one.failed === other.failed && one.aheadMs === other.aheadMs;

const DONE: PassageAnswer = { ok: true, notice: null };
const REFUSED: PassageAnswer = { ok: false, notice: null };
