import { Button, buttonClass } from '../ui/Button.tsx';
import styles from './ReportForm.module.css';
import type { Reports } from './report-outbox.ts';
import { isRetired, type SupportReport } from './support-report.ts';
import { DELIVERY_WORDS, REPORT_COPY } from './support-words.ts';

/** Where NOAA takes reports of errors in its charts. */
const ASSIST_URL = 'https://www.nauticalcharts.noaa.gov/customer-service/assist/';

/** What has become of a report so far: "sent" only once the backend has it. */
export function ReportDelivery({
  report,
  pending,
  onDone,
}: {
  report: SupportReport;
  pending: Reports;
  onDone: () => void;
}) {
  const state = deliveryOf(report, pending);
  return (
    <div className={styles.form}>
      <div role="status" data-testid="report.confirmation">
        {DELIVERY_WORDS[state].map((line) => (
          <p key={line}>{line}</p>
        ))}
      </div>
      {(state === 'sentWithChart' || state === 'sentWithoutChart') && (
        <a
          className={buttonClass('outline')}
          href={ASSIST_URL}
          target="_blank"
          rel="noreferrer"
          data-testid="report.noaa"
        >
          {REPORT_COPY.openAssist}
        </a>
      )}
      <div className={styles.actions}>
        <Button data-testid="report.done" onClick={onDone}>
          {REPORT_COPY.done}
        </Button>
      </div>
    </div>
  );
}

function deliveryOf(report: SupportReport, pending: Reports): keyof typeof DELIVERY_WORDS {
  const held = pending.find((other) => other.client_report_id === report.client_report_id);
  if (held) return isRetired(held) ? 'undeliverable' : 'waiting';
  if (report.category !== 'chart_issue') return 'sent';
  return report.context_included ? 'sentWithChart' : 'sentWithoutChart';
}
