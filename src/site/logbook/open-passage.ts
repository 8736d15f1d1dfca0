import { heardElsewhere } from '../../lib/dropped-failures.ts';
import { listOf, membersOf, parseJson } from '../../lib/unknown-values.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { mintRowId } from '../storage/uuid.ts';
import { openKey, tailKey } from './open-passage-texts.ts';
import type { GrowTrack } from './passage-model.ts';
import {
  type PassagePause,
  type PassagePoint,
  type PassageRecord,
  parsePause,
  parsePoints,
} from './passage-record.ts';
import {
  announcePassages,
  fixesKey,
  passageEntries,
  passageKey,
  passageStore,
  summaryKey,
} from './passage-store.ts';

/**
 * A day's track is too long to be written whole with every fix. So many may lie beside it, or a tenth of a
 * long one: a fix then costs the same however long the track.
 */
const FIXES_APART = 1_000;
const nextWhole = ({ points }: PassageRecord) =>
  points.length + Math.max(FIXES_APART, points.length / 10);

/** Tells what this page has written from what another one has. */
const PAGE = mintRowId();

/** A point, and the silence that it ended. */
interface Fix {
  point: PassagePoint;
  gap: PassagePause | null;
}

/** The open passage of an account as this page has it, which is never less than what is stored. */
interface Held {
  passage: PassageRecord;
  /** The passage's points, once this page has added to them. */
  track: PassagePoint[] | null;
  /** This page's fixes beside the record lie in these; the last one takes the next fix. */
  batches: readonly string[];
  /** The keys of fixes that an earlier page has left there. */
  strays: readonly string[];
  /** Fixes that the device has not taken yet. */
  unwritten: readonly Fix[];
  /** With so many points the whole record is written again. */
  wholeDueAt: number;
  /** Something besides new fixes has changed, so the whole record has to be written. */
  isWholeDue: boolean;
  /** The stored record is by this page, and no longer by one that recorded before it. */
  isOwn: boolean;
  /** The write that is under way, and the one that comes after it. */
  writing: Promise<void> | null;
  next: Promise<void> | null;
}

const inHand = new Map<string, Held>();

/** Nothing of it is known to be stored. */
const heldAnew = (passage: PassageRecord): Held => ({
  passage,
  track: null,
  batches: [mintRowId()],
  strays: [],
  unwritten: [],
  wholeDueAt: nextWhole(passage),
  isWholeDue: true,
  isOwn: false,
  writing: null,
  next: null,
});

/** The one passage that an account is recording on this device. Only one page at a time may write it. */
export class OpenPassage {
  readonly #platform: HostPlatform;
  readonly #userId: string;

  constructor(platform: HostPlatform, userId: string) {
    this.#platform = platform;
    this.#userId = userId;
  }

