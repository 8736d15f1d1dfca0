import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/**
 * Two copies that write to one database lose each other's rows without a word. Each copy notes its
 * address beside the database; the next one asks there first. Only a copy with the same signing key,
 * and so the same folder, takes our key.
 */
export async function becomeSoleOwner(folder: string, url: string, anonKey: string): Promise<void> {
  const note = join(folder, 'address');
  const before = await readFile(note, 'utf8').catch(() => url);
  if (before !== url && (await takesKey(before, anonKey))) {
    throw new Error(`The backend at ${before} is using ${folder}. Stop it first.`);
  }
  await writeFile(note, url);
}

async function takesKey(url: string, anonKey: string): Promise<boolean> {
  try {
    const headers = { apikey: anonKey };
    const answer = await fetch(`${url}/auth/v1/health`, {
      headers,
      signal: AbortSignal.timeout(5_000),
    });
    // 503: still opening its database.
    return answer.ok || answer.status === 503;
  } catch {
    return false;
  }
}
