import { createValueStore, type ReadStore } from '../../lib/value-store.ts';
import type { ChangeAnswer } from '../records/change-answer.ts';
import {
  EMPTY_SELECTION,
  type MarkSelection,
  type PickModifiers,
  pickMark,
  pruneSelection,
  selectAll,
  selectedInOrder,
} from './mark-selection.ts';
import { waypointRejectionText } from './marks-words.ts';

export interface MarkPicks {
  selectedIds: ReadonlySet<string>;
  /** Those that the list shows, in its order: only what the user sees is deleted. */
  deletableIds: readonly string[];
  /** A press on the chart drops a mark. */
  dropArmed: boolean;
  /** What went wrong last, in a sentence. */
  error: string | null;
}

interface MarkSelectionDeps {
  marks: ReadStore<{ records: readonly { id: string }[] }>;
  moveMark(id: string, lat: number, lon: number): Promise<ChangeAnswer>;
  dropMark(lat: number, lon: number): Promise<ChangeAnswer>;
}

/** The selection that the list and the chart share. */
export class MarkSelectionController implements ReadStore<MarkPicks> {
  readonly #deps: MarkSelectionDeps;
  readonly #picks = createValueStore<MarkPicks>({
    selectedIds: EMPTY_SELECTION.ids,
    deletableIds: [],
    dropArmed: false,
    error: null,
  });
  #selection = EMPTY_SELECTION;
  /** The ids that the list shows; null while there is none. */
  #listed: readonly string[] | null = null;

  constructor(deps: MarkSelectionDeps) {
    this.#deps = deps;
  }

  readonly get = (): MarkPicks => this.#picks.get();
  readonly subscribe = (listener: () => void): (() => void) => this.#picks.subscribe(listener);

  /** Lets go of marks that are deleted, until the returned function is called. */
  readonly start = (): (() => void) =>
    this.#deps.marks.subscribe(() => this.#select(this.#selection));

  /** The ids that the list shows, in its order; none when a search matches nothing. */
  readonly reportOrder = (ids: readonly string[]): void => {
    this.#listed = ids;
    this.#select(this.#selection);
  };

  readonly pick = (id: string, modifiers: PickModifiers): void =>
    this.#select(pickMark(this.#selection, id, modifiers, this.#order()), { error: null });

  readonly selectAll = (): void => this.#select(selectAll(this.#order(), this.#selection.anchor));

  readonly clear = (): void => this.#select(EMPTY_SELECTION, { error: null });

  readonly toggleDrop = (): void => this.#tell({ dropArmed: !this.get().dropArmed, error: null });

  readonly cancelDrop = (): void => this.#tell({ dropArmed: false });

  readonly drop = async (lat: number, lon: number): Promise<ChangeAnswer> => {
    // A second press may come before a slow disk has answered.
    this.cancelDrop();
    const answer = await this.#deps.dropMark(lat, lon);
    this.#tell({ ...(!answer.ok && { dropArmed: true }), ...errorOf(answer) });
    return answer;
  };

  readonly move = async (id: string, lat: number, lon: number): Promise<ChangeAnswer> => {
    const answer = await this.#deps.moveMark(id, lat, lon);
    this.#tell(errorOf(answer));
    return answer;
  };

  #order(): readonly string[] {
    return this.#listed ?? this.#deps.marks.get().records.map(({ id }) => id);
  }

  #select(selection: MarkSelection, change: Partial<MarkPicks> = {}): void {
    const existing = new Set(this.#deps.marks.get().records.map(({ id }) => id));
    this.#selection = pruneSelection(selection, existing);
    const deletableIds = selectedInOrder(this.#selection, this.#order());
    const isSame = deletableIds.join() === this.get().deletableIds.join();
    this.#tell({
      ...change,
      selectedIds: this.#selection.ids,
      ...(!isSame && { deletableIds }),
    });
  }

  #tell(change: Partial<MarkPicks>): void {
    const before = this.get();
    const names = Object.keys(change) as (keyof MarkPicks)[];
    if (names.some((name) => change[name] !== before[name])) {
      this.#picks.set({ ...before, ...change });
    }
  }
}

const errorOf = (answer: ChangeAnswer): Pick<MarkPicks, 'error'> => ({
  error: answer.ok ? null : waypointRejectionText(answer.rejection),
});
