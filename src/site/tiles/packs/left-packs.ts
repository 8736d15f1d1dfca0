import * as v from 'valibot';
import { eachOf, filledText, record } from '../../../lib/schema.ts';
import { parseJson } from '../../../lib/unknown-values.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { LEFT_PACKS_KEY } from './pack-changes.ts';
import type { PackRecord } from './pack-record.ts';

/** Chart files without a record that are to go, or could not be removed yet. */

export type PackFiles = Pick<PackRecord, 'path' | 'region' | 'buildId'>;

const LEFT_PACKS = eachOf(record({ path: filledText, region: filledText, buildId: filledText }));

const readNote = (text: unknown): PackFiles[] =>
  v.parse(LEFT_PACKS, parseJson(typeof text === 'string' ? text : null));

export const leftPacks = async ({ records }: Pick<HostPlatform, 'records'>): Promise<PackFiles[]> =>
  readNote(await records.get('kv', LEFT_PACKS_KEY).catch(() => null));

/** Fails where the device has no room for the note. */
export async function noteLeftPacks(
  { records }: Pick<HostPlatform, 'records'>,
  packs: readonly PackFiles[],
): Promise<void> {
  if (packs.length === 0) return;
  await records.change('kv', LEFT_PACKS_KEY, (text) => {
    const noted = [...readNote(text), ...packs].map(
      ({ path, region, buildId }) => [path, { path, region, buildId }] as const,
    );
    return JSON.stringify([...new Map(noted).values()]);
  });
}

export async function forgetLeftPacks(
  { records }: Pick<HostPlatform, 'records'>,
  gone: readonly PackFiles[],
): Promise<void> {
  const paths = new Set(gone.map(({ path }) => path));
  await records.change('kv', LEFT_PACKS_KEY, (text) => {
    const left = readNote(text).filter(({ path }) => !paths.has(path));
    return left.length > 0 ? JSON.stringify(left) : null;
  });
}
