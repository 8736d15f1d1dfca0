/*
 * Turns one raw message into a hello, a delta, a frame of no interest or a refusal with its
 * reason. Size is checked before parsing and the counts before any update is read, so an excessive
 * frame costs little. Strings are cut to a limit and entries of the wrong shape are left out, so
 * one bad entry does not lose the rest of the delta.
 */
import { type Fields, isRecord, membersOf, textOrNull } from '../../lib/unknown-values.ts';

/** What a Signal K server sends, read no further than these limits. */
export const SIGNALK_FRAME_LIMITS = {
  maxFrameChars: 65_536,
  maxUpdates: 64,
  maxValuesPerUpdate: 256,
  maxStringChars: 120,
};

export interface SignalKUpdate {
  /** The name of the instrument behind it. */
  source: string | null;
  /** Only ever compared: the server's clock is its own. */
  timestamp: string | null;
  /**
   * The path is never empty, but the value is passed on unchecked, so whoever reads it must test
   * its type.
   */
  values: { path: string; value: unknown }[];
}

export type SignalKDelta = {
  kind: 'delta';
  /** The vessel that the update is about. */
  context: string | null;
  updates: SignalKUpdate[];
};
export type SignalKHello = {
  kind: 'hello';
  self: string | null;
  name: string | null;
  version: string | null;
};
type Refused = {
  kind: 'refused';
  reason: 'notText' | 'tooLong' | 'notJson' | 'notAnObject' | 'tooMany';
};
export type SignalKFrame = SignalKHello | SignalKDelta | { kind: 'other' } | Refused;

export function readSignalKFrame(data: unknown): SignalKFrame {
  if (typeof data !== 'string') return refused('notText');
  if (data.length > SIGNALK_FRAME_LIMITS.maxFrameChars) return refused('tooLong');
  let frame: unknown;
  try {
    frame = JSON.parse(data);
  } catch {
    return refused('notJson');
  }
  if (!isRecord(frame)) return refused('notAnObject');
  if (Array.isArray(frame.updates)) return readSignalKDelta(frame);
  const { self, name, version } = frame;
  // Null counts as present here: `{"self":null}` is a hello, while `{"name":"server"}` alone is
  // not.
  const isHello = self !== undefined || (name !== undefined && version !== undefined);
  return isHello
    ? { kind: 'hello', self: cut(self), name: cut(name), version: cut(version) }
    : { kind: 'other' };
}

const refused = (reason: Refused['reason']): Refused => ({ kind: 'refused', reason });

export function readSignalKDelta({ context, updates }: Fields): SignalKDelta | Refused {
  const entries: readonly unknown[] = Array.isArray(updates) ? updates : [];
  const { maxUpdates, maxValuesPerUpdate } = SIGNALK_FRAME_LIMITS;
  // Too many entries refuse the whole frame instead of being cut off; entries that are no records
  // count towards this limit too.
  if (entries.length > maxUpdates) return refused('tooMany');
  const records = entries.filter(isRecord);
  if (records.some(({ values }) => Array.isArray(values) && values.length > maxValuesPerUpdate))
    return refused('tooMany');
  return { kind: 'delta', context: cut(context), updates: records.map(readUpdate) };
}

function readUpdate(update: Fields): SignalKUpdate {
  const values: readonly unknown[] = Array.isArray(update.values) ? update.values : [];
  return {
    source: sourceName(update),
    timestamp: cut(update.timestamp),
    values: values.flatMap((entry) => {
      const { path, value } = membersOf(entry);
      // A path beyond 120 characters is shortened, not dropped; a missing or empty one drops its
      // entry.
      const name = cut(path);
      return name ? [{ path: name, value }] : [];
    }),
  };
}

function sourceName({ $source, source }: Fields): string | null {
  if (typeof $source === 'string') return cut($source);
  const { label, src, talker } = membersOf(source);
  const name = cut(label);
  // `src` goes before `talker`: label `can` with `src` 3 and talker `GP` gives `can.3`. Without a
  // label there is no name, even if a device is given.
  const device = cut(src) ?? cut(talker);
  return name !== null && device !== null ? `${name}.${device}` : name;
}

const cut = (value: unknown): string | null =>
  textOrNull(value)?.slice(0, SIGNALK_FRAME_LIMITS.maxStringChars) ?? null;
