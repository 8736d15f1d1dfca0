/*
 * Works out what is picked, without ever changing a selection in place: each toggle returns a new
 * set or the one it was given. Group toggles go through `toggleChoice` area by area, so the rule
 * that keeps a chart producer and its areas apart holds for them too. The totals are then read
 * from the resulting set.
 */
import { type ChoiceGroup, isChart, type OfflineChoice } from './choices.ts';

/** Ids of the choices that the user has picked. */
export type Selection = ReadonlySet<string>;

type Choices = readonly OfflineChoice[];

/** A producer whose tiles are offered by areas as well. */
export const spansAreas = ({ id }: OfflineChoice, choices: Choices): boolean =>
  choices.some(({ kind, sources }) => kind === 'area' && sources.includes(id));

export const pickableOnChart = (choice: OfflineChoice, choices: Choices): boolean =>
  choice.kind === 'area' || !spansAreas(choice, choices);

/**
 * False for a land producer, which may therefore stay beside any area.
 */
export const isWholeChartProducer = ({ kind, members }: OfflineChoice): boolean =>
  kind === 'producer' && members.every(isChart);

/** A whole producer of charts and an area cut from it are never picked together. */
export function toggleChoice(
  selection: Selection,
  choice: OfflineChoice,
  choices: Choices,
): Selection {
  const next = new Set(selection);
  // `delete` answers true if the choice was picked, so this press takes it out and touches nothing
  // else.
  if (next.delete(choice.id)) return next;
  next.add(choice.id);
  if (isWholeChartProducer(choice)) {
    for (const { id, kind, sources } of choices) {
      if (kind === 'area' && sources.includes(choice.id)) next.delete(id);
    }
  } else if (choice.kind === 'area') {
    // Only chart members count; without the filter, picking an area would also drop the land base.
    for (const { source } of choice.members.filter(isChart)) next.delete(source);
  }
  return next;
}

export type GroupState = 'none' | 'some' | 'all';

export function groupSelectionState({ areas }: ChoiceGroup, selection: Selection): GroupState {
  const count = areas.filter(({ id }) => selection.has(id)).length;
  // Comes first so that a group without areas is 'none', not 'all'.
  if (count === 0) return 'none';
  return count === areas.length ? 'all' : 'some';
}

export function toggleGroup(selection: Selection, group: ChoiceGroup, choices: Choices): Selection {
  const isWhole = groupSelectionState(group, selection) === 'all';
  // Toggles only the areas that differ from the goal: the picked ones if all are picked, else the
  // unpicked ones.
  return group.areas
    .filter(({ id }) => selection.has(id) === isWhole)
    .reduce((next, area) => toggleChoice(next, area, choices), selection);
}

export interface BasketTotals {
  count: number;
  bytes: number;
  /** Picked, but not to be had for this application yet. */
  unsized: readonly OfflineChoice[];
}

export function basketTotals(selection: Selection, choices: Choices): BasketTotals {
  // Starts from the choices, so ids that the catalogue no longer has are ignored.
  const picked = choices.filter(({ id }) => selection.has(id));
  return {
    count: picked.length,
    bytes: picked.reduce((sum, { pmtilesBytes }) => sum + (pmtilesBytes ?? 0), 0),
    unsized: picked.filter(({ pmtilesBytes }) => pmtilesBytes === null),
  };
}

/**
 * A basket that fills the budget exactly still fits; a null budget sets no limit.
 */
export const overBudget = (bytes: number, budget: number | null): boolean =>
  budget !== null && bytes > budget;
