/** The sender that holds most loses its oldest entry, which is returned: nobody pushes others out. */
export function makeRoom<Entry extends { sender: string }>(
  entries: Map<string, Entry>,
  most: number,
): Entry | undefined {
  if (entries.size < most) return undefined;
  const held = new Map<string, string[]>();
  for (const [id, { sender }] of entries) held.set(sender, [...(held.get(sender) ?? []), id]);
  const [[oldest = ''] = []] = [...held.values()].sort((a, b) => b.length - a.length);
  const entry = entries.get(oldest);
  entries.delete(oldest);
  return entry;
}
