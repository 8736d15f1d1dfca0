import { afterSending, isDue, type Reports } from './report-outbox.ts';
import type { ReportOutcome } from './submit-report.ts';
import type { SupportReport } from './support-report.ts';

export interface SenderSurroundings {
  /** The reports that this user may send. */
  read(): Reports;
  change(edit: (reports: Reports) => Reports): void;
  send(report: SupportReport): Promise<ReportOutcome>;
  now(): number;
}

/** How often waiting reports are tried while nothing says that the network is back. */
const RETRY_MS = 60_000;

/** Sends what waits, one report after another, until it is ended. */
export class ReportSender {
  readonly #around: SenderSurroundings;
  #isSending = false;
  #isAskedAgain = false;
  #hasEnded = false;
  #retry: ReturnType<typeof setTimeout> | undefined;

  constructor(around: SenderSurroundings) {
    this.#around = around;
  }

  /** Asked while it sends, it looks once more afterwards. */
  async flush(): Promise<void> {
    this.#isAskedAgain = true;
    if (this.#isSending) return;
    this.#isSending = true;
    clearTimeout(this.#retry);
    while (this.#isAskedAgain && !this.#hasEnded) {
      this.#isAskedAgain = false;
      await this.#sendDue();
    }
    this.#isSending = false;
    if (this.#hasEnded || this.#around.read().length === 0) return;
    this.#retry = setTimeout(() => void this.flush(), RETRY_MS);
  }

  end(): void {
    this.#hasEnded = true;
    clearTimeout(this.#retry);
  }

  async #sendDue(): Promise<void> {
    const { read, change, send, now } = this.#around;
    for (const report of read()) {
      if (this.#hasEnded) return;
      if (!isDue(report, now())) continue;
      const outcome = await send(report);
      // What keeps this one waiting keeps the others too.
      if (outcome.kind === 'later') return;
      change((reports) => afterSending(reports, report.client_report_id, outcome, now()));
    }
  }
}
