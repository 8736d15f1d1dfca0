/**
 * The accounts whose records are being removed from the device. What this page would still write of them
 * is dropped: it would be removed the next moment, or come back to life.
 */
const closed = new Set<string>();

export function closeAccount(userId: string): () => void {
  closed.add(userId);
  return () => closed.delete(userId);
}

/** Whether a record's key belongs to such an account. */
export function isDropped(key: string): boolean {
  for (const userId of closed) if (key.includes(userId)) return true;
  return false;
}
