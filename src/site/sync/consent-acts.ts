import * as v from 'valibot';
import { finite, orNull, readerOf, record } from '../../lib/schema.ts';

/** One decision about a kind of sync. The log of them is only ever added to. */
export interface ConsentAct {
  id: string;
  kind: string;
  granted: boolean;
  occurredAt: number;
  deviceId: string | null;
  /** When it was known to be on the server. */
  pushedAt: number | null;
  /** The words that the user was shown. */
  textVersion: string | null;
}

const MINIMUM_STEP_MS = 1;

/** The later act decides; of two at once the withdrawal. */
function actBeats(a: ConsentAct, b: ConsentAct): boolean {
  if (a.occurredAt !== b.occurredAt) return a.occurredAt > b.occurredAt;
  if (a.granted !== b.granted) return !a.granted;
  return a.id > b.id;
}

const decidingAct = (acts: readonly ConsentAct[]): ConsentAct | null =>
  acts.reduce<ConsentAct | null>((best, act) => (!best || actBeats(act, best) ? act : best), null);

export const isGranted = (acts: readonly ConsentAct[]): boolean =>
  decidingAct(acts)?.granted ?? false;

/** A grant that the server doesn't know yet allows nothing to be uploaded. */
export function mayUpload(acts: readonly ConsentAct[]): boolean {
  const act = decidingAct(acts);
  return act?.granted === true && act.pushedAt !== null;
}

/** Whether upload is allowed under words that pass the test, also when older words were agreed to since. */
export function mayUploadUnder(
  acts: readonly ConsentAct[],
  passes: (textVersion: string | null) => boolean,
): boolean {
  if (!mayUpload(acts)) return false;
  const withdrawal = decidingAct(acts.filter(({ granted }) => !granted));
  return acts.some(
    (act) =>
      act.granted &&
      act.pushedAt !== null &&
      passes(act.textVersion) &&
      (!withdrawal || actBeats(act, withdrawal)),
  );
}

const lastTime = (acts: readonly ConsentAct[], isGrant: boolean): number =>
  Math.max(
    0,
    ...acts.flatMap(({ granted, occurredAt }) => (granted === isGrant ? occurredAt : [])),
  );

/** When it was last turned on, or off; 0 for never. */
export const lastGrant = (acts: readonly ConsentAct[]): number => lastTime(acts, true);
export const lastWithdrawal = (acts: readonly ConsentAct[]): number => lastTime(acts, false);

/** The time of a new act: after every known one, however slow this device's clock is. */
export const clampedOccurredAt = (now: number, acts: readonly ConsentAct[]): number =>
  Math.max(now, ...acts.map(({ occurredAt }) => occurredAt + MINIMUM_STEP_MS));

export const toIsoTimestamp = (ms: number): string => new Date(ms).toISOString();

/** The server writes microseconds, which not every browser reads. */
export function parseServerTimestamp(value: unknown): number | null {
  if (typeof value !== 'string' || /\.(?!\d+([Zz+-]|$))/.test(value)) return null;
  const ms = Date.parse(
    value.replace(/\.(\d+)/, (_all, digits: string) => `.${digits.slice(0, 3).padEnd(3, '0')}`),
  );
  return Number.isNaN(ms) ? null : ms;
}

/** A time of the server's, in milliseconds. */
export const serverTime = v.pipe(v.unknown(), v.transform(parseServerTimestamp), finite);

/** The server may write an id in capital letters. */
export const rowId = v.pipe(v.string(), v.toLowerCase());

const readActRow = readerOf(
  record({
    id: rowId,
    kind: v.string(),
    granted: v.boolean(),
    occurred_at: serverTime,
    device_id: orNull(v.string()),
    consent_text_version: orNull(v.string()),
  }),
);

export function decodeConsentAct(row: unknown, pushedAt: number | null): ConsentAct | null {
  const read = readActRow(row);
  if (!read) return null;
  const { occurred_at: occurredAt, device_id: deviceId, consent_text_version: textVersion } = read;
  const { id, kind, granted } = read;
  return { id, kind, granted, occurredAt, pushedAt, deviceId, textVersion };
}
