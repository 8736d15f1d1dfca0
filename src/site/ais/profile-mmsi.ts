import { useEffect, useState } from 'react';
import { readSessionReach } from '../auth/session-reach.ts';
import { mirlClient } from '../backend/backend.ts';
import { parseMmsi } from './own-mmsi.ts';

/** The boat's MMSI from the user's account; null while it is not wanted or can't be had. */
export function useProfileMmsi(userId: string, isWanted: boolean): number | null {
  const [mmsi, setMmsi] = useState<number | null>(null);
  useEffect(() => {
    setMmsi(null);
    if (!isWanted || !userId) return;
    let isOver = false;
    readProfileMmsi(userId).then(
      (read) => !isOver && setMmsi(read),
      () => {},
    );
    return () => {
      isOver = true;
    };
  }, [userId, isWanted]);
  return mmsi;
}

async function readProfileMmsi(userId: string): Promise<number | null> {
  if (!mirlClient || (await readSessionReach()).kind !== 'live') return null;
  const query = mirlClient.from('profile_sync').select('mmsi').eq('user_id', userId);
  const { data, error } = await query.maybeSingle<{ mmsi: unknown }>();
  return error || !data ? null : parseMmsi(data.mmsi);
}
