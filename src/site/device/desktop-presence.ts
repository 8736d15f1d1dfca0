import { isFilledText, membersOf } from '../../lib/unknown-values.ts';

/** Where the desktop application says that it runs, for this machine only. */
export const PRESENCE_ADDRESS = 'http://127.0.0.1:17843/presence';
const PROBE_MS = 1_200;

export interface DesktopPresence {
  version: string;
}

/** Null when the application doesn't run here, or doesn't say so in time. */
export async function probeDesktopPresence(
  request: typeof fetch,
  limitMs = PROBE_MS,
): Promise<DesktopPresence | null> {
  const ending = new AbortController();
  const timer = setTimeout(() => ending.abort(), limitMs);
  try {
    const answer = await request(PRESENCE_ADDRESS, {
      credentials: 'omit',
      cache: 'no-store',
      signal: ending.signal,
    });
    const { app, version } = membersOf(answer.ok ? await answer.json() : null);
    return app === 'dudariva' && isFilledText(version) ? { version } : null;
  } catch {
    return null;
  } finally {
    clearTimeout(timer);
  }
}
