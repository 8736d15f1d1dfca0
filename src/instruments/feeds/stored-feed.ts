import { membersOf } from '../../lib/unknown-values.ts';
import { asNmeaSource } from './feed-checks.ts';
import type { NmeaSource } from './feed-records.ts';

/** The feed that a user once chose, as it was kept on the device. */
export function asStoredFeed(value: unknown): NmeaSource | null {
  const { host, path, ...others } = membersOf(value);
  return asNmeaSource({ ...others, host: trimmed(host), path: trimmed(path) });
}

const trimmed = (text: unknown): unknown => (typeof text === 'string' ? text.trim() : text);
