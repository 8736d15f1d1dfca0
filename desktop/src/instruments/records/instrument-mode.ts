import * as v from 'valibot';
import {
  INSTRUMENT_MODE_NAMES,
  type InstrumentMode,
  type NmeaSource,
} from '../../../../src/instruments/feeds/feed-records.ts';
import { eachOf, readerOf, record, textUpTo } from '../../../../src/lib/schema.ts';
import { parseJson } from '../../../../src/lib/unknown-values.ts';
import type { Platform } from './nmea-device.ts';
import { readSource } from './nmea-source.ts';

const MAX_IDS = 64;
const MAX_LABEL_CHARS = 160;

/** A transport, a colon and where the source is. */
const sourceId = v.pipe(v.string(), v.regex(/^(serial|tcp|udp|can|signalk):\S{1,280}$/));
/** Only sources on the network wait for the user's permission. */
const pickableId = v.pipe(v.string(), v.regex(/^(tcp|udp):\S{1,280}$/));
const idsOf = (id: typeof sourceId) =>
  v.pipe(
    eachOf(id),
    v.transform((ids) => [...new Set(ids)].slice(0, MAX_IDS)),
  );

const mode = v.picklist(INSTRUMENT_MODE_NAMES);

/** A picked source as it was then, so that it is read after a launch before detection finds it. */
export interface RememberedSource {
  id: string;
  label: string;
  source: NmeaSource;
}

export interface StoredInstrumentMode extends InstrumentMode {
  remembered: RememberedSource[];
}

const defaultMode = (hasSavedSource: boolean): StoredInstrumentMode => ({
  mode: hasSavedSource ? 'pinned' : 'automatic',
  excluded: [],
  picked: [],
  remembered: [],
});

const readStored = readerOf(
  record({
    // "ask" is what earlier versions wrote for automatic.
    mode: v.pipe(
      v.unknown(),
      v.transform((named) => (named === 'ask' ? 'automatic' : named)),
      mode,
    ),
    excluded: idsOf(sourceId),
    picked: idsOf(pickableId),
    remembered: eachOf(
      record({ id: v.string(), label: textUpTo(MAX_LABEL_CHARS), source: v.unknown() }),
    ),
  }),
);

/** The mode from its file's text, or the default when that holds none. */
export function readStoredMode(
  text: string | null,
  hasSavedSource: boolean,
  platform: Platform,
): StoredInstrumentMode {
  const stored = readStored(parseJson(text));
  if (!stored) return defaultMode(hasSavedSource);
  const known = new Map<string, RememberedSource>();
  for (const { id, label, source } of stored.remembered) {
    const read = readSource(source, platform);
    if (read.ok && stored.picked.includes(id) && !known.has(id))
      known.set(id, { id, label, source: read.source });
  }
  return { ...stored, remembered: [...known.values()] };
}

/** A page's wish for another mode. */
export const readModeChange = readerOf(record({ mode, excluded: idsOf(sourceId) }));

/** A page's wish that a network source be read, or no longer. */
const pickChange = record({ id: pickableId, picked: v.boolean() });
type PickChange = v.InferOutput<typeof pickChange>;
export const readPick = readerOf(pickChange);

/** The mode after a pick. `found` is the source when it is known now. */
export function withPick(
  mode: StoredInstrumentMode,
  { id, picked }: PickChange,
  found: Omit<RememberedSource, 'id'> | null,
): StoredInstrumentMode {
  const others = mode.picked.filter((known) => known !== id);
  const nowPicked = (picked ? [...others, id] : others).slice(-MAX_IDS);
  const remembered = mode.remembered.filter((known) => known.id !== id);
  if (picked && found)
    remembered.push({ id, label: found.label.slice(0, MAX_LABEL_CHARS), source: found.source });
  return {
    ...mode,
    picked: nowPicked,
    remembered: remembered.filter((known) => nowPicked.includes(known.id)),
  };
}
