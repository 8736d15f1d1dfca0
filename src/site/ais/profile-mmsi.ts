import { useEffect, useState } from 'react';
import { readSessionReach } from '../auth/session-reach.ts';
import { mirlClient } from '../backend/backend.ts';
import { onLineMaybeBack } from '../device/line-back.ts';
import { parseMmsi } from './own-mmsi.ts';

/** The boat's MMSI from the user's account, asked for until it answers; null until then, and while it isn't wanted. */
export function useProfileMmsi(userId: string, isWanted: boolean): number | null {
  const [mmsi, setMmsi] = useState<number | null>(null);
  useEffect(() => {
    setMmsi(null);
    if (!isWanted || !userId) return;
    let isOver = false;
    const end = () => {
      isOver = true;
      endLooks();
    };
    const ask = () =>
      readProfileMmsi(userId).then(
        (read) => {
          if (isOver) return;
          setMmsi(read);
          end();
        },
        () => {},
      );
    const endLooks = onLineMaybeBack(ask);
    void ask();
    return end;
  }, [userId, isWanted]);
  return mmsi;
}

/** Fails when nobody has answered. */
async function readProfileMmsi(userId: string): Promise<number | null> {
  if (!mirlClient) return null;
  if ((await readSessionReach()).kind !== 'live') throw new Error('The account is out of reach.');
  const query = mirlClient.from('profile_sync').select('mmsi').eq('user_id', userId);
  const { data, error } = await query.maybeSingle<{ mmsi: unknown }>();
  if (error) throw error;
  return data && parseMmsi(data.mmsi);
}
