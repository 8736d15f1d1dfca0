import { readerOf } from '../../lib/schema.ts';
import { membersOf } from '../../lib/unknown-values.ts';
import { type NmeaSource, nmeaSource } from './feed-records.ts';

const readSource = readerOf(nmeaSource);
const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : value);

/** The feed that a user once chose, as it was kept on the device. */
export function asStoredFeed(value: unknown): NmeaSource | null {
  const kept = membersOf(value);
  return readSource({ ...kept, host: trimmed(kept.host), path: trimmed(kept.path) });
}
