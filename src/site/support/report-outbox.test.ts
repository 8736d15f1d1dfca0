import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { describeChartContext } from '../chart-frame/chart-context.ts';
import { findDistressWords } from './distress-words.ts';
import {
  afterSending,
  isDue,
  mergeReports,
  REPORT_OUTBOX,
  type Reports,
  readReports,
  withReport,
} from './report-outbox.ts';
import { ReportSender } from './report-sender.ts';
import { type ReportOutcome, submitSupportReport } from './submit-report.ts';
import type { SupportReport } from './support-report.ts';

const NOON = Date.parse('2026-05-01T12:00:00.000Z');

/**
 * Written at NOON with no attempts, so it is due at once at NOON: the wait for zero attempts is
 * zero seconds.
 */
const report = (id: string, more: Partial<SupportReport> = {}): SupportReport => ({
  client_report_id: id,
  category: 'support',
  subject: 'Help',
  message: 'Please',
  chart_context: null,
  context_included: false,
  created_at: new Date(NOON).toISOString(),
  attempts: 0,
  user_id: null,
  ...more,
});

// Matches come back in lower case and once each, although "MOB" stands twice in its row. The last
// row holds "mob" only inside a longer word, which must not count.
it.each([
  { text: 'We are PAN-PAN, engine dead', found: ['pan-pan'] },
  { text: 'Mayday!', found: ['mayday'] },
  { text: 'MOB button (mob)', found: ['mob'] },
  { text: 'The mobile emergencyroom page', found: [] },
])('in "$text" the distress words are $found', ({ text, found }) => {
  expect(findDistressWords(text)).toEqual(found);
});

it('tells the sender everything that goes along with a chart issue', () => {
  const context = {
    lat: 42.3,
    lon: -71.05,
    accuracy_m: 7.6,
    complexity: 'medium',
    offline: false,
    cells: [{ cell_id: 'US5MA1', edition: 12, chart_source: 'NOAA ENC' }, { cell_id: '' }],
    object: { class: 'WRECKS', depth_m: 3.2 },
  } as const;
  // 7.6 m is rounded to ±8 m, and the cell with an empty id gets no line. The context carries no
  // update number for the chart, which shows as "UPD?".
  expect(describeChartContext(context)).toEqual([
    'Position 42.30000, -71.05000 (±8 m)',
    'Chart detail setting — medium',
    'Charts from the network',
    'Chart US5MA1 · ED12/UPD? · NOAA ENC',
    'The spot you clicked — WRECKS · 3.2 m',
  ]);
  // A missing position is still spelled out, while setting, network and charts drop out when the
  // context says nothing of them.
  expect(describeChartContext({ object: {} })).toEqual([
    'Position — not available',
    'The spot you clicked — nothing identified',
  ]);
});

describe('a report is sent', () => {
  // Runs the real submission against a canned response. The empty default body also shows that a
  // 201 counts as stored when there is no thread id to read.
  const answer = (status: number, body = '') =>
    submitSupportReport(report('a', { chart_context: { lat: 1 } }), {
      functionsUrl: 'https://b.example/functions/v1',
      anonKey: 'public',
      accessToken: async () => 'mine',
      fetch: async () => new Response(body, { status }),
    });

  it.each([
    { status: 201, outcome: { kind: 'stored', threadId: null, slackDelivered: false } },
    { status: 400, outcome: { kind: 'refused', status: 400 } },
    { status: 403, outcome: { kind: 'refused', status: 403 } },
    { status: 503, outcome: { kind: 'failed', status: 503 } },
    { status: 401, outcome: { kind: 'later' } },
    { status: 429, outcome: { kind: 'later' } },
  ])('and $status means "$outcome.kind"', async ({ status, outcome }) => {
    expect(await answer(status)).toEqual(outcome);
  });

  it('without its chart details when the user keeps them back', async () => {
    const bodies: unknown[] = [];
    for (const context_included of [true, false]) {
      await submitSupportReport(report('a', { chart_context: { lat: 1 }, context_included }), {
        functionsUrl: 'https://b.example/functions/v1',
        anonKey: 'public',
        accessToken: async () => 'mine',
        fetch: async (_url, init) => {
          bodies.push(JSON.parse(String(init?.body)));
          return new Response('{"thread_id":"t"}');
        },
      });
    }
    // With the switch off the key is absent from the body altogether, even though the stored
    // report still holds the details.
    expect(bodies).toEqual([
      expect.objectContaining({ source: 'web', context_included: true, chart_context: { lat: 1 } }),
      expect.not.objectContaining({ chart_context: expect.anything() }),
    ]);
  });
});

