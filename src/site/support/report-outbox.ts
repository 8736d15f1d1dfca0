import { listOf, parseJson, readEach } from '../../lib/unknown-values.ts';
import type { Preference } from '../preferences/preference.ts';
import type { ReportOutcome } from './submit-report.ts';
import {
  isRetired,
  REPORT_MAX_ATTEMPTS,
  readSupportReport,
  type SupportReport,
} from './support-report.ts';

export type Reports = readonly SupportReport[];

/** As many reports are held, those that will never be sent included. */
export const REPORT_QUEUE_LIMIT = 50;

/** The reports that wait on this device, oldest first; every tab sees the same. */
export const REPORT_OUTBOX: Preference<Reports> = {
  key: 'dudariva.reports.v1',
  form: { read: readReports, write: (reports) => JSON.stringify(reports) },
  fallback: [],
  owner: 'device',
  event: 'zavo:support-reports',
};

export function readReports(text: string): Reports {
  return readEach(listOf(parseJson(text)), readSupportReport);
}

/** Null when the outbox is full. */
export const withReport = (reports: Reports, report: SupportReport): Reports | null =>
  reports.length < REPORT_QUEUE_LIMIT ? [...reports, report] : null;

export const withoutReport = (reports: Reports, id: string): Reports =>
  reports.filter((report) => report.client_report_id !== id);

/** Both lists in one, each report once, by the time of writing. */
export function mergeReports(reports: Reports, others: Reports): Reports {
  const ids = new Set(reports.map((report) => report.client_report_id));
  const missing = others.filter((report) => !ids.has(report.client_report_id));
  const writtenAt = (report: SupportReport) => Date.parse(report.created_at) || 0;
  return [...reports, ...missing].sort((one, other) => writtenAt(one) - writtenAt(other));
}

/** The outbox once a report has been answered for; only an answer can end a report's tries. */
export function afterSending(
  reports: Reports,
  id: string,
  outcome: ReportOutcome,
  now: number,
): Reports {
  if (outcome.kind === 'later') return reports;
  if (outcome.kind === 'stored') return withoutReport(reports, id);
  return reports.map((report) => {
    if (report.client_report_id !== id) return report;
    const attempts = outcome.kind === 'refused' ? REPORT_MAX_ATTEMPTS : report.attempts + 1;
    return { ...report, attempts, tried_at: new Date(now).toISOString() };
  });
}

export function isDue(report: SupportReport, now: number): boolean {
  if (isRetired(report)) return false;
  const waitedSince = Date.parse(report.tried_at ?? report.created_at) || 0;
  // A clock that was set back must not hold a report for longer than its wait.
  const waitedMs = Math.abs(now - waitedSince);
  return waitedMs >= reportBackoffSeconds(report.attempts) * 1000;
}

export const reportBackoffSeconds = (attempts: number): number =>
  attempts <= 0 ? 0 : Math.min(2 ** Math.min(attempts, 10) * 5, 900);
