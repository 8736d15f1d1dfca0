import { listOf, membersOf, parseJson } from '../../lib/records.ts';
import type { HostPlatform } from '../sync/platform.ts';
import { onRecordChange } from '../sync/record-changes.ts';
import { parsePoints } from './parse-passage.ts';
import { isPassagePaused, type PassageRecord } from './passage-model.ts';
import { openKey, passageStore, tailKey } from './passage-store.ts';

/** A day's track is too long to be written whole with every fix; so many points wait apart. */
const TAIL_POINTS = 300;

/** As this page last wrote or read them: a long track is not read anew for every fix. */
const inHand = new Map<string, InHand>();

interface InHand {
  passage: PassageRecord;
  /** So many of its points are in the record itself. */
  written: number;
  letGo(): void;
}

function keepInHand(userId: string, passage: PassageRecord, written: number): void {
  const letGo =
    inHand.get(userId)?.letGo ??
    // Somebody else may pause or end the passage, in another tab.
    onRecordChange((change) => {
      if (change.namespace === 'passage' && change.userId === userId) letGoOf(userId);
    });
  inHand.set(userId, { passage, written, letGo });
}

function letGoOf(userId: string): void {
  inHand.get(userId)?.letGo();
  inHand.delete(userId);
}

/** Whether a fix is all that is new, and the tail has room for it. */
const isFixAlone = (before: PassageRecord, passage: PassageRecord, written: number): boolean =>
  before.points !== passage.points &&
  before.pauses.length === passage.pauses.length &&
  !isPassagePaused(passage) &&
  passage.points.length - written < TAIL_POINTS;

/** The one passage that an account is recording on this device. */
export class OpenPassage {
  readonly #platform: HostPlatform;
  readonly #userId: string;

  constructor(platform: HostPlatform, userId: string) {
    this.#platform = platform;
    this.#userId = userId;
  }

  /** As it is stored, whoever wrote it. */
  loadAnew(): Promise<PassageRecord | null> {
    letGoOf(this.#userId);
    return this.load();
  }

  async load(): Promise<PassageRecord | null> {
    const { kv } = this.#platform;
    const id = await kv.get(openKey(this.#userId));
    if (id === null) return null;
    const known = inHand.get(this.#userId)?.passage;
    if (known?.id === id) return known;
    const stored = await passageStore(this.#platform).get(this.#userId, id);
    if (stored?.endedAt === null && stored.deletedAt === null) {
      const passage = await this.#withTail(stored);
      keepInHand(this.#userId, passage, stored.points.length);
      return passage;
    }
    await this.forget();
    return null;
  }

  /**
   * Begins to write a fix at once, without a question to the disk before, so that a page that ends the
   * next moment leaves it behind. Null when more than the fix has to be written, or the passage is not
   * at hand.
   */
  jot(add: (passage: PassageRecord) => PassageRecord): Promise<PassageRecord> | null {
    const known = inHand.get(this.#userId);
    const passage = known && add(known.passage);
    if (!passage || !isFixAlone(known.passage, passage, known.written)) return null;
    inHand.set(this.#userId, { ...known, passage });
    return this.#writeTail(passage, known.written);
  }

  async begin(passage: PassageRecord): Promise<void> {
    await this.write(passage);
    await this.#platform.kv.set(openKey(this.#userId), passage.id);
  }

  /** Writes what the passage has become; a fix alone costs little, however long the track. */
  async save(before: PassageRecord, passage: PassageRecord): Promise<void> {
    const written = inHand.get(this.#userId)?.written ?? 0;
    if (isFixAlone(before, passage, written)) {
      await this.#writeTail(passage, written);
      keepInHand(this.#userId, passage, written);
      return;
    }
    await this.write(passage);
  }

  /** Writes the whole record, and has it at hand for the fix that comes next. */
  async write(passage: PassageRecord): Promise<void> {
    await passageStore(this.#platform).put(this.#userId, passage);
    keepInHand(this.#userId, passage, passage.points.length);
  }

  async #writeTail(passage: PassageRecord, written: number): Promise<PassageRecord> {
    const tail = { id: passage.id, points: passage.points.slice(written) };
    await this.#platform.kv.set(tailKey(this.#userId), JSON.stringify(tail));
    return passage;
  }

  async forget(): Promise<void> {
    letGoOf(this.#userId);
    await this.#platform.kv.remove(openKey(this.#userId));
    await this.#platform.kv.remove(tailKey(this.#userId));
  }

  async #withTail(passage: PassageRecord): Promise<PassageRecord> {
    const tail = membersOf(parseJson(await this.#platform.kv.get(tailKey(this.#userId))));
    if (tail.id !== passage.id) return passage;
    const last = passage.points.at(-1)?.at ?? Number.NEGATIVE_INFINITY;
    const newer = parsePoints(listOf(tail.points)).filter(({ at }) => at > last);
    return newer.length > 0 ? { ...passage, points: [...passage.points, ...newer] } : passage;
  }
}
