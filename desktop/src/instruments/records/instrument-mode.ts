import {
  INSTRUMENT_MODE_NAMES,
  type InstrumentMode,
  type NmeaSource,
} from '../../../../src/instruments/feeds/feed-records.ts';
import {
  isRecord,
  listOf,
  membersOf,
  oneOf,
  parseJson,
  readEach,
} from '../../../../src/lib/unknown-values.ts';
import type { Platform } from './nmea-device.ts';
import { readSource } from './nmea-source.ts';

const MAX_IDS = 64;
const MAX_LABEL_CHARS = 160;

/** A transport, a colon and where the source is. */
const SOURCE_ID = /^(serial|tcp|udp|can|signalk):\S{1,280}$/;
/** Only sources on the network wait for the user's permission. */
const PICKABLE = /^(tcp|udp):\S{1,280}$/;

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

/** The mode from its file's text, or the default when that holds none. */
export function readStoredMode(
  text: string | null,
  hasSavedSource: boolean,
  platform: Platform,
): StoredInstrumentMode {
  const stored = membersOf(parseJson(text));
  // "ask" is what earlier versions wrote for automatic.
  const mode = oneOf(INSTRUMENT_MODE_NAMES, stored.mode === 'ask' ? 'automatic' : stored.mode);
  if (!mode) return defaultMode(hasSavedSource);
  const picked = readIds(stored.picked, PICKABLE);
  return {
    mode,
    excluded: readIds(stored.excluded, SOURCE_ID),
    picked,
    remembered: readRemembered(stored.remembered, picked, platform),
  };
}

/** A page's wish for another mode. */
export function readModeChange(value: unknown): Pick<InstrumentMode, 'mode' | 'excluded'> | null {
  const { mode, excluded } = membersOf(value);
  const known = oneOf(INSTRUMENT_MODE_NAMES, mode);
  return known && { mode: known, excluded: readIds(excluded, SOURCE_ID) };
}

/** A page's wish that a network source be read, or no longer. */
export interface PickChange {
  id: string;
  picked: boolean;
}

export function readPick(value: unknown): PickChange | null {
  const { id, picked } = membersOf(value);
  const valid = typeof id === 'string' && PICKABLE.test(id) && typeof picked === 'boolean';
  return valid ? { id, picked } : null;
}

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

function readIds(value: unknown, shape: RegExp): string[] {
  const ids = readEach(value, (id) => (typeof id === 'string' && shape.test(id) ? id : null));
  return [...new Set(ids)].slice(0, MAX_IDS);
}

function readRemembered(
  value: unknown,
  picked: readonly string[],
  platform: Platform,
): RememberedSource[] {
  const known = new Map<string, RememberedSource>();
  for (const entry of listOf(value).filter(isRecord)) {
    const { id, label } = entry;
    const read = readSource(entry.source, platform);
    if (typeof id !== 'string' || typeof label !== 'string' || !read.ok) continue;
    if (picked.includes(id) && !known.has(id))
      known.set(id, { id, label: label.slice(0, MAX_LABEL_CHARS), source: read.source });
  }
  return [...known.values()];
}
