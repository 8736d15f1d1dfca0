import { isFilledText, membersOf, parseJson } from '../../lib/unknown-values.ts';
import type { HostPlatform } from '../storage/platform.ts';

/** Whether a text that a device keeps once for all accounts says that it is another one's. */
export function isOthersText(text: unknown, userId: string): boolean {
  const { userId: owner } = membersOf(parseJson(typeof text === 'string' ? text : null));
  return isFilledText(owner) && owner !== userId;
}

/** Removes such a text, unless it is another one's. */
export async function forgetOwnKey(
  { kv }: Pick<HostPlatform, 'kv'>,
  key: string,
  userId: string,
): Promise<void> {
  if (!isOthersText(await kv.get(key), userId)) await kv.remove(key);
}
