import { isRecord, listOf, membersOf, oneOf } from '../lib/unknown-values.ts';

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

export interface FileWriterStart {
  id: number;
  /** Bytes that the file's partial copy holds already. */
  startedAt: number;
}

export const isFileWriterStart = (value: unknown): value is FileWriterStart =>
  isRecord(value) && isNumber(value.id) && isNumber(value.startedAt);

export interface FullScreenView {
  fullScreen: boolean;
}

export const asFullScreenState = (value: unknown): FullScreenView => ({
  fullScreen: isTrue(membersOf(value).fullScreen),
});

export const isFullScreenState = (value: unknown): value is FullScreenView =>
  isRecord(value) && isBoolean(value.fullScreen);

/** Whether a page's window can be seen; null while nobody watches that. */
export interface ShownState {
  shown: boolean | null;
}

export function asShownState(value: unknown): ShownState {
  const { shown } = membersOf(value);
  return { shown: isBoolean(shown) ? shown : null };
}

export const isShownState = (value: unknown): value is ShownState =>
  isRecord(value) && orNull(isBoolean)(value.shown);

export function asNight(value: unknown): { redNight: boolean; follow: boolean } {
  const { redNight, follow } = membersOf(value);
  return { redNight: isTrue(redNight), follow: isTrue(follow) };
}

export type NavLightsOutcome = { shown: true } | { shown: false; reason: string };

export const isNavLightsOutcome = (value: unknown): value is NavLightsOutcome =>
  isRecord(value) && (value.shown === true || (value.shown === false && isText(value.reason)));

export function asNavLightsNotice(value: unknown): { sunsetAt: number; leadMinutes: number } {
  const { sunsetAt, leadMinutes } = membersOf(value);
  return { sunsetAt: Number(sunsetAt), leadMinutes: Number(leadMinutes) };
}

export function asOpenedFile(value: unknown): { name: string; text: string } {
  const { name, text } = membersOf(value);
  return { name: asText(name), text: asText(text) };
}

export function asEndpoint(value: unknown): { host: string; port: number } | null {
  const { host, port } = membersOf(value);
  return value === null ? null : { host: asText(host), port: Number(port) };
}

export type SentSource =
  | { kind: 'can'; interface: string }
  | { kind: 'serial'; path: string; baud: number; format?: string }
  | { kind: string; host: string; port: number; format?: string };

/** A source of instrument data in the form that the core process checks. */
export function coerceSource(value: unknown): SentSource | null {
  if (value === null) return null;
  const given = membersOf(value);
  const kind = asText(given.kind);
  if (kind === 'can') return { kind, interface: asText(given.interface) };
  const format =
    given.format === undefined || given.format === null ? {} : { format: asText(given.format) };
  return kind === 'serial'
    ? { kind, path: asText(given.path), baud: Number(given.baud), ...format }
    : { kind, host: asText(given.host), port: Number(given.port), ...format };
}

export function asModeChange(value: unknown): { mode: string; excluded?: string[] } {
  const { mode, excluded } = membersOf(value);
  return { mode: asText(mode), excluded: asTexts(excluded) };
}

export function asPick(value: unknown): { id: string; picked: boolean } {
  const { id, picked } = membersOf(value);
  return { id: asText(id), picked: isTrue(picked) };
}

/** What the chart page says it uses for its position. */
export interface SentPositionUse {
  source: string;
  stream: string;
  stale: boolean;
  held: boolean;
  tier: string | null;
}

export function asPositionUse(value: unknown): SentPositionUse | null {
  if (!isRecord(value)) return null;
  const { source, stream, stale, held, tier } = value;
  return {
    source: asText(source),
    stream: asText(stream),
    stale: isTrue(stale),
    held: isTrue(held),
    tier: tier === undefined || tier === null ? null : asText(tier),
  };
}

export function asDownloadOrder(value: unknown) {
  const { userId, bundle, format } = membersOf(value);
  return {
    userId: asText(userId),
    bundle: asText(bundle),
    format: format === 'mbtiles' ? ('mbtiles' as const) : ('pmtiles' as const),
  };
}

export function asNightWindow(value: unknown): { startMinute: number; endMinute: number } | null {
  const { startMinute, endMinute } = membersOf(value);
  return value === null ? null : { startMinute: Number(startMinute), endMinute: Number(endMinute) };
}

export function asSettled(value: unknown): { id: string; ok: boolean; note: unknown } {
  const { id, ok, note } = membersOf(value);
  return { id: asText(id), ok: isTrue(ok), note };
}

export function asGrantRequest(value: unknown): { requestId: unknown; job: unknown } {
  const { requestId, job } = membersOf(value);
  return { requestId, job };
}

export function asGrantReply(value: unknown): { requestId: unknown; answer: unknown } {
  const { requestId, answer } = membersOf(value);
  return { requestId, answer };
}

/** How the chart looks: its theme, and whether it shines in red only. */
export interface HostLook {
  theme: 'day' | 'dusk' | 'night';
  palette: 'standard' | 'rednight';
}

/** The look of the chart. One that can't be read counts as night, to keep the window dark. */
export function asHostLook(value: unknown): HostLook {
  const { theme, palette } = membersOf(value);
  return {
    theme: oneOf(['day', 'dusk', 'night'] as const, theme) ?? 'night',
    palette: oneOf(['standard', 'rednight'] as const, palette) ?? 'standard',
  };
}

export const asAccountId = (value: unknown): string | null =>
  isText(value) && value !== '' ? value : null;

/** What the boat's server sends to the chart page while the page hears it. */
const HEARD_KINDS = ['course', 'recording', 'gps', 'asks'] as const;
export type HeardKind = (typeof HEARD_KINDS)[number];

export function asHeardKind(value: unknown): { kind: HeardKind | null; on: boolean } {
  const { kind, on } = membersOf(value);
  return { kind: oneOf(HEARD_KINDS, kind), on: isTrue(on) };
}

export function asCommandAnswer(value: unknown): { id: string; ok: boolean } {
  const { id, ok } = membersOf(value);
  return { id: asText(id), ok: isTrue(ok) };
}

export const nothing = (): undefined => undefined;
