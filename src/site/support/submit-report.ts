/*
 * Sends one report to the backend function and boils the exchange down to the outcome that the
 * outbox acts on. `wireOf` picks the fields that travel, `askFunction` makes the call, and the
 * status decides whether the report is removed, retired, counted as failed or left untouched.
 */
import { membersOf, textOrNull } from '../../lib/unknown-values.ts';
import { askFunction, type FunctionAccess } from '../backend/function-exchange.ts';
import type { SupportReport } from './support-report.ts';

const SUBMIT_TIMEOUT_MS = 20_000;

export type ReportOutcome =
  | { kind: 'stored'; threadId: string | null; slackDelivered: boolean }
  /** The backend will never take this report. */
  | { kind: 'refused'; status: number }
  /** The backend failed while it took the report. */
  | { kind: 'failed'; status: number }
  /** Nobody has judged the report yet: no network, no valid sign-in, or too busy. */
  | { kind: 'later' };

const LATER = new Set([401, 408, 429]);

export async function submitSupportReport(
  report: SupportReport,
  access: FunctionAccess,
): Promise<ReportOutcome> {
  const exchange = await askFunction(access, {
    name: 'submit-mirl-support',
    body: wireOf(report),
    timeoutMs: SUBMIT_TIMEOUT_MS,
  });
  // Must come before the 4xx test below: 401, 408 and 429 would otherwise count as refusals, and
  // one refusal retires a report for good.
  if (exchange.kind !== 'answered' || LATER.has(exchange.status)) return { kind: 'later' };
  const { status } = exchange;
  if (status === 200 || status === 201) {
    const { thread_id: threadId, slack_delivered: slackDelivered } = membersOf(exchange.body);
    return {
      kind: 'stored',
      threadId: textOrNull(threadId),
      slackDelivered: slackDelivered === true,
    };
  }
  // 404 is a refusal, 503 a failure. Any other status outside 400 to 499, such as 204, also counts
  // as a failure and is tried again.
  return { kind: status >= 400 && status < 500 ? 'refused' : 'failed', status };
}

function wireOf(report: SupportReport): object {
  // Attempts, times and the user's id are bookkeeping of the device and stay out of the body.
  const { client_report_id, category, subject, message, context_included, chart_context } = report;
  return {
    client_report_id,
    category,
    subject,
    message,
    source: 'web',
    context_included,
    ...(context_included && chart_context && { chart_context }),
  };
}
