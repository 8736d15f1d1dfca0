import * as v from 'valibot';
import { readerOf } from '../../lib/schema.ts';
import { nmeaSource } from './feed-records.ts';

const trimmed = v.optional(v.union([v.pipe(v.string(), v.trim()), v.unknown()]));

/** The feed that a user once chose, as it was kept on the device. */
export const asStoredFeed = readerOf(
  v.pipe(v.looseObject({ host: trimmed, path: trimmed }), nmeaSource),
);
