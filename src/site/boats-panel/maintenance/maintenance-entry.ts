import * as v from 'valibot';
import { eachOf, finite, orNull, readerOf, record, writtenText } from '../../../lib/schema.ts';
import { oneOf } from '../../../lib/unknown-values.ts';
import { BOAT_NAME_MAX, normaliseBoatText } from '../../boats/boat.ts';

export const MAINTENANCE_SEVERITIES = [
  { value: 'noted', label: 'NOTED', meaning: 'Written down. Still doing its job.' },
  { value: 'degraded', label: 'DEGRADED', meaning: 'Working, but not as it should.' },
  { value: 'out_of_action', label: 'OUT OF ACTION', meaning: 'Not working.' },
] as const;

export type MaintenanceSeverity = (typeof MAINTENANCE_SEVERITIES)[number]['value'];

const SEVERITIES = MAINTENANCE_SEVERITIES.map(({ value }) => value);

export const OFFERED_TAGS = [
  ...['Rig', 'Sails', 'Engine', 'Electrical', 'Electronics', 'Plumbing', 'Hull'],
  ...['Ground tackle', 'Safety gear'],
] as const;

export const MOST_TAGS = 6;
const TAG_MAX = 28;
export const NOTES_MAX = 2000;

const text = v.fallback(v.string(), '');

const ENTRY = v.pipe(
  record({
    id: writtenText,
    boatId: text,
    /** The boat's name when the entry was written. */
    boatName: text,
    severity: v.fallback(v.picklist(SEVERITIES), 'noted'),
    tags: eachOf(v.string()),
    notes: text,
    recordedAt: v.fallback(finite, 0),
    updatedAt: orNull(finite),
    /** When the entry was removed. A removed entry is kept, so that other devices learn of it. */
    deletedAt: orNull(finite),
  }),
  v.transform((kept) => ({ ...kept, updatedAt: kept.updatedAt ?? kept.recordedAt })),
);

/** What the user found on a boat, in their own words and by their own judgement. */
export type MaintenanceEntry = v.InferOutput<typeof ENTRY>;

export type MaintenanceContent = Pick<MaintenanceEntry, 'severity' | 'tags' | 'notes'>;

export function createMaintenanceEntry(
  fields: Pick<MaintenanceEntry, 'id' | 'boatId' | 'boatName'> & Partial<MaintenanceContent>,
  now: number,
): MaintenanceEntry {
  return normaliseEntry({
    severity: 'noted',
    tags: [],
    notes: '',
    deletedAt: null,
    ...fields,
    id: fields.id.toLowerCase(),
    recordedAt: now,
    updatedAt: now,
  });
}

/** Answers the very entry passed in when nothing about it changed. */
export function editMaintenanceEntry(
  entry: MaintenanceEntry,
  now: number,
  { severity, tags, notes }: Partial<MaintenanceContent>,
): MaintenanceEntry {
  const edited = normaliseEntry({
    ...entry,
    severity: severity ?? entry.severity,
    tags: tags ?? entry.tags,
    notes: notes ?? entry.notes,
  });
  return sameEntryContent(entry, edited) ? entry : { ...edited, updatedAt: now };
}

export const deleteMaintenanceEntry = (entry: MaintenanceEntry, now: number): MaintenanceEntry =>
  entry.deletedAt === null ? { ...entry, deletedAt: now, updatedAt: now } : entry;

/** An entry needs a boat, and a note or a tag. */
export const isRecordableEntry = ({ boatId, notes, tags }: MaintenanceEntry): boolean =>
  boatId !== '' && (notes !== '' || tags.length > 0);

function sameEntryContent(one: MaintenanceEntry, other: MaintenanceEntry): boolean {
  return (
    (['boatId', 'boatName', 'severity', 'notes'] as const).every(
      (key) => one[key] === other[key],
    ) &&
    one.tags.length === other.tags.length &&
    one.tags.every((tag, index) => tag === other.tags[index]) &&
    (one.deletedAt === null) === (other.deletedAt === null)
  );
}

/** Tags that differ in capitals and blanks alone are one. */
export const tagKey = (tag: string): string => tag.trim().toLowerCase().replace(/\s+/g, ' ');

export function normaliseEntry(entry: MaintenanceEntry): MaintenanceEntry {
  return {
    ...entry,
    boatName: normaliseBoatText(entry.boatName, BOAT_NAME_MAX),
    severity: oneOf(SEVERITIES, entry.severity) ?? 'noted',
    tags: normaliseTags(entry.tags),
    notes: firstOf(withoutControls(entry.notes).trim(), NOTES_MAX),
  };
}

function normaliseTags(tags: readonly string[]): string[] {
  const kept = new Map<string, string>();
  for (const tag of tags) {
    if (kept.size === MOST_TAGS) break;
    const clean = firstOf(
      normaliseBoatText(tag, Number.MAX_SAFE_INTEGER).replace(/\s+/g, ' '),
      TAG_MAX,
    );
    const key = tagKey(clean);
    if (key !== '' && !kept.has(key)) kept.set(key, clean);
  }
  return [...kept.values()];
}

const firstOf = (text: string, codePoints: number): string =>
  [...text].slice(0, codePoints).join('');

/** Tabs and line breaks are the user's own. */
const withoutControls = (text: string): string =>
  [...text].filter((sign) => (sign >= ' ' ? sign !== '\u007f' : '\t\n\r'.includes(sign))).join('');

/** Reads a stored entry; null for anything without an id. */
export const parseMaintenanceEntry = readerOf(v.pipe(ENTRY, v.transform(normaliseEntry)));
