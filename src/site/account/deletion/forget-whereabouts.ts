import { LAST_VIEW_KEY } from '../../addresses/chart-address.ts';
import { PREFERENCES as P } from '../../preferences/table.ts';
import { durablePrefs } from '../../storage/durable-prefs.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { STATIONS_KEY } from '../../tides/tide-stations.ts';

const FIRST_QUESTIONS = [
  P.boatPrompted,
  P.complexityPrompted,
  P.complexityChosen,
  P.syncOffered,
] as const;

/**
 * Once an account is deleted, the next person at this device learns nothing of where the last one was, and
 * is asked the first questions. Colours and sizes stay.
 */
export async function forgetWhereabouts({ kv }: Pick<HostPlatform, 'kv'>): Promise<void> {
  for (const key of [LAST_VIEW_KEY, P.sunPlace.key, ...FIRST_QUESTIONS.map(({ key }) => key)]) {
    durablePrefs.remove(key);
  }
  await Promise.allSettled([kv.remove(STATIONS_KEY), durablePrefs.flush()]);
}
