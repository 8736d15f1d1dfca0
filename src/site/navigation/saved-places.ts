import type { ReadStore } from '../../lib/value-store.ts';
import type { SavedMark } from './leg.ts';
import type { SavedRoute } from './route-plan.ts';

/** The user's marks and routes, as navigation needs them. Null until they have been read. */
export interface SavedPlaces {
  marks: ReadStore<readonly SavedMark[] | null>;
  routes: ReadStore<readonly SavedRoute[] | null>;
  /** Has marks and routes read even while no panel shows them. */
  want(): void;
}
