/*
 * Keeps the state of the open route in one value store that the panel and the chart can read. Each
 * change goes through `#tell`, which looks the open route up anew among the planned ones and fits
 * the ordinals and the selection to it. A press on a mark either moves the selection or appends
 * the mark through the given dependency, and the outcome is announced. Until `start` is called,
 * changes of the planned routes are not followed.
 */
import { isSameData } from '../../lib/same-data.ts';
import { createValueStore, type ReadStore } from '../../lib/value-store.ts';
import { saidAnew } from '../ui/use-announcement.ts';
import { decideAppendMark, planOrdinals } from './route-builder.ts';
import type { RouteChanges } from './route-changes.ts';
import type { ResolvedRoute } from './route-plans.ts';
import { BUILDING_WORDS as WORDS } from './routes-words.ts';

export interface BuiltRoute {
  /** The route whose legs are shown, and that a press on a mark adds to. */
  open: ResolvedRoute | null;
  /**
   * Badge texts by mark id, null while no route is open.
   */
  ordinals: ReadonlyMap<string, string> | null;
  /** An entry of the open route that was picked on the chart. */
  selectedEntry: number | null;
  /** Why the last change to the route was refused. */
  rejection: string | null;
  announcement: string;
}

interface RouteBuildingDeps {
  planned: ReadStore<readonly ResolvedRoute[]>;
  marks: ReadStore<{ records: readonly { id: string; name: string }[] }>;
  appendMark: RouteChanges['appendMark'];
}

/** The one route that is open: the panel shows its legs while the chart builds it. */
export class RouteBuilding implements ReadStore<BuiltRoute> {
  readonly #deps: RouteBuildingDeps;
  readonly #built = createValueStore<BuiltRoute>({
    open: null,
    ordinals: null,
    selectedEntry: null,
    rejection: null,
    announcement: '',
  });
  /**
   * Kept apart from `open`, since the id may be set before the planned routes contain it. `open`
   * is null until a later update finds the route.
   */
  #openId: string | null = null;

  constructor(deps: RouteBuildingDeps) {
    this.#deps = deps;
  }

  readonly get = (): BuiltRoute => this.#built.get();
  readonly subscribe = (listener: () => void): (() => void) => this.#built.subscribe(listener);

  /** Follows changes of the open route until the returned function is called. */
  readonly start = (): (() => void) => this.#deps.planned.subscribe(() => this.#tell({}));

  /**
   * The id is set first because `#tell` looks the route up by it. Selection and rejection belonged
   * to the route before and are cleared.
   */
  readonly openRoute = (id: string): void => {
    this.#openId = id;
    this.#tell({ selectedEntry: null, rejection: null });
  };

  readonly selectEntry = (selectedEntry: number | null): void => this.#tell({ selectedEntry });

  readonly setRejection = (rejection: string | null): void => this.#tell({ rejection });

  readonly announce = (sentence: string): void =>
    this.#tell({ announcement: saidAnew(this.get().announcement, sentence) });

  readonly pressMark = (markId: string): void => {
    const { open, selectedEntry } = this.get();
    if (!open) return;
    const { entries } = open;
    const { id, waypointIds } = open.route;
    // Decides on all the route's marks, even those just deleted, so that the index fits the stored
    // record.
    const decision = decideAppendMark(markId, waypointIds, selectedEntry);
    const mark = this.#deps.marks.get().records.find((each) => each.id === markId);
    const name = mark?.name ?? markId;
    if (decision.kind === 'ignored') this.announce(WORDS.full);
    else if (decision.kind === 'select') {
      this.selectEntry(decision.index);
      // The spoken place leaves deleted marks out. In a, x, b with x deleted, index 2 is announced
      // as 2 of 2.
      const upTo = waypointIds
        .slice(0, decision.index + 1)
        .filter((each) => entries.includes(each));
      this.announce(WORDS.selected(name, upTo.length, entries.length));
    } else void this.#append(id, { id: markId, name }, entries.length + 1);
  };

  async #append(routeId: string, mark: { id: string; name: string }, place: number): Promise<void> {
    const answer = await this.#deps.appendMark(routeId, mark.id);
    // A success also clears the rejection left by an earlier attempt.
    this.setRejection(answer.ok ? null : answer.rejection);
    if (answer.ok) this.announce(WORDS.appended(mark.name, place));
  }

  #tell(change: Partial<BuiltRoute>): void {
    const before = this.get();
    const open = this.#deps.planned.get().find(({ route }) => route.id === this.#openId) ?? null;
    const entries = open?.entries;
    // While the entries are equal, the same map is passed on, so readers that compare by identity
    // see no change in the ordinals.
    const isSame = isSameData(entries, before.open?.entries);
    // `open` comes last, so what was just looked up wins over the old state.
    const next = { ...before, ...change, open };
    // An index that the route no longer has is dropped: after a cut from 3 marks to 2, a selected
    // 2 becomes null. Without an open route the length counts as 0, which clears any selection.
    const { selectedEntry } = next;
    this.#built.set({
      ...next,
      ordinals: isSame ? before.ordinals : entries ? planOrdinals(entries) : null,
      selectedEntry:
        selectedEntry !== null && selectedEntry < (open?.route.waypointIds.length ?? 0)
          ? selectedEntry
          : null,
    });
  }
}
