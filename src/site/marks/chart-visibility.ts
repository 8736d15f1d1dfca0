import * as v from 'valibot';
import { keyed, readerOf, record } from '../../lib/schema.ts';
import { parseJson } from '../../lib/unknown-values.ts';
import { isOthersText } from '../records/forget-own-key.ts';
import { announceRecordChange, onRecordChange } from '../records/record-changes.ts';
import type { HostPlatform } from '../storage/platform.ts';

/** What of the user's own things the chart draws. Hiding never deletes. */

export const CHART_ITEM_KINDS = ['mark', 'route', 'trace', 'passage'] as const;
export type ChartItemKind = (typeof CHART_ITEM_KINDS)[number];

export const VISIBILITY_WORDS = {
  hide: (name: string) => `Hide ${name} on the chart`,
  show: (name: string) => `Show ${name} on the chart`,
  showAll: 'SHOW ALL',
  hideAll: 'HIDE ALL',
} as const;

type ByKind<Value> = Readonly<Partial<Record<ChartItemKind, Value>>>;
type Ids = ReadonlySet<string>;

const NONE: Ids = new Set();

export type VisibilityChange = (visibility: ChartVisibility) => ChartVisibility;

/** Members by kind; another release may know more of them. */
const byKind = <Value extends v.GenericSchema<unknown, unknown>>(value: Value) =>
  v.optional(keyed(value), {});

const readStored = readerOf(
  record({ defaults: byKind(v.boolean()), exceptions: byKind(v.array(v.string())) }),
);

/** One default for each kind, and the items that are the other way. Every change makes a new one. */
export class ChartVisibility {
  static readonly initial = new ChartVisibility({}, {});
  readonly #defaults: ByKind<boolean>;
  readonly #exceptions: ByKind<Ids>;

  private constructor(defaults: ByKind<boolean>, exceptions: ByKind<Ids>) {
    this.#defaults = defaults;
    this.#exceptions = exceptions;
  }

  showsByDefault(kind: ChartItemKind): boolean {
    return this.#defaults[kind] ?? kind === 'mark';
  }

  isVisible(id: string, kind: ChartItemKind): boolean {
    return this.showsByDefault(kind) !== this.#exceptionsOf(kind).has(id);
  }

  /** Whether an item of the kind could be drawn at all. */
  showsAnything(kind: ChartItemKind): boolean {
    return this.showsByDefault(kind) || this.#exceptionsOf(kind).size > 0;
  }

  visible(ids: readonly string[], kind: ChartItemKind): string[] {
    return ids.filter((id) => this.isVisible(id, kind));
  }

  hasHidden(ids: readonly string[], kind: ChartItemKind): boolean {
    return ids.some((id) => !this.isVisible(id, kind));
  }

  equals(other: ChartVisibility): boolean {
    return this === other || this.encoded() === other.encoded();
  }

  setVisible(visible: boolean, id: string, kind: ChartItemKind): ChartVisibility {
    return this.setEachVisible(visible, [id], kind);
  }

