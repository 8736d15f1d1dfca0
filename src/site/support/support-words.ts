/*
 * Holds the English wording around support reports: the categories, the form with its chart
 * details and distress warning, the list of waiting reports, and the closing lines after sending.
 * It is plain data apart from a few functions that put a count or a subject into a sentence, so
 * components take their text from here and decide themselves which piece applies.
 */
import type { ReportCategory } from './support-report.ts';

/**
 * The `Record` type ties this to REPORT_CATEGORIES: a category added there does not compile until
 * it has a label and a blurb here.
 */
export const CATEGORY_WORDS: Record<ReportCategory, { label: string; blurb: string }> = {
  feedback: {
    label: 'Feedback',
    blurb: "What you think of DUDAriva — what works, what doesn't.",
  },
  bug_report: {
    label: 'Bug report',
    blurb: 'The app did something wrong. Tell us what you were doing.',
  },
  support: {
    label: 'Support request',
    blurb: 'You need a hand with your account or the app.',
  },
  chart_issue: {
    label: 'Chart issue',
    blurb:
      'Something on the chart looks wrong. We attach where you were and which chart you were reading.',
  },
};

/**
 * Some lines state behaviour that lives elsewhere and must change along with it. The 50 in `full`
 * is REPORT_QUEUE_LIMIT written out, and `signedOut` relies on the outbox keeping reports without
 * a user and sending them once somebody signs in.
 */
export const REPORT_COPY = {
  title: 'Send a report',
  subject: 'Subject',
  subjectPlaceholder: 'One line — what is this about?',
  message: 'What happened',
  messagePlaceholder: 'What happened, and what were you doing?',
  send: 'Send',
  cancel: 'Cancel',
  done: 'Done',

  contextHeader: 'Attached to this report',
  contextToggle: 'Attach chart details',
  contextExplainer:
    'This is everything that goes with your report. You can turn it off — the report still sends, and we will have much less to go on.',
  contextDeclined:
    'Chart details are off. We will get your description and nothing about where you were.',

  signedOut: 'You are not signed in. The report is saved here and sends when you sign in.',
  // Takes a count of at least one; the list of waiting reports leaves this part out at zero.
  waiting: (count: number) =>
    count === 1 ? '1 report waiting to send' : `${count} reports waiting to send`,
  undeliverable: 'Could not be delivered',
  // Needs no singular form, since "1 could not be delivered" and "3 could not be delivered" both
  // read well.
  undeliverableCount: (count: number) => `${count} could not be delivered`,
  delete: 'Delete',
  // The visible label is the same "Delete" on every row, so the spoken one names the subject to
  // tell the buttons apart.
  deleteSpoken: (subject: string) => `Delete the report “${subject}”`,
  full: 'There are already 50 reports waiting to send. Send or delete some before adding another.',

  distressTitle: 'This form does not reach anyone quickly',
  distressBody: [
    'Nobody is monitoring it, and your report may not send for hours if you have no signal.',
    'If you need help now, call the Coast Guard on VHF channel 16, or dial 911.',
  ],
  distressBack: 'Go back',
  distressSend: 'Send anyway',
  openAssist: 'Open NOAA ASSIST',
} as const;

/** What became of a report, in the lines that the form ends with. */
export const DELIVERY_WORDS = {
  waiting: ['Saved. It will send when you have a connection.', 'Nothing has been sent yet.'],
  undeliverable: [
    'Your report could not be delivered.',
    'It stays among the reports kept here, where you can delete it.',
  ],
  sent: ['Sent. Thanks — we read every report.', 'Replies come to the email on your account.'],
  sentWithChart: [
    'Sent to ZAVO.',
    'We have your report and the chart details you attached.',
    'Nothing on your chart has changed, and nothing in this report has been compared against the water.',
  ],
  sentWithoutChart: [
    'Sent to ZAVO.',
    'We have your report, without chart details.',
    'Nothing on your chart has changed, and nothing in this report has been compared against the water.',
  ],
} as const;
