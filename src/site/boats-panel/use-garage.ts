import { useCallback, useEffect, useMemo, useState } from 'react';
import { oneOf } from '../../lib/unknown-values.ts';
import type { BoatRecord } from '../boats/boat.ts';
import { boatStore, visibleBoats } from '../boats/boat-store.ts';
import { GARAGE_UNITS, type GarageUnit } from '../boats/boat-units.ts';
import { type BoatInForce, useBoatInForce } from '../boats/use-boat-in-force.ts';
import type { AccountList } from '../records/account-list.ts';
import { useAccountValue } from '../records/use-account-value.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import {
  followGarageSync,
  type GarageSyncCheck,
  type GarageSyncStatus,
} from './garage-sync-status.ts';

const store = boatStore(hostPlatform);
const UNREAD: AccountList<BoatRecord> = { state: 'unread', records: [] };
const UNITS_KEY = 'dudariva.boat.units';

export type Garage =
  | { state: 'loading' | 'failed' }
  | {
      state: 'ready';
      boats: readonly BoatRecord[];
      inForce: Exclude<BoatInForce, { kind: 'unread' }>;
    };

/** The account's boats and the one in force, through every change in any tab. */
export function useGarage(userId: string | null): Garage {
  const { state, records } = useAccountValue(store.watch, userId, UNREAD);
  const inForce = useBoatInForce(userId);
  return useMemo(() => {
    if (state === 'failed' && records.length === 0) return { state: 'failed' };
    if (state === 'unread' || inForce.kind === 'unread') return { state: 'loading' };
    return { state: 'ready', boats: visibleBoats(records), inForce };
  }, [state, records, inForce]);
}

/** One unit for all boats, kept on the device. */
export function useGarageUnit(): [GarageUnit, (unit: GarageUnit) => void] {
  const [unit, setUnit] = useState<GarageUnit>('meters');
  useEffect(() => {
    hostPlatform.kv.get(UNITS_KEY).then(
      (kept) => setUnit((before) => oneOf(GARAGE_UNITS, kept) ?? before),
      // When the kept unit can't be read, the boats are shown in metres.
      () => undefined,
    );
  }, []);
  const choose = useCallback((chosen: GarageUnit) => {
    setUnit(chosen);
    // When the unit can't be stored, it still holds for as long as the page is open.
    hostPlatform.kv.set(UNITS_KEY, chosen).catch(() => undefined);
  }, []);
  return [unit, choose];
}

/** Asks the account when the screen appears, when the network is back, and when the user wants it. */
export function useGarageSync(
  userId: string | null,
  check: () => GarageSyncCheck,
): { status: GarageSyncStatus | { kind: 'checking' }; retry(): void } {
  const [status, setStatus] = useState<GarageSyncStatus | { kind: 'checking' }>(CHECKING);
  const [count, setCount] = useState(0);
  const retry = useCallback(() => setCount((before) => before + 1), []);
  useEffect(() => {
    window.addEventListener('online', retry);
    return () => window.removeEventListener('online', retry);
  }, [retry]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each count asks anew
  useEffect(() => {
    if (!userId) return;
    let isCurrent = true;
    const show = (told: GarageSyncStatus) => {
      if (isCurrent) setStatus(told);
    };
    setStatus(CHECKING);
    const { first, settled } = check();
    void first.then(show).then(() => settled.then(show));
    const endFollowing = followGarageSync(show);
    return () => {
      isCurrent = false;
      endFollowing();
    };
  }, [userId, check, count]);
  return { status, retry };
}

const CHECKING = { kind: 'checking' } as const;
