/**
 * One writer of a pack's file at a time, in whichever tab it runs. The browser ends a lock with the
 * page that holds it, so that a lock also tells that a download is alive.
 */

const PREFIX = 'zavo-pack:';

const locks = (): LockManager | undefined =>
  typeof navigator === 'undefined' ? undefined : navigator.locks;

/** Waits for its turn; fails with the signal's reason when that comes first. */
export function asOnlyWriter<Answer>(
  path: string,
  signal: AbortSignal | undefined,
  write: () => Promise<Answer>,
): Promise<Answer> {
  return locks()?.request(PREFIX + path, { signal }, write) ?? write();
}

/** Paths of the packs that some tab is writing now. */
export async function pathsBeingWritten(): Promise<ReadonlySet<string>> {
  const { held = [] } = (await locks()?.query()) ?? {};
  const names = held.map(({ name = '' }) => name).filter((name) => name.startsWith(PREFIX));
  return new Set(names.map((name) => name.slice(PREFIX.length)));
}