describe('the outbox', () => {
  it('refuses the fifty-first report', () => {
    const fifty = Array.from({ length: 50 }, (_, index) => report(String(index)));
    // 49 held reports leave room for one more; with 50 held the answer is null and the list stays
    // as it was.
    expect(withReport(fifty.slice(1), report('new'))).toHaveLength(50);
    expect(withReport(fifty, report('new'))).toBeNull();
  });

  it('gives a report up only after eight failures of the server, or a refusal', () => {
    let reports: Reports = [report('a'), report('b')];
    // A refusal sets the attempts straight to the limit of eight, so one answer retires report a.
    reports = afterSending(reports, 'a', { kind: 'refused', status: 400 }, NOON);
    for (let failure = 1; failure <= 8; failure += 1) {
      // An hour is beyond the longest wait of 900 seconds, so only retirement could make b not due
      // here. The check runs before each failure, with 0 to 7 attempts counted; the eighth failure
      // then retires it.
      expect(isDue(reports[1]!, NOON + 3_600_000)).toBe(true);
      reports = afterSending(reports, 'b', { kind: 'failed', status: 500 }, NOON);
    }
    expect(reports.map((each) => isDue(each, NOON + 86_400_000))).toEqual([false, false]);
  });

  it('waits longer after each failure, counted from that failure', () => {
    const failedLate = report('a', {
      attempts: 3,
      tried_at: new Date(NOON + 60_000).toISOString(),
    });
    // Three attempts mean a wait of 2³ × 5 = 40 seconds. Counted from the failure at NOON + 60 s,
    // 39 seconds have passed here and the full 40 on the next line.
    expect(isDue(failedLate, NOON + 99_000)).toBe(false);
    expect(isDue(failedLate, NOON + 100_000)).toBe(true);
  });

  it('reads what it stored, and nothing from what is no list of reports', () => {
    const kept = [report('a', { chart_context: { lat: 1 }, context_included: true })];
    expect(readReports(REPORT_OUTBOX.form.write(kept) ?? '')).toEqual(kept);
    expect(readReports('not json')).toEqual([]);
    expect(readReports('[{"subject":"no id"}]')).toEqual([]);
    const later = report('z', { created_at: '2026-05-02T00:00:00.000Z' });
    // The later report is in both lists and is kept once; the earlier one, though appended, is
    // sorted to the front.
    const ids = mergeReports([later], [report('a'), later]).map((each) => each.client_report_id);
    expect(ids).toEqual(['a', 'z']);
  });
});

describe('sending', () => {
  let reports: Reports;
  let answers: ReportOutcome[];
  const sent: string[] = [];
  const stored: ReportOutcome = { kind: 'stored', threadId: 't', slackDelivered: false };
  const sender = () =>
    new ReportSender({
      read: () => reports,
      change: (edit) => {
        reports = edit(reports);
      },
      // Notes the id before it answers, so `sent` lists tries, not deliveries. Once `answers` has
      // run out, every further send counts as stored.
      send: async ({ client_report_id: id }) => {
        sent.push(id);
        return answers.shift() ?? stored;
      },
      now: () => NOON,
    });

  beforeEach(() => {
    vi.useFakeTimers();
    reports = [report('a'), report('b')];
    answers = [];
    // The array is a constant that the sender's callback closes over, so it is emptied in place.
    sent.length = 0;
  });
  afterEach(() => vi.useRealTimers());

  it('never wears a report out while there is no connection', async () => {
    answers = Array.from({ length: 20 }, () => ({ kind: 'later' }));
    const sending = sender();
    await sending.flush();
    // The first `later` ends the round, so b is not even tried.
    expect(sent).toEqual(['a']);
    // The flush above used up one of the 20 answers and the next 19 retries, a minute apart, use
    // the rest. The twentieth retry finds none left, so a and b are stored. Had `later` counted as
    // an attempt, a would have been retired after eight.
    await vi.advanceTimersByTimeAsync(20 * 60_000);
    expect(sent.slice(-2)).toEqual(['a', 'b']);
    expect(reports).toEqual([]);
    sending.end();
  });

  it('also takes what was written meanwhile, and stops when it is ended', async () => {
    const sending = sender();
    const first = sending.flush();
    // The first flush has already taken its list of a and b and is waiting for the answer to a.
    // Report c gets sent only because the second flush asks for another look.
    reports = [...reports, report('c')];
    void sending.flush();
    await first;
    expect(sent).toEqual(['a', 'b', 'c']);
    // An ended sender must leave d alone: a flush after `end` sends nothing and changes nothing.
    reports = [report('d')];
    sending.end();
    await sending.flush();
    expect(reports).toHaveLength(1);
  });
});
