import type { KvStore } from './browser-database.ts';
import { mintRowId } from './uuid.ts';

const KEY = 'dudariva.device-id';

/** This device's own id, made when it is first asked for; never fails. */
export async function readDeviceId(kv: Pick<KvStore, 'get' | 'set'>): Promise<string> {
  const made = () => `veverer-${mintDeviceToken()}`;
  try {
    const stored = (await kv.get(KEY))?.trim();
    if (stored) return stored;
  } catch {
    // The made-up id isn't saved: the next call may find the stored one.
    return made();
  }
  const id = made();
  await kv.set(KEY, id).catch(() => undefined);
  return id;
}

/** Without random bytes any text serves that no other device is likely to have. */
function mintDeviceToken(): string {
  try {
    return mintRowId();
  } catch {
    const chance = Math.random().toString(16).slice(2, 10);
    return `${Date.now().toString(16)}-${chance}-fallback`;
  }
}
