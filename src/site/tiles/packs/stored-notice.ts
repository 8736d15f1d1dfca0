import { parseJson } from '../../../lib/unknown-values.ts';
import type { Bytes } from '../../storage/file-store.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { noticePath, type PackRecord } from './pack-record.ts';
import { PackStore } from './pack-store.ts';

const MOST_BYTES = 65_536;

/** Keeps the tile set's notice beside its pack, for when nobody can be asked. False when it wasn't kept. */
export async function captureNotice(
  { files }: Pick<HostPlatform, 'files'>,
  { region, buildId }: PackRecord,
  notice: Bytes | null,
): Promise<boolean> {
  if (!notice || !readNotice(notice)) return false;
  return files.write(noticePath(region, buildId), notice).then(
    () => true,
    () => false,
  );
}

/** The notice that came with the latest pack of a tile set; null when there is none. */
export async function readStoredNotice(
  platform: Pick<HostPlatform, 'files' | 'records'>,
  userId: string,
  tileSet: string,
): Promise<unknown> {
  const packs = await new PackStore(platform).usableForSource(userId, tileSet).catch(() => []);
  for (const { region, buildId } of packs) {
    const bytes = await platform.files.read(noticePath(region, buildId)).catch(() => null);
    const notice = bytes && readNotice(bytes);
    if (notice) return notice;
  }
  return null;
}

function readNotice(bytes: Bytes): object | null {
  if (bytes.length === 0 || bytes.length > MOST_BYTES) return null;
  const value = parseJson(new TextDecoder().decode(bytes));
  return typeof value === 'object' ? value : null;
}
