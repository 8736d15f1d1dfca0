import { listOf, membersOf, parseJson } from '../../lib/unknown-values.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { mintRowId } from '../storage/uuid.ts';
import { parsePause, parsePoints } from './parse-passage.ts';
import type { PassagePause, PassagePoint, PassageRecord } from './passage-model.ts';
import {
  announcePassages,
  fixKey,
  openKey,
  passageEntries,
  passageKey,
  passageStore,
  summaryKey,
  tailKey,
} from './passage-store.ts';

/** A day's track is too long to be written whole with every fix; so many fixes may lie beside it. */
const FIXES_APART = 1_000;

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
  /** The times of the fixes that are stored beside the record. */
  apart: Set<number>;
  /** Fixes that the device has not taken yet. */
  unwritten: readonly Fix[];
  /** Something besides new fixes has changed, so the whole record has to be written. */
  isWholeDue: boolean;
  /** The stored record is by this page, and no longer by one that recorded before it. */
  isOwn: boolean;
}

const inHand = new Map<string, Held>();

/** Nothing of it is known to be stored. */
const heldAnew = (passage: PassageRecord): Held => ({
  passage,
  apart: new Set(),
  unwritten: [],
  isWholeDue: true,
  isOwn: false,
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
    const fixes = await this.#readFixes(id);
    const stored = await passageStore(this.#platform).get(this.#userId, id);
    if (stored?.endedAt !== null || stored.deletedAt !== null) {
      await this.forget();
      return null;
    }
    const passage = withFixes(stored, fixes);
    const apart = new Set(fixes.map(({ point }) => point.at));
    const rest = { unwritten: [], isWholeDue: false, isOwn: false };
    inHand.set(this.#userId, { passage, apart, ...rest });
    return passage;
  }

  async begin(passage: PassageRecord): Promise<void> {
    await this.#platform.records.clear('passage', fixKey(this.#userId));
    const held = heldAnew(passage);
    await this.#writeWhole(held, passage);
    await this.#platform.kv.set(openKey(this.#userId), passage.id);
    inHand.set(this.#userId, held);
  }

  /**
   * Begins to write a fix at once, without a question to the disk before, so that a page that ends the
   * next moment leaves it behind. Null when the passage is not in hand.
   */
  jot(add: (passage: PassageRecord) => PassageRecord): Promise<PassageRecord> | null {
    const held = inHand.get(this.#userId);
    if (!held) return null;
    const before = held.passage;
    const passage = add(before);
    if (passage !== before) {
      const gap = passage.pauses.length > before.pauses.length ? passage.pauses.at(-1)! : null;
      held.passage = passage;
      held.unwritten = [...held.unwritten, { point: passage.points.at(-1)!, gap }];
    }
    return this.save().then(() => passage);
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
    if (!held) return;
    const { apart, unwritten } = held;
    const count = apart.size + unwritten.length;
    const isWholeDue = held.isWholeDue || (unwritten.length > 0 && count % FIXES_APART === 0);
    await (isWholeDue ? this.#writeWhole(held, held.passage) : this.#writeFixes(held));
  }

  /** Another page writes now. Fixes that were still on their way are left for it to gather. */
  async leave(): Promise<void> {
    const held = inHand.get(this.#userId);
    inHand.delete(this.#userId);
    if (held) await this.#writeFixes(held);
  }

  /** With the last fixes of a page that wrote before and was slow to notice that it no longer does. */
  async gather(): Promise<PassageRecord | null> {
    const passage = await this.load();
    const held = inHand.get(this.#userId);
    if (!passage || !held) return null;
    const fixes = await this.#readFixes(passage.id);
    for (const { point } of fixes) held.apart.add(point.at);
    held.passage = withFixes(held.passage, fixes);
    return held.passage;
  }

  /** The ended passage, or null for none, is safe before anything forgets that it was open. */
  async end(passage: PassageRecord | null): Promise<void> {
    const held = inHand.get(this.#userId);
    if (held) await this.#writeWhole(held, passage);
    await this.forget();
  }

  async forget(): Promise<void> {
    inHand.delete(this.#userId);
    await this.#platform.kv.remove(openKey(this.#userId));
    await this.#platform.kv.remove(tailKey(this.#userId));
  }

  async #writeFixes(held: Held): Promise<void> {
    const { passage, unwritten } = held;
    if (unwritten.length === 0) return;
    await this.#platform.records.putMany(
      'passage',
      unwritten.map((fix) => [
        fixKey(this.#userId, passage.id, fix.point.at),
        { userId: this.#userId, ...fix },
      ]),
    );
    for (const { point } of unwritten) held.apart.add(point.at);
    held.unwritten = held.unwritten.filter((fix) => !unwritten.includes(fix));
  }

  /** Takes in the fixes that lay apart. Null leaves nothing of the passage. */
  async #writeWhole(held: Held, passage: PassageRecord | null): Promise<void> {
    const { id } = held.passage;
    const { unwritten } = held;
    const apart = [...held.apart];
    const whole = new Map<string, object>(passage ? passageEntries(this.#userId, passage) : []);
    const recordKey = passageKey(this.#userId, id);
    const keys = [
      recordKey,
      summaryKey(this.#userId, id),
      ...apart.map((at) => fixKey(this.#userId, id, at)),
    ];
    await this.#platform.records.changeMany('passage', keys, (value, key) => {
      if (key !== recordKey) return whole.get(key) ?? null;
      if (held.isOwn && membersOf(value).writer !== PAGE)
        throw new Error('Another page has taken over this passage');
      return passage && { ...whole.get(key), writer: PAGE };
    });
    for (const at of apart) held.apart.delete(at);
    held.unwritten = held.unwritten.filter((fix) => !unwritten.includes(fix));
    Object.assign(held, { isWholeDue: false, isOwn: true });
    await announcePassages(this.#userId, [id]);
  }

  async #readFixes(id: string): Promise<Fix[]> {
    const { records, kv } = this.#platform;
    const entries = await records.getAll('passage', fixKey(this.#userId, id));
    const fixes = entries.flatMap((entry) => {
      const { point, gap } = membersOf(entry);
      return parsePoints([point]).map((read) => ({ point: read, gap: parsePause(gap) }));
    });
    const tail = membersOf(parseJson(await kv.get(tailKey(this.#userId))));
    const older = tail.id === id ? parsePoints(listOf(tail.points)) : [];
    return [...older.map((point) => ({ point, gap: null })), ...fixes];
  }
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
