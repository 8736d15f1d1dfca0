import { useEffect, useState, useSyncExternalStore } from 'react';
import type { AccountList } from '../records/account-list.ts';
import type { LiveRecords } from '../records/live-records.ts';

export const RECORDS_LOAD_DEADLINE_MS = 10_000;

export type RecordsActivity = 'loading' | 'loaded' | 'failed' | null;

/** The account's records, live from the moment they are first wanted. */
export function useSavedRecords<Kept>(
  live: LiveRecords<Kept>,
  isWanted: boolean,
): { records: readonly Kept[]; activity: RecordsActivity } {
  useEffect(() => {
    if (isWanted) live.want();
  }, [live, isWanted]);
  const list = useSyncExternalStore(live.subscribe, live.get);
  return { records: list?.records ?? NONE, activity: useActivity(list?.state ?? null) };
}

const NONE: readonly never[] = [];

/** A list that is long in coming is reported as failed until it comes. */
function useActivity(state: AccountList<never>['state'] | null): RecordsActivity {
  const [isLate, setLate] = useState(false);
  useEffect(() => {
    if (state !== 'unread') return;
    const deadline = setTimeout(() => setLate(true), RECORDS_LOAD_DEADLINE_MS);
    return () => {
      clearTimeout(deadline);
      setLate(false);
    };
  }, [state]);
  if (state === null) return null;
  if (state === 'unread') return isLate ? 'failed' : 'loading';
  return state === 'read' ? 'loaded' : 'failed';
}
