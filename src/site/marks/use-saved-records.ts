import { useEffect, useState } from 'react';
import type { AccountList } from '../sync/account-list.ts';
import type { AccountStore } from '../sync/account-records.ts';
import { useAccountRecords } from '../sync/use-account-records.ts';

export const RECORDS_LOAD_DEADLINE_MS = 10_000;

export type RecordsActivity = 'loading' | 'loaded' | 'failed' | null;

/** The account's records, live from the moment they are first wanted. */
export function useSavedRecords<Kept extends { id: string }>(
  store: AccountStore<Kept>,
  userId: string | null,
  isWanted: boolean,
): { records: readonly Kept[]; activity: RecordsActivity } {
  const [wasWanted, setWanted] = useState(isWanted);
  if (isWanted && !wasWanted) setWanted(true);
  const isRead = userId !== null && (wasWanted || isWanted);
  const { state, records } = useAccountRecords(store, isRead ? userId : null);
  return { records, activity: useActivity(isRead ? state : null) };
}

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
