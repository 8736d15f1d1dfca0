import { Button } from '../ui/Button.tsx';
import styles from './ReportForm.module.css';
import { REPORT_COPY } from './support-words.ts';

/** Stands between somebody in trouble and a form that nobody reads tonight. */
export function DistressWarning({ onBack, onSend }: { onBack: () => void; onSend: () => void }) {
  return (
    <div role="alert" className={styles.distress} data-testid="report.distress">
      <h3>{REPORT_COPY.distressTitle}</h3>
      {REPORT_COPY.distressBody.map((paragraph) => (
        <p key={paragraph}>{paragraph}</p>
      ))}
      <div className={styles.actions}>
        <Button data-testid="report.distress.back" onClick={onBack}>
          {REPORT_COPY.distressBack}
        </Button>
        <Button look="outline" data-testid="report.distress.send" onClick={onSend}>
          {REPORT_COPY.distressSend}
        </Button>
      </div>
    </div>
  );
}
