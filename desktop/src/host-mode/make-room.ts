/** The sender that holds most loses its oldest entry: a stranger pushes nobody else out. */
export function makeRoom<Key>(
  entries: Map<Key, { sender: string }>,
  most: number,
): Key | undefined {
  if (entries.size < most) return undefined;
  const held = new Map<string, Key[]>();
  for (const [key, { sender }] of entries) held.set(sender, [...(held.get(sender) ?? []), key]);
  const [[oldest] = []] = [...held.values()].sort((a, b) => b.length - a.length);
  if (oldest !== undefined) entries.delete(oldest);
  return oldest;
}
