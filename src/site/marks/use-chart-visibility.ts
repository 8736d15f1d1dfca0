/*
 * Holds which of the user's items the chart draws, in React state backed by the device's storage.
 * The stored value is loaded once, when the hook is first enabled; after that, changes go through
 * one setter that updates the ref, the state and the storage together. Toggling and forgetting
 * compute their next value from the ref and hand it to that setter.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { hostPlatform } from '../storage/host-platform.ts';
import type { HostPlatform } from '../storage/platform.ts';
import {
  type ChartItemKind,
  ChartVisibility,
  loadChartVisibility,
  saveChartVisibility,
} from './chart-visibility.ts';

export interface ShownItems {
  visibility: ChartVisibility;
  setVisibility(visibility: ChartVisibility): void;
  toggle(id: string, kind: ChartItemKind): void;
  /** Drops what was remembered of items that have been deleted. */
  forget(ids: readonly string[], kind: ChartItemKind): void;
}

/** What the chart draws of the user's own things, read once it is wanted and kept from then on. */
export function useChartVisibility(
  enabled: boolean,
  platform: HostPlatform = hostPlatform,
): ShownItems {
  const [visibility, setShown] = useState(ChartVisibility.initial);
  // The newest value, readable before React has rendered it. Two toggles in one event build on
  // each other through this ref, where the state in a closure would lose the first.
  const current = useRef(visibility);
  const isSettled = useRef(false);
  useEffect(() => {
    if (!enabled || isSettled.current) return;
    let isWanted = true;
    loadChartVisibility(platform).then((stored) => {
      // A load that ends after unmounting, or after the user has already changed something, is
      // dropped, so it can't overwrite the newer choice.
      if (!isWanted || isSettled.current) return;
      isSettled.current = true;
      current.current = stored;
      setShown(stored);
    });
    return () => {
      isWanted = false;
    };
  }, [enabled, platform]);

  const setVisibility = useCallback(
    (next: ChartVisibility) => {
      // An equal value is neither rendered nor written, so forgetting items that were not
      // remembered costs nothing.
      if (next.equals(current.current)) return;
      isSettled.current = true;
      current.current = next;
      setShown(next);
      void saveChartVisibility(platform, next);
    },
    [platform],
  );
  const forget = useCallback(
    (ids: readonly string[], kind: ChartItemKind) =>
      setVisibility(ids.reduce((kept, id) => kept.forget(id, kind), current.current)),
    [setVisibility],
  );
  const toggle = useCallback(
    (id: string, kind: ChartItemKind) => setVisibility(current.current.toggle(id, kind)),
    [setVisibility],
  );
  return useMemo(
    () => ({ visibility, setVisibility, toggle, forget }),
    [visibility, setVisibility, toggle, forget],
  );
}
