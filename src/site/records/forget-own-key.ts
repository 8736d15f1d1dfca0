import { isFilledText, membersOf, parseJson } from '../../lib/unknown-values.ts';
import type { HostPlatform } from '../storage/platform.ts';

/** Removes a text that a device keeps once for all accounts, unless it says that it is another one's. */
export async function forgetOwnKey(
  { kv }: Pick<HostPlatform, 'kv'>,
  key: string,
  userId: string,
): Promise<void> {
  const { userId: owner } = membersOf(parseJson(await kv.get(key)));
  if (!isFilledText(owner) || owner === userId) await kv.remove(key);
}
