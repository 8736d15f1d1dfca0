import { useEffect, useSyncExternalStore } from 'react';
import { createValueStore, type ValueStore } from '../../lib/value-store.ts';
import type { ActivityInput } from '../map/loading/milestones.ts';
import type { MenuFacts } from './menu/menu-statuses.ts';

/** What features say of themselves, for the parts of the frame that speak of all of them. */

export type FeatureActivity = Omit<ActivityInput, 'chart'>;

const activity = createValueStore<FeatureActivity>({
  warnings: 'idle',
  forecast: 'idle',
  conditions: 'idle',
  search: 'idle',
  tide: 'idle',
  sync: null,
  marks: null,
});

const menuFacts = createValueStore<MenuFacts>({
  recorder: null,
  marks: null,
  routes: null,
  warnings: null,
  conditions: null,
  activeBoatName: null,
});

/** Says what a feature is at, in its own word, while the caller is on the screen. */
export const useReportActivity = <Name extends keyof FeatureActivity>(
  name: Name,
  word: FeatureActivity[Name],
): void => useReport(activity, name, word);

/** Gives the menu what it says beside a view; the value must stay the same object while it says the same. */
export const useReportToMenu = <Name extends keyof MenuFacts>(
  name: Name,
  fact: MenuFacts[Name],
): void => useReport(menuFacts, name, fact);

export const useFeatureActivity = (): FeatureActivity =>
  useSyncExternalStore(activity.subscribe, activity.get);

export const useMenuFacts = (): MenuFacts =>
  useSyncExternalStore(menuFacts.subscribe, menuFacts.get);

function useReport<Board, Name extends keyof Board>(
  board: ValueStore<Board>,
  name: Name,
  value: Board[Name],
): void {
  useEffect(() => {
    const before = board.get()[name];
    board.set({ ...board.get(), [name]: value });
    return () => board.set({ ...board.get(), [name]: before });
  }, [board, name, value]);
}
