import * as v from 'valibot';
import type { DatabaseBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import { finite, readerOf, record } from '../../../lib/schema.ts';
import { parseJson } from '../../../lib/unknown-values.ts';
import { boatStore } from '../../boats/boat-store.ts';
import { passageStore } from '../../logbook/passage-store.ts';
import type { PassageSummary } from '../../logbook/passage-summary.ts';
import { waypointStore } from '../../marks/waypoint-store.ts';
import { keptCountKey, lostRecordsKey } from '../../records/kept-count.ts';
import { routeStore } from '../../routes/route-store.ts';
import { IDB_NAMESPACES, type Namespace } from '../../storage/browser-database.ts';
import type { LocalTexts } from '../../storage/local-storage.ts';
import type { HostPlatform } from '../../storage/platform.ts';

/**
 * A browser that finds one damaged byte in its database throws all of it away without a word. So what
 * an account has here is counted, and the count kept apart from the database.
 */

export const KEPT_KINDS = ['marks', 'routes', 'boats', 'passages'] as const;
const NOTHING = { marks: 0, routes: 0, boats: 0, passages: 0 };
const KEPT = {
  at: finite,
  counts: v.fallback(record(v.entriesFromList(KEPT_KINDS, v.fallback(finite, 0))), NOTHING),
};
export type KeptCounts = v.InferOutput<typeof KEPT.counts>;

/** How many records there were, deleted ones included; counts of earlier releases have none. */
const total = v.fallback(v.nullable(finite), null);

export const KEPT_NAMESPACES: readonly Namespace[] = ['waypoint', 'route', 'boat', 'passage'];

const LOSS = v.union([
  /** The records are missing or can't be read; they were last seen at this time. */
  record({ kind: v.picklist(['gone', 'unreadable']), ...KEPT }),
  /** So many of the records that there were at this time are missing. */
  record({ kind: v.literal('fewer'), at: finite, missing: finite, total: finite }),
  /** A copy that was made then has taken their place. */
  record({ kind: v.literal('taken-back'), at: finite }),
]);

/** What has become of the records, until the user has read it. */
export type RecordsLoss = v.InferOutput<typeof LOSS>;

const readKept = readerOf(record({ ...KEPT, total }));
const readLoss = readerOf(LOSS);

export interface KeptSurroundings {
  platform: HostPlatform;
  texts: LocalTexts;
  /** On the desktop, which has a copy of the database. */
  bridge: DatabaseBridge | null;
  now(): number;
}

export class KeptRecords {
  readonly #around: KeptSurroundings;
  readonly #userId: string;
  #isChecked = false;

  constructor(around: KeptSurroundings, userId: string) {
    this.#around = around;
    this.#userId = userId;
  }

  /**
   * What there is to tell, or null; nothing while the application starts again. Once for each page, and
   * `underway` when the browser has ended the database under it.
   */
  async check({ underway = false } = {}): Promise<RecordsLoss | null> {
    const { bridge, now } = this.#around;
    const takenBack = await bridge?.takenBackFrom();
    const copyAt = takenBack?.status === 'ok' ? takenBack.value : null;
    if (copyAt !== null) this.#write('lost', { kind: 'taken-back', at: copyAt });
    const loss = await this.#findLoss();
    // By now the copy may be weeks old: the next start decides on what can't be read at the moment.
    if (loss === 'unsure' || (underway && loss?.kind === 'unreadable')) return null;
    this.#isChecked = loss?.kind !== 'unreadable';
    if (!loss || loss.kind === 'fewer') {
      // What a copy lacks is told with its age.
      if (loss && copyAt === null) this.#write('lost', loss);
      void bridge?.opened();
      await this.count();
      return readLoss(this.#read('lost'));
    }
    const answer = await bridge?.takeBack();
    if (answer?.status === 'ok' && answer.value) return null;
    this.#write('lost', loss);
    // A database that is new is counted anew.
    if (loss.kind === 'gone') this.#write('kept', { at: now(), counts: NOTHING, total: 0 });
    return loss;
  }

  /** Keeps how many there are now. */
  async count(): Promise<void> {
    // Until then, the count of a day before tells whether something is missing.
    if (!this.#isChecked) return;
    const { counts, total } = await this.#look();
    this.#write('kept', { at: this.#around.now(), counts, total });
  }

  dismiss(): void {
    this.#around.texts.remove(this.#key('lost'));
  }

  async #findLoss(): Promise<RecordsLoss | 'unsure' | null> {
    const kept = readKept(this.#read('kept'));
    const hadAny = kept !== null && Object.values(kept.counts).some((count) => count > 0);
    try {
      if (this.#around.bridge) await this.#readThrough();
      const { isEmpty, total } = await this.#look();
      if (!hadAny) return null;
      const { at, counts } = kept;
      if (isEmpty) return { kind: 'gone', at, counts };
      const missing = (kept.total ?? 0) - total;
      return missing > 0 ? { kind: 'fewer', at, missing, total: missing + total } : null;
    } catch (failure) {
      console.warn('[records] the database could not be read', failure);
      // The browser's word for damage; a full disk or another tab in the way have others.
      const isDamaged = failure instanceof DOMException && failure.name === 'UnknownError';
      return hadAny && isDamaged
        ? { kind: 'unreadable', at: kept.at, counts: kept.counts }
        : 'unsure';
    }
  }

  /** To list the keys, the browser has to read, and to judge, everything. */
  async #readThrough(): Promise<void> {
    for (const namespace of IDB_NAMESPACES) await this.#around.platform.records.keys(namespace);
  }

  async #look(): Promise<{ isEmpty: boolean; counts: KeptCounts; total: number }> {
    const { platform } = this.#around;
    const user = this.#userId;
    const marks = await waypointStore(platform).list(user);
    const routes = await routeStore(platform).list(user);
    const boats = await boatStore(platform).list(user);
    const passages = await passageStore(platform).list(user);
    return {
      // What was deleted has left a mark, so a database without any record is a new one.
      isEmpty: [marks, routes, boats, passages].every(({ length }) => length === 0),
      counts: {
        marks: marks.filter(isThere).length,
        routes: routes.filter(isThere).length,
        boats: boats.filter(isThere).length,
        passages: passages.filter(isThere).length,
      },
      // A recording that ends too soon leaves nothing behind.
      total:
        marks.length +
        routes.length +
        boats.length +
        passages.filter((each) => !isOpen(each)).length,
    };
  }

  #key(name: 'kept' | 'lost'): string {
    return name === 'kept' ? keptCountKey(this.#userId) : lostRecordsKey(this.#userId);
  }

  #read(name: 'kept' | 'lost'): unknown {
    return parseJson(this.#around.texts.read(this.#key(name)));
  }

  #write(name: 'kept' | 'lost', value: object): void {
    this.#around.texts.write(this.#key(name), JSON.stringify(value));
  }
}

const isOpen = ({ endedAt, deletedAt }: PassageSummary): boolean =>
  endedAt === null && deletedAt === null;

const isThere = ({ deletedAt }: { deletedAt: number | null }): boolean => deletedAt === null;
