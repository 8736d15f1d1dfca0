import { useEffect, useState } from 'react';
import { pageLocalStorage, safeLocalTexts } from '../../sync/local-storage.ts';

export type MapProjection = 'globe' | 'mercator';

const STORAGE_KEY = 'zavo:map-projection';
const ADDRESS_KEY = 'proj';
const CHANGE_EVENT = 'zavo:projection-change';

const isProjection = (value: unknown): value is MapProjection =>
  value === 'globe' || value === 'mercator';

/** Whether the chart lies on a globe; the same for every part of the page. */
export function useProjection() {
  const [projection, take] = useState(readProjection);
  useEffect(() => {
    const follow = (event: Event) => {
      const detail: unknown = Reflect.get(event, 'detail');
      if (isProjection(detail)) take(detail);
    };
    window.addEventListener(CHANGE_EVENT, follow);
    return () => window.removeEventListener(CHANGE_EVENT, follow);
  }, []);
  return { projection, setProjection };
}

/** The page's address decides before the device's own choice. */
export function readProjection(): MapProjection {
  if (typeof window === 'undefined') return 'globe';
  const asked = new URLSearchParams(location.search).get(ADDRESS_KEY);
  const stored = safeLocalTexts(pageLocalStorage()).read(STORAGE_KEY);
  return [asked, stored].find(isProjection) ?? 'globe';
}

/** The globe is what everybody gets, so only the other choice is written down. */
export function setProjection(projection: MapProjection): void {
  const storage = safeLocalTexts(pageLocalStorage());
  const address = new URL(location.href);
  if (projection === 'globe') {
    storage.remove(STORAGE_KEY);
    address.searchParams.delete(ADDRESS_KEY);
  } else {
    storage.write(STORAGE_KEY, projection);
    address.searchParams.set(ADDRESS_KEY, projection);
  }
  try {
    // The router keeps its own notes in the entry's state.
    history.replaceState(history.state, '', address);
  } catch {
    // Browsers refuse when an address changes too often; the choice itself stands.
  }
  window.dispatchEvent(new CustomEvent(CHANGE_EVENT, { detail: projection }));
}
