import * as v from 'valibot';
import {
  finite,
  flag,
  ifReadable,
  orNull,
  readerOf,
  record,
  writtenText,
} from '../../lib/schema.ts';
import { type Fields, isRecord } from '../../lib/unknown-values.ts';

export const REPORT_CATEGORIES = ['feedback', 'bug_report', 'support', 'chart_issue'] as const;
export type ReportCategory = (typeof REPORT_CATEGORIES)[number];

export const SUBJECT_MAX = 200;
export const MESSAGE_MAX = 5000;
/** After so many answers that the server failed, a report is not sent again. */
export const REPORT_MAX_ATTEMPTS = 8;

const REPORT = record({
  client_report_id: writtenText,
  category: v.fallback(v.picklist(REPORT_CATEGORIES), 'feedback'),
  subject: v.string(),
  message: v.string(),
  /** A `ChartContext`, kept only to be sent. */
  chart_context: orNull(v.custom<Fields>(isRecord)),
  context_included: flag,
  created_at: v.fallback(v.string(), ''),
  /** Sends that the server answered with a failure of its own. */
  attempts: v.fallback(finite, 0),
  /** When the last attempt failed. */
  tried_at: ifReadable(writtenText),
  /** Whoever wrote it; nobody else's session may send it. Null when nobody was signed in. */
  user_id: ifReadable(v.nullable(v.string())),
});

/** What a user writes to the maker, as it waits on the device. */
export type SupportReport = v.InferOutput<typeof REPORT>;

/** Reads a stored report; null for anything that says nothing. */
export const readSupportReport = readerOf(REPORT);

export const isRetired = ({ attempts }: SupportReport): boolean => attempts >= REPORT_MAX_ATTEMPTS;
