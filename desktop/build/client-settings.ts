/** Beginnings of the settings that a client's build reads. */
const SETTING_NAMES =
  /^(MIRL_|SITE_|TILE_WORKER_|OFFLINE_|NWS_BASE_URL|APP_STORE_|PLAY_STORE_URL|UPDATE_FEED)/;

/** Those of hosted services, or null when the settings name none. */
export function hostedClientSettings(
  env: NodeJS.ProcessEnv = process.env,
): Record<string, string> | null {
  if (!env.MIRL_SUPABASE_URL) return null;
  return Object.fromEntries(
    Object.entries(env).filter((entry): entry is [string, string] => SETTING_NAMES.test(entry[0])),
  );
}
