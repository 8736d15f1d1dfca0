import { type ChartContext, describeChartContext } from '../chart-frame/chart-context.ts';
import { Switch } from '../ui/Switch.tsx';
import styles from './ReportForm.module.css';
import { REPORT_COPY } from './support-words.ts';

/** Everything that a chart issue would tell of the place, and the choice not to. */
export function AttachedContext({
  context,
  attached,
  onChange,
}: {
  context: ChartContext;
  attached: boolean;
  onChange: (attached: boolean) => void;
}) {
  return (
    <section className={styles.context}>
      <h3>{REPORT_COPY.contextHeader}</h3>
      {attached ? (
        <>
          <ul data-testid="report.context.lines">
            {describeChartContext(context).map((line) => (
              <li key={line}>{line}</li>
            ))}
          </ul>
          <p className={styles.note}>{REPORT_COPY.contextExplainer}</p>
        </>
      ) : (
        <p className={styles.note} data-testid="report.context.declined">
          {REPORT_COPY.contextDeclined}
        </p>
      )}
      <div data-testid="report.context.toggle">
        <Switch label={REPORT_COPY.contextToggle} checked={attached} onChange={onChange} />
      </div>
    </section>
  );
}