  setEachVisible(visible: boolean, ids: readonly string[], kind: ChartItemKind): ChartVisibility {
    const exceptions = new Set(this.#exceptionsOf(kind));
    for (const id of ids) {
      if (visible === this.showsByDefault(kind)) exceptions.delete(id);
      else exceptions.add(id);
    }
    return new ChartVisibility(this.#defaults, { ...this.#exceptions, [kind]: exceptions });
  }

  toggle(id: string, kind: ChartItemKind): ChartVisibility {
    return this.setVisible(!this.isVisible(id, kind), id, kind);
  }

  setAll(visible: boolean, kind: ChartItemKind): ChartVisibility {
    const exceptions = { ...this.#exceptions, [kind]: NONE };
    return new ChartVisibility({ ...this.#defaults, [kind]: visible }, exceptions);
  }

  setAllKinds(visible: boolean): ChartVisibility {
    return CHART_ITEM_KINDS.reduce<ChartVisibility>((all, kind) => all.setAll(visible, kind), this);
  }

  /** Drops what was remembered of an item that has been deleted. */
  forget(id: string, kind: ChartItemKind): ChartVisibility {
    return this.#exceptionsOf(kind).has(id)
      ? this.setVisible(this.showsByDefault(kind), id, kind)
      : this;
  }

  encoded(owner: { userId?: string } = {}): string {
    const kinds = CHART_ITEM_KINDS.filter((kind) => this.#exceptionsOf(kind).size > 0);
    return JSON.stringify({
      ...owner,
      defaults: Object.fromEntries(
        CHART_ITEM_KINDS.flatMap((kind) =>
          this.#defaults[kind] === undefined ? [] : [[kind, this.#defaults[kind]]],
        ),
      ),
      exceptions: Object.fromEntries(
        kinds.map((kind) => [kind, [...this.#exceptionsOf(kind)].sort()]),
      ),
    });
  }

  /** Null for a text that is none of its own. */
  static decode(text: string): ChartVisibility | null {
    const stored = readStored(parseJson(text));
    if (!stored) return null;
    const { defaults, exceptions } = stored;
    const known = CHART_ITEM_KINDS.filter((kind) => exceptions[kind]);
    return new ChartVisibility(
      Object.fromEntries(CHART_ITEM_KINDS.map((kind) => [kind, defaults[kind]])),
      Object.fromEntries(known.map((kind) => [kind, new Set(exceptions[kind])])),
    );
  }

  #exceptionsOf(kind: ChartItemKind): Ids {
    return this.#exceptions[kind] ?? NONE;
  }
}

/** Marks that are drawn; some are drawn whatever the user hides, such as the one steered for. */
export const marksShownOnChart = <Mark extends { id: string }>(
  marks: readonly Mark[],
  visibility: ChartVisibility,
  always: ReadonlySet<string>,
): Mark[] => marks.filter(({ id }) => always.has(id) || visibility.isVisible(id, 'mark'));

export const hiddenMarkIds = (
  marks: readonly { id: string }[],
  visibility: ChartVisibility,
): string[] => marks.map(({ id }) => id).filter((id) => !visibility.isVisible(id, 'mark'));

export const VISIBILITY_KEY = 'zavo.chart.visibility';

/** What another account has hidden says nothing of this one's marks. */
const decodeKept = (text: unknown, userId: string): ChartVisibility =>
  (typeof text === 'string' && !isOthersText(text, userId) ? ChartVisibility.decode(text) : null) ??
  ChartVisibility.initial;

export const loadChartVisibility = (
  platform: Pick<HostPlatform, 'records'>,
  userId: string,
): Promise<ChartVisibility> =>
  platform.records.get('kv', VISIBILITY_KEY).then(
    (text) => decodeKept(text, userId),
    () => ChartVisibility.initial,
  );

/**
 * Changes what is stored, which another tab may have changed meanwhile, and answers what became of it.
 * Null when the device refused it; the choice then lasts as long as the page.
 */
export async function saveChartVisibility(
  platform: Pick<HostPlatform, 'records'>,
  userId: string,
  change: VisibilityChange,
): Promise<ChartVisibility | null> {
  try {
    const text = await platform.records.change('kv', VISIBILITY_KEY, (kept) =>
      change(decodeKept(kept, userId)).encoded({ userId }),
    );
    await announceRecordChange({ namespace: 'kv', userId, ids: [VISIBILITY_KEY] });
    return decodeKept(text, userId);
  } catch {
    return null;
  }
}

/** Calls whenever this tab or another one has changed what is stored; returns the end. */
export const onVisibilityStored = (listener: () => void): (() => void) =>
  onRecordChange(({ namespace, ids }) => {
    if (namespace === 'kv' && ids?.includes(VISIBILITY_KEY)) listener();
  });
