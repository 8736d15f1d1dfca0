/*
 * Shows the reports in `pending` in a folding list whose summary counts them, those still waiting
 * apart from those given up. It holds no state of its own: a press on a delete button passes the
 * report's id to `onDelete`, and the row goes once the parent hands in a shorter list.
 */
import { Button } from '../ui/Button.tsx';
import styles from './ReportForm.module.css';
import type { Reports } from './report-outbox.ts';
import { isRetired } from './support-report.ts';
import { REPORT_COPY } from './support-words.ts';

/** The reports that are still on this device; unfolded, each can be deleted. */
export function WaitingReports({
  pending,
  onDelete,
}: {
  pending: Reports;
  onDelete: (id: string) => void;
}) {
  if (pending.length === 0) return null;
  return (
    <details className={styles.waiting}>
      <summary data-testid="report.pending">{countsOf(pending)}</summary>
      <ul>
        {pending.map((report) => (
          <li key={report.client_report_id}>
            <span>
              {report.subject}
              {isRetired(report) && <em>{REPORT_COPY.undeliverable}</em>}
            </span>
            <Button
              look="plain"
              aria-label={REPORT_COPY.deleteSpoken(report.subject)}
              onClick={() => onDelete(report.client_report_id)}
            >
              {REPORT_COPY.delete}
            </Button>
          </li>
        ))}
      </ul>
    </details>
  );
}

/**
 * A group of zero is left out: three reports with one retired give "2 reports waiting to send · 1
 * could not be delivered".
 */
function countsOf(pending: Reports): string {
  const lost = pending.filter(isRetired).length;
  const waiting = pending.length - lost;
  return [
    ...(waiting > 0 ? [REPORT_COPY.waiting(waiting)] : []),
    ...(lost > 0 ? [REPORT_COPY.undeliverableCount(lost)] : []),
  ].join(' · ');
}
