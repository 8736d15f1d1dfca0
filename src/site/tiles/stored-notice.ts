import type { HostPlatform } from '../sync/platform.ts';

/** The notice that was stored with a chart region. Nothing puts regions on the device yet. */
export async function readStoredNotice(
  _platform: HostPlatform,
  _userId: string,
  _tileSet: string,
): Promise<unknown> {
  return null;
}
