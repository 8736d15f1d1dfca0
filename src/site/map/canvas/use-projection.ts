import { useSyncExternalStore } from 'react';
import { oneOf } from '../../../lib/unknown-values.ts';
import {
  readPreference,
  subscribePreference,
  writePreference,
} from '../../preferences/preference-store.ts';
import { MAP_PROJECTIONS, PREFERENCES } from '../../preferences/table.ts';

export type MapProjection = (typeof MAP_PROJECTIONS)[number];

const ADDRESS_KEY = 'proj';

/** Whether the chart lies on a globe; the same for every part of the page. */
export function useProjection() {
  const projection = useSyncExternalStore(followProjection, readProjection, () => 'globe' as const);
  return { projection, setProjection };
}

/** The page's address decides before the device's own choice. */
export function readProjection(): MapProjection {
  const asked =
    typeof window === 'undefined' ? null : new URLSearchParams(location.search).get(ADDRESS_KEY);
  return oneOf(MAP_PROJECTIONS, asked) ?? readPreference(PREFERENCES.projection);
}

/** The globe is what everybody gets, so only the other choice stands in the address. */
export function setProjection(projection: MapProjection): void {
  const address = new URL(location.href);
  if (projection === 'globe') address.searchParams.delete(ADDRESS_KEY);
  else address.searchParams.set(ADDRESS_KEY, projection);
  try {
    // The router keeps its own notes in the entry's state, and reads the address again when told.
    history.replaceState(history.state, '', address);
    dispatchEvent(new PopStateEvent('popstate', { state: history.state }));
  } catch {
    // Browsers refuse when an address changes too often; the choice itself stands.
  }
  writePreference(PREFERENCES.projection, projection);
}

const followProjection = (listener: () => void) =>
  subscribePreference(PREFERENCES.projection, listener);
