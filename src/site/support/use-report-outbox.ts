import { useCallback, useEffect, useMemo, useRef } from 'react';
import type { FunctionAccess } from '../backend/function-exchange.ts';
import { readPreference, writePreference } from '../preferences/preference-store.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { durablePrefs } from '../storage/durable-prefs.ts';
import {
  mergeReports,
  REPORT_OUTBOX,
  type Reports,
  readReports,
  withoutReport,
  withReport,
} from './report-outbox.ts';
import { ReportSender } from './report-sender.ts';
import { submitSupportReport } from './submit-report.ts';
import type { SupportReport } from './support-report.ts';

export interface ReportOutbox {
  /** The waiting reports of this user, and those written before anybody had signed in. */
  pending: Reports;
  /** False when the outbox is full. */
  enqueue(report: SupportReport): boolean;
  remove(id: string): void;
}

/** The device's outbox; it sends while this is mounted. `access` must stay the same object. */
export function useReportOutbox(
  access: FunctionAccess | null,
  userId: string | null,
): ReportOutbox {
  const [reports] = usePreference(REPORT_OUTBOX);
  const sender = useRef<ReportSender | null>(null);

  useEffect(() => {
    if (!access || !userId) return;
    const sending = reportSender(access, userId);
    const flush = () => void sending.flush();
    sender.current = sending;
    void restoreReports().finally(flush);
    window.addEventListener('online', flush);
    return () => {
      window.removeEventListener('online', flush);
      sending.end();
      sender.current = null;
    };
  }, [access, userId]);

  const enqueue = useCallback(
    (report: SupportReport) => {
      const added = withReport(readPreference(REPORT_OUTBOX), { ...report, user_id: userId });
      if (!added) return false;
      writePreference(REPORT_OUTBOX, added);
      void sender.current?.flush();
      return true;
    },
    [userId],
  );
  const pending = useMemo(() => ofUser(reports, userId), [reports, userId]);
  return useMemo(() => ({ pending, enqueue, remove }), [pending, enqueue]);
}

export const reportSender = (access: FunctionAccess, userId: string): ReportSender =>
  new ReportSender({
    read: () => ofUser(readPreference(REPORT_OUTBOX), userId),
    change,
    send: (report) => submitSupportReport(report, access),
    now: Date.now,
  });

/** Always from what is stored now: other tabs write there too. */
const change = (edit: (reports: Reports) => Reports): void =>
  writePreference(REPORT_OUTBOX, edit(readPreference(REPORT_OUTBOX)));

export const reportsOf = (userId: string): Reports =>
  readPreference(REPORT_OUTBOX).filter((report) => report.user_id === userId);

/** Nobody else may read them, nor could send them. What was written signed out belongs to the device. */
export const dropReportsOf = (userId: string): void =>
  change((reports) => reports.filter((report) => report.user_id !== userId));

const remove = (id: string): void => change((reports) => withoutReport(reports, id));

const ofUser = (reports: Reports, userId: string | null): Reports =>
  reports.filter((report) => !report.user_id || report.user_id === userId);

/** Brings back what the page's own storage has lost. */
async function restoreReports(): Promise<void> {
  const kept = readReports((await durablePrefs.readDurable(REPORT_OUTBOX.key)) ?? '');
  if (kept.length > 0) change((reports) => mergeReports(reports, kept));
}
