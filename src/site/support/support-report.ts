import {
  asRecord,
  type Fields,
  finiteOrNull,
  isFilledText,
  oneOf,
  textOrNull,
} from '../../lib/unknown-values.ts';

export const REPORT_CATEGORIES = ['feedback', 'bug_report', 'support', 'chart_issue'] as const;
export type ReportCategory = (typeof REPORT_CATEGORIES)[number];

export const SUBJECT_MAX = 200;
export const MESSAGE_MAX = 5000;
/** After so many answers that the server failed, a report is not sent again. */
export const REPORT_MAX_ATTEMPTS = 8;

/** What a user writes to the maker, as it waits on the device. */
export interface SupportReport {
  client_report_id: string;
  category: ReportCategory;
  subject: string;
  message: string;
  /** A `ChartContext`, kept only to be sent. */
  chart_context: Fields | null;
  context_included: boolean;
  created_at: string;
  /** Sends that the server answered with a failure of its own. */
  attempts: number;
  /** When the last attempt failed. */
  tried_at?: string;
  /** Whoever wrote it; nobody else's session may send it. Null when nobody was signed in. */
  user_id?: string | null;
}

export const isRetired = ({ attempts }: SupportReport): boolean => attempts >= REPORT_MAX_ATTEMPTS;

/** Reads a stored report; null for anything that says nothing. */
export function readSupportReport(value: unknown): SupportReport | null {
  const kept = asRecord(value);
  if (!kept || !isFilledText(kept.client_report_id)) return null;
  if (typeof kept.subject !== 'string' || typeof kept.message !== 'string') return null;
  return {
    client_report_id: kept.client_report_id,
    category: oneOf(REPORT_CATEGORIES, kept.category) ?? 'feedback',
    subject: kept.subject,
    message: kept.message,
    chart_context: asRecord(kept.chart_context),
    context_included: kept.context_included === true,
    created_at: textOrNull(kept.created_at) ?? '',
    attempts: finiteOrNull(kept.attempts) ?? 0,
    ...(isFilledText(kept.tried_at) && { tried_at: kept.tried_at }),
    user_id: textOrNull(kept.user_id),
  };
}
