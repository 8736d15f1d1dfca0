import * as v from 'valibot';
import { isFilledText, isFiniteNumber, isRecord, listOf } from './unknown-values.ts';

/**
 * The pieces from which a record is described that crosses a border: storage, the network, another
 * process. The type, the check and the reader of such a record come from its one schema.
 *
 * By the mark NO_SIDE_EFFECTS the build leaves out of a page what that page doesn't read.
 */

type Schema = v.GenericSchema<unknown, unknown>;

/** A record with these members; a list is none. Members that aren't named or have no value are dropped. */
/* @__NO_SIDE_EFFECTS__ */
export const record = <const Entries extends v.ObjectEntries>(entries: Entries) => {
  const members = Object.entries(entries);
  return recordBy<v.InferOutput<v.ObjectSchema<Entries, undefined>>>(() => members);
};

/** A record whose members are all of one kind, whatever their names. */
/* @__NO_SIDE_EFFECTS__ */
export const keyed = <Read extends Schema>(schema: Read) =>
  recordBy<Record<string, v.InferOutput<Read>>>((value) =>
    Object.keys(value).map((name) => [name, schema]),
  );

/** Thousands may come at once: the first member that doesn't fit ends it, and nobody notes which. */
/* @__NO_SIDE_EFFECTS__ */
const recordBy = <Read>(membersOf: (value: object) => readonly [name: string, schema: Schema][]) =>
  v.pipe(
    v.custom<Record<string, unknown>>(isRecord),
    v.rawTransform(({ dataset: { value }, addIssue, NEVER }) => {
      const read: Record<string, unknown> = {};
      for (const [name, schema] of membersOf(value)) {
        const member = v.safeParse(schema, value[name]);
        if (!member.success) {
          addIssue();
          return NEVER;
        }
        if (member.output !== undefined) read[name] = member.output;
      }
      return read as Read;
    }),
  );

export const finite = v.custom<number>(isFiniteNumber);

/** A whole number from 0 on. */
export const count = v.custom<number>((value) => Number.isSafeInteger(value) && Number(value) >= 0);

/* @__NO_SIDE_EFFECTS__ */
const within = (most: number) =>
  v.custom<number>((value) => isFiniteNumber(value) && Math.abs(value) <= most);

/** The members that tell a place on Earth, in degrees. */
export const place = { latitude: within(90), longitude: within(180) };

/** West, south, east and north, in degrees. */
export type Box = readonly [number, number, number, number];

export const box = v.custom<Box>(
  (value) => Array.isArray(value) && value.length === 4 && value.every(isFiniteNumber),
);

export const filledText = v.pipe(v.string(), v.nonEmpty());

/** Text with more in it than blanks. */
export const writtenText = v.custom<string>(isFilledText);

/** Text, cut to the length that its reader has room for. */
/* @__NO_SIDE_EFFECTS__ */
export const textUpTo = (most: number) =>
  v.pipe(
    v.string(),
    v.transform((text) => text.slice(0, most)),
  );

/** True for exactly that, false for anything else and for a member that is missing. */
export const flag = v.fallback(v.boolean(), false);

/** A member that is left out where the schema can't read it. */
/* @__NO_SIDE_EFFECTS__ */
export const ifReadable = <Read extends Schema>(schema: Read) =>
  v.fallback(v.optional(schema), undefined);

/** What the schema reads, or null for anything else and for a member that is missing. */
/* @__NO_SIDE_EFFECTS__ */
export const orNull = <Read extends Schema>(schema: Read) => {
  const read = readerOf(schema);
  // A fallback would first make up a complaint, which costs more than the reading.
  return v.optional(
    v.pipe(
      v.unknown(),
      v.transform((value) => (value === null ? null : read(value))),
    ),
    null,
  );
};

/**
 * A member that earlier releases didn't know. Missing, or a value that only later ones know, it says nothing
 * of what others have there; null is what somebody has cleared.
 */
/* @__NO_SIDE_EFFECTS__ */
export const addedLater = <Read extends Schema>(schema: Read) => ifReadable(v.nullable(schema));

/** The entries that can be read, from the first `most`; one bad entry doesn't cost the others. */
/* @__NO_SIDE_EFFECTS__ */
export const eachOf = <Read extends Schema>(schema: Read, most = Number.POSITIVE_INFINITY) =>
  v.optional(v.pipe(v.unknown(), v.transform(readable(schema, most))), []);

/** The same of a list without which the record is none. */
/* @__NO_SIDE_EFFECTS__ */
export const eachOfList = <Read extends Schema>(schema: Read, most = Number.POSITIVE_INFINITY) =>
  v.pipe(v.custom<unknown>(Array.isArray), v.transform(readable(schema, most)));

/* @__NO_SIDE_EFFECTS__ */
const readable =
  <Read extends Schema>(schema: Read, most: number) =>
  (value: unknown) =>
    listOf(value)
      .slice(0, most)
      .flatMap((entry) => {
        const read = v.safeParse(schema, entry);
        return read.success ? [read.output] : [];
      });

/** What a schema makes of a value, or null where the value doesn't fit it. */
/* @__NO_SIDE_EFFECTS__ */
export const readerOf =
  <Read extends Schema>(schema: Read) =>
  (value: unknown): v.InferOutput<Read> | null => {
    const read = v.safeParse(schema, value);
    return read.success ? read.output : null;
  };
