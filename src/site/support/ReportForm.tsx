import { useEffect, useState } from 'react';
import type { ChartContext } from '../chart-frame/chart-context.ts';
import { useHoldPanel } from '../chart-frame/panels/hold-panel.tsx';
import { mintRowId } from '../storage/uuid.ts';
import { Button } from '../ui/Button.tsx';
import { Field, TextArea, TextInput } from '../ui/Field.tsx';
import { Alert } from '../ui/Message.tsx';
import { AttachedContext } from './AttachedContext.tsx';
import { CategoryChooser } from './CategoryChooser.tsx';
import { DistressWarning } from './DistressWarning.tsx';
import { findDistressWords } from './distress-words.ts';
import { ReportDelivery } from './ReportDelivery.tsx';
import styles from './ReportForm.module.css';
import {
  MESSAGE_MAX,
  type ReportCategory,
  SUBJECT_MAX,
  type SupportReport,
} from './support-report.ts';
import { CATEGORY_WORDS, REPORT_COPY } from './support-words.ts';
import type { ReportOutbox } from './use-report-outbox.ts';
import { WaitingReports } from './WaitingReports.tsx';

/** A report to the maker, from its first word until it is known to have arrived. */
export function ReportForm({
  presetCategory,
  chartContext,
  outbox,
  signedIn,
  onTyped,
  onClose,
}: {
  presetCategory?: ReportCategory;
  chartContext: ChartContext | null;
  outbox: ReportOutbox;
  signedIn: boolean;
  /** Tells whether there is something in it that waits to be sent. */
  onTyped: (isTyped: boolean) => void;
  onClose: () => void;
}) {
  const [category, setCategory] = useState<ReportCategory>(presetCategory ?? 'feedback');
  const [subject, setSubject] = useState('');
  const [message, setMessage] = useState('');
  const [attachesChart, setAttachesChart] = useState(true);
  const [isFull, setFull] = useState(false);
  const [view, setView] = useState<'compose' | 'distress'>('compose');
  const [queued, setQueued] = useState<SupportReport | null>(null);
  const [id] = useState(() => mintRowId());
  const context = category === 'chart_issue' ? chartContext : null;
  const texts = { subject: subject.trim(), message: message.trim() };
  const isTyped = !queued && (texts.subject !== '' || texts.message !== '');
  useHoldPanel(isTyped);
  useEffect(() => onTyped(isTyped), [isTyped, onTyped]);

  function queue() {
    const report: SupportReport = {
      client_report_id: id,
      category,
      ...texts,
      chart_context: context,
      context_included: context !== null && attachesChart,
      created_at: new Date().toISOString(),
      attempts: 0,
    };
    const isQueued = outbox.enqueue(report);
    setFull(!isQueued);
    setQueued(isQueued ? report : null);
    setView('compose');
  }

  if (queued) return <ReportDelivery report={queued} pending={outbox.pending} onDone={onClose} />;
  if (view === 'distress') {
    return <DistressWarning onBack={() => setView('compose')} onSend={queue} />;
  }
  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        event.preventDefault();
        const isDistress = findDistressWords(`${texts.subject} ${texts.message}`).length > 0;
        if (isDistress) setView('distress');
        else queue();
      }}
    >
      {!presetCategory && <CategoryChooser chosen={category} onChoose={setCategory} />}
      <p data-testid="report.blurb">{CATEGORY_WORDS[category].blurb}</p>
      <Field label={REPORT_COPY.subject}>
        {(fieldId) => (
          <TextInput
            id={fieldId}
            data-testid="report.subject"
            placeholder={REPORT_COPY.subjectPlaceholder}
            maxLength={SUBJECT_MAX}
            value={subject}
            onChange={(event) => setSubject(event.target.value)}
          />
        )}
      </Field>
      <Field label={REPORT_COPY.message}>
        {(fieldId) => (
          <TextArea
            id={fieldId}
            data-testid="report.message"
            placeholder={REPORT_COPY.messagePlaceholder}
            rows={6}
            maxLength={MESSAGE_MAX}
            value={message}
            onChange={(event) => setMessage(event.target.value)}
          />
        )}
      </Field>
      {context && (
        <AttachedContext context={context} attached={attachesChart} onChange={setAttachesChart} />
      )}
      {!signedIn && (
        <p className={styles.note} data-testid="report.signedOut">
          {REPORT_COPY.signedOut}
        </p>
      )}
      <WaitingReports pending={outbox.pending} onDelete={outbox.remove} />
      {isFull && (
        <div data-testid="report.error">
          <Alert>{REPORT_COPY.full}</Alert>
        </div>
      )}
      <div className={styles.actions}>
        <Button look="outline" data-testid="report.cancel" onClick={onClose}>
          {REPORT_COPY.cancel}
        </Button>
        <Button
          type="submit"
          data-testid="report.send"
          disabled={texts.subject === '' || texts.message === ''}
        >
          {REPORT_COPY.send}
        </Button>
      </div>
    </form>
  );
}