  /** As this page has it, without a question to the disk. */
  get held(): PassageRecord | null {
    return inHand.get(this.#userId)?.passage ?? null;
  }

  /** Whether a passage is the open one of the account, whichever page writes it. */
  async isOpen(id: string): Promise<boolean> {
    return (await this.#platform.kv.get(openKey(this.#userId))) === id;
  }

  /**
   * As it is stored, for a page that begins to write it. What that page has seen of the passage, told by
   * the one that wrote before, may be more than the device had room for. A full one can't even be read.
   */
  async takeOver(seen: PassageRecord | null): Promise<PassageRecord | null> {
    inHand.delete(this.#userId);
    const stored = await this.load().catch((failure: unknown) => {
      if (!seen) throw failure;
      inHand.set(this.#userId, heldAnew(seen));
      return seen;
    });
    const held = inHand.get(this.#userId);
    if (!stored || !held || seen?.id !== stored.id) return stored;
    if (seen.points.length <= stored.points.length) return stored;
    Object.assign(held, { passage: seen, isWholeDue: true });
    return seen;
  }

  async load(): Promise<PassageRecord | null> {
    const held = inHand.get(this.#userId);
    if (held) return held.passage;
    const id = await this.#platform.kv.get(openKey(this.#userId));
    if (id === null) return null;
    // Read before the record: whoever moves them there does it in one step.
    const { fixes, keys } = await this.#readFixes(id);
    const stored = await passageStore(this.#platform).get(this.#userId, id);
    if (stored?.endedAt !== null || stored.deletedAt !== null) {
      await this.forget();
      return null;
    }
    const passage = withFixes(stored, fixes);
    const wholeDueAt = nextWhole(stored);
    inHand.set(this.#userId, {
      ...heldAnew(passage),
      strays: keys,
      wholeDueAt,
      isWholeDue: false,
    });
    return passage;
  }

  async begin(passage: PassageRecord): Promise<void> {
    await this.#platform.records.clear('passage', fixesKey(this.#userId));
    const held = heldAnew(passage);
    await this.#writeWhole(held, passage);
    await this.#platform.kv.set(openKey(this.#userId), passage.id);
    inHand.set(this.#userId, held);
  }

  /**
   * Begins to write a fix at once, without a question to the disk before, so that a page that ends the
   * next moment leaves it behind; one that may wait goes with the next write. Null when the passage is not
   * in hand.
   */
  jot(
    add: (passage: PassageRecord, grow: GrowTrack) => PassageRecord,
    mayWait: boolean,
  ): Promise<PassageRecord> | null {
    const held = inHand.get(this.#userId);
    if (!held) return null;
    const before = held.passage;
    const passage = add(before, (points, point) => {
      // The track grows in place, under the records of before, too: the browser would else do little but
      // clear away copies of it.
      held.track = held.track === points ? held.track : [...points];
      held.track.push(point);
      return held.track;
    });
    if (passage !== before) {
      const gap = passage.pauses.length > before.pauses.length ? passage.pauses.at(-1)! : null;
      held.passage = passage;
      held.unwritten = [...held.unwritten, { point: passage.points.at(-1)!, gap }];
    }
    return mayWait ? Promise.resolve(passage) : this.save().then(() => passage);
  }

  /** Holds what the passage has become, and writes it. */
  async change(passage: PassageRecord): Promise<void> {
    const held = inHand.get(this.#userId);
    if (held) Object.assign(held, { passage, isWholeDue: true });
    await this.save();
  }

  /** Writes what is not written yet; a fix alone costs little, however long the track. */
  async save(): Promise<void> {
    const held = inHand.get(this.#userId);
    if (held) await this.#writeInTurn(held);
  }

  /** One write at a time, however slow the device: the next one takes all that has come since. */
  #writeInTurn(held: Held): Promise<void> {
    if (held.writing) {
      held.next ??= held.writing.catch(heardElsewhere).then(() => {
        held.next = null;
        return this.#writeInTurn(held);
      });
      return held.next;
    }
    held.writing = this.#writeDue(held).finally(() => {
      held.writing = null;
    });
    return held.writing;
  }

  async #writeDue(held: Held): Promise<void> {
    // The record is another page's by now.
    if (inHand.get(this.#userId) !== held) return this.#writeFixes(held);
    const { length } = held.passage.points;
    const isTooLong = held.unwritten.length > 0 && length >= held.wholeDueAt;
    // A device that refuses it is not asked again with every fix.
    if (isTooLong) held.wholeDueAt = length + FIXES_APART;
    await (held.isWholeDue || isTooLong
      ? this.#writeWhole(held, held.passage)
      : this.#writeFixes(held));
  }

  /** Leaves the latest fixes for whichever page writes next to gather, and nothing else. */
  async leaveFixes(): Promise<void> {
    const held = inHand.get(this.#userId);
    if (held) await this.#writeFixes(held);
  }

  /** Another page writes now. */
  leave(): void {
    inHand.delete(this.#userId);
  }

  /** With the last fixes of a page that wrote before and was slow to notice that it no longer does. */
  async gather(): Promise<PassageRecord | null> {
    const passage = await this.load();
    const held = inHand.get(this.#userId);
    if (!passage || !held) return null;
    const { fixes } = await this.#readFixes(passage.id);
    held.passage = withFixes(held.passage, fixes);
    return held.passage;
  }

  /** The ended passage, or null for none, is safe before anything forgets that it was open. */
  async end(passage: PassageRecord | null): Promise<void> {
    const held = inHand.get(this.#userId);
    if (held) {
      // A write that came after the last one would open it again.
      await (held.next ?? held.writing)?.catch(heardElsewhere);
      await this.#writeWhole(held, passage);
      await this.#platform.records.clear('passage', fixesKey(this.#userId, held.passage.id));
    }
    await this.forget();
  }

  async forget(): Promise<void> {
    inHand.delete(this.#userId);
    await this.#platform.kv.remove(openKey(this.#userId));
    await this.#platform.kv.remove(tailKey(this.#userId));
  }

  async #writeFixes(held: Held): Promise<void> {
    const { passage, unwritten, batches } = held;
    if (unwritten.length === 0) return;
    const place = fixesKey(this.#userId, passage.id, batches.at(-1)!);
    await this.#platform.records.putMany(
      'passage',
      unwritten.map((fix) => [`${place}${fix.point.at}`, { userId: this.#userId, ...fix }]),
    );
    forgetWritten(held, unwritten);
  }

  /** Takes in the fixes that lay apart. Null leaves nothing of the passage. */
  async #writeWhole(held: Held, passage: PassageRecord | null): Promise<void> {
    const { id } = held.passage;
    const { unwritten, batches, isWholeDue } = held;
    // What comes or changes meanwhile isn't in this record.
    held.batches = [...batches, mintRowId()];
    held.isWholeDue = false;
    const whole = new Map<string, object>(passage ? passageEntries(this.#userId, passage) : []);
    const recordKey = passageKey(this.#userId, id);
    const keys = [recordKey, summaryKey(this.#userId, id)];
    const write = this.#platform.records.changeMany('passage', keys, (value, key) => {
      if (key !== recordKey) return whole.get(key) ?? null;
      if (held.isOwn && membersOf(value).writer !== PAGE)
        throw new Error('Another page has taken over this passage');
      return passage && { ...whole.get(key), writer: PAGE };
    });
    await write.catch((failure: unknown) => {
      held.isWholeDue ||= isWholeDue;
      throw failure;
    });
    forgetWritten(held, unwritten);
    Object.assign(held, { isOwn: true, wholeDueAt: nextWhole(passage ?? held.passage) });
    await this.#removeApart(held, batches);
    await announcePassages(this.#userId, [id]);
  }

  /** The record has them now. What the device doesn't remove does no harm, and goes with the next ones. */
  async #removeApart(held: Held, batches: readonly string[]): Promise<void> {
    const { records } = this.#platform;
    const { strays, passage } = held;
    try {
      for (const batch of batches) {
        await records.clear('passage', fixesKey(this.#userId, passage.id, batch));
      }
      held.batches = held.batches.filter((batch) => !batches.includes(batch));
      for (let from = 0; from < strays.length; from += FIXES_APART) {
        await records.changeMany('passage', strays.slice(from, from + FIXES_APART), () => null);
      }
      held.strays = [];
    } catch (failure) {
      console.warn('[passage] fixes that the record has were not removed', failure);
    }
  }

  async #readFixes(id: string): Promise<{ fixes: Fix[]; keys: readonly string[] }> {
    const { records, kv } = this.#platform;
    const place = fixesKey(this.#userId, id);
    // A key that comes after them is of a fix that nobody has read.
    const keys = await records.keys('passage', place);
    const entries = await records.getAll('passage', place);
    const fixes = entries.flatMap((entry) => {
      const { point, gap } = membersOf(entry);
      return parsePoints([point]).map((read) => ({ point: read, gap: parsePause(gap) }));
    });
    const tail = membersOf(parseJson(await kv.get(tailKey(this.#userId))));
    const older = tail.id === id ? parsePoints(listOf(tail.points)) : [];
    return { fixes: [...older.map((point) => ({ point, gap: null })), ...fixes], keys };
  }
}

function forgetWritten(held: Held, fixes: readonly Fix[]): void {
  const written = new Set(fixes);
  held.unwritten = held.unwritten.filter((fix) => !written.has(fix));
}

/** The passage with the fixes that it lacked, each put in its place by time. */
function withFixes(passage: PassageRecord, fixes: readonly Fix[]): PassageRecord {
  const known = new Set(passage.points.map(({ at }) => at));
  const missing = fixes.filter(({ point }) => !known.has(point.at));
  if (missing.length === 0) return passage;
  const points = [...passage.points, ...missing.map(({ point }) => point)];
  return {
    ...passage,
    points: points.sort((one, other) => one.at - other.at),
    pauses: [...passage.pauses, ...missing.flatMap(({ gap }) => gap ?? [])],
  };
}
