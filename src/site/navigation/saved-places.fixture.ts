import { vi } from 'vitest';
import { createValueStore } from '../../lib/value-store.ts';
import type { SavedMark } from './leg.ts';
import type { SavedRoute } from './route-plan.ts';
import type { SavedPlaces } from './saved-places.ts';

/** Marks and routes that a test changes by hand; not read until it says so. */
export const trialPlaces = () =>
  ({
    marks: createValueStore<readonly SavedMark[] | null>(null),
    routes: createValueStore<readonly SavedRoute[] | null>(null),
    want: vi.fn<() => void>(),
  }) satisfies SavedPlaces;
