import * as v from 'valibot';
import { flag, orNull as readOrNull, record } from '../lib/schema.ts';
import { isRecord, listOf, membersOf } from '../lib/unknown-values.ts';

/**
 * How the two sides of a channel read each other. What a page sends is turned into the type that the
 * core process expects; the value of an answer is tested.
 */

export const asText = (value: unknown): string =>
  value === undefined || value === null ? '' : String(value);

export const asTexts = (value: unknown): string[] => listOf(value).map(asText);

/** Only the texts of a list. */
export const textsOf = (value: unknown): string[] =>
  listOf(value).filter((entry) => typeof entry === 'string');

export const asNumber = (value: unknown): number => Number(value);

/** Anything but a number is none, also a text that names one. */
export const numberOf = (value: unknown): number =>
  typeof value === 'number' ? value : Number.NaN;

export const isTrue = (value: unknown): boolean => value === true;

/** A value that is handed on unread, because its receiver checks it. */
export const asSent = (value: unknown): unknown => value;

export function bytesOf(value: unknown): Uint8Array<ArrayBuffer> {
  if (isBytes(value)) return value;
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  throw new TypeError('these are no bytes');
}

export const isBytes = (value: unknown): value is Uint8Array<ArrayBuffer> =>
  value instanceof Uint8Array;
export const isNumber = (value: unknown): value is number => typeof value === 'number';
export const isText = (value: unknown): value is string => typeof value === 'string';
export const isBoolean = (value: unknown): value is boolean => typeof value === 'boolean';
export const isNull = (value: unknown): value is null => value === null;
export const orNull =
  <T>(test: (value: unknown) => value is T) =>
  (value: unknown): value is T | null =>
    value === null || test(value);

/** An answer whose record the page reads by a checker of its own. */
export const isAnything = (value: unknown): value is unknown => value !== undefined;

/** How the core process reads a record that a page sent: what is no record has no members. */
const sent = <Read extends v.GenericSchema<unknown, unknown>>(schema: Read) => {
  const members = v.pipe(v.unknown(), v.transform(membersOf), schema);
  return (value: unknown): v.InferOutput<Read> => v.parse(members, value);
};

/** Whether an answer is such a record. */
const is =
  <Answer extends v.GenericSchema>(schema: Answer) =>
  (value: unknown): value is v.InferOutput<Answer> =>
    v.is(schema, value);

// Members that are turned into their type, whatever was sent.
const text = v.optional(v.pipe(v.unknown(), v.transform(asText)), '');
const number = v.optional(v.pipe(v.unknown(), v.transform(Number)), Number.NaN);
const texts = v.optional(v.pipe(v.unknown(), v.transform(asTexts)), []);
const unread = v.optional(v.unknown(), null);
const textIfAny = v.optional(
  v.pipe(
    v.unknown(),
    v.transform((value) => (value === null ? undefined : asText(value))),
  ),
);

const fileWriterStart = record({
  id: v.custom<number>(isNumber),
  /** Bytes that the file's partial copy holds already. */
  startedAt: v.custom<number>(isNumber),
});
export type FileWriterStart = v.InferOutput<typeof fileWriterStart>;
export const isFileWriterStart = is(fileWriterStart);

const fullScreenState = record({ fullScreen: v.boolean() });
export type FullScreenView = v.InferOutput<typeof fullScreenState>;
export const asFullScreenState = sent(record({ fullScreen: flag }));
export const isFullScreenState = is(fullScreenState);

/** Whether a page's window can be seen; null while nobody watches that. */
const shownState = record({ shown: v.nullable(v.boolean()) });
export type ShownState = v.InferOutput<typeof shownState>;
export const asShownState = sent(record({ shown: readOrNull(v.boolean()) }));
export const isShownState = is(shownState);

export const asNight = sent(record({ redNight: flag, follow: flag }));

const navLightsOutcome = v.union([
  record({ shown: v.literal(true) }),
  record({ shown: v.literal(false), reason: v.string() }),
]);
export const isNavLightsOutcome = is(navLightsOutcome);

export const asNavLightsNotice = sent(record({ sunsetAt: number, leadMinutes: number }));

export const asOpenedFile = sent(record({ name: text, text }));

/** Null stands for none; anything else is read. */
const orNone =
  <Read>(read: (value: unknown) => Read) =>
  (value: unknown): Read | null =>
    value === null ? null : read(value);

export const asEndpoint = orNone(sent(record({ host: text, port: number })));

const sentSource = v.union([
  record({ kind: v.literal('can'), interface: text }),
  record({ kind: v.literal('serial'), path: text, baud: number, format: textIfAny }),
  record({ kind: text, host: text, port: number, format: textIfAny }),
]);
export type SentSource = v.InferOutput<typeof sentSource>;

/** A source of instrument data in the form that the core process checks. */
export const coerceSource = orNone(sent(sentSource));

export const asModeChange = sent(record({ mode: text, excluded: texts }));

export const asPick = sent(record({ id: text, picked: flag }));

/** What the chart page says it uses for its position. */
const positionUse = record({
  source: text,
  stream: text,
  stale: flag,
  held: flag,
  tier: v.optional(v.nullable(v.pipe(v.unknown(), v.transform(asText))), null),
});
export type SentPositionUse = v.InferOutput<typeof positionUse>;
export const asPositionUse = (value: unknown): SentPositionUse | null =>
  isRecord(value) ? v.parse(positionUse, value) : null;

export const asDownloadOrder = sent(
  record({
    userId: text,
    bundle: text,
    format: v.fallback(v.picklist(['pmtiles', 'mbtiles']), 'pmtiles'),
  }),
);

export const asNightWindow = orNone(sent(record({ startMinute: number, endMinute: number })));

export const asSettled = sent(record({ id: text, ok: flag, note: unread }));
export const asGrantRequest = sent(record({ requestId: unread, job: unread }));
export const asGrantReply = sent(record({ requestId: unread, answer: unread }));

/** How the chart looks. A look that can't be read counts as night, to keep the window dark. */
const hostLook = record({
  theme: v.fallback(v.picklist(['day', 'dusk', 'night']), 'night'),
  /** Whether it shines in red only. */
  palette: v.fallback(v.picklist(['standard', 'rednight']), 'standard'),
});
export type HostLook = v.InferOutput<typeof hostLook>;
export const asHostLook = sent(hostLook);

export const asAccountId = (value: unknown): string | null =>
  isText(value) && value !== '' ? value : null;

/** What the boat's server sends to the chart page while the page hears it. */
const heardKind = v.picklist(['course', 'recording', 'gps', 'asks']);
export type HeardKind = v.InferOutput<typeof heardKind>;
export const asHeardKind = sent(record({ kind: readOrNull(heardKind), on: flag }));

export const asCommandAnswer = sent(record({ id: text, ok: flag }));

export const nothing = (): undefined => undefined;
