/*
 * Feeds a DownloadTracker made-up progress events and compares the phase and detail of its view
 * with exact strings. The clock is passed in as a number, so no case waits or needs fake timers.
 * Further tables check amounts, the time left and the sentence for a failure, often at values
 * where the wording changes. A new threshold or text in update-progress.ts needs the matching row
 * changed here.
 */
import { expect, it } from 'vitest';
import {
  amountOf,
  DownloadTracker,
  failureReason,
  menuPercent,
  refusal,
  timeLeft,
} from './update-progress.ts';

const MB = 1_000_000;
const SIZE = 95 * MB;

/** A download after these events: seconds since its start, bytes so far, and the total. */
function tracked(events: [seconds: number, transferred: number, total?: number][]) {
  // With 95 MB as the only listed size, a total of 95 MB counts as the whole file and a smaller
  // one as changes. The rows that give their own total rely on that.
  const tracker = new DownloadTracker('2.0.0', [SIZE]);
  tracker.start(0);
  for (const [seconds, transferred, total = SIZE] of events)
    tracker.progress({ transferred, total }, seconds * 1000);
  return tracker;
}

/**
 * One event a second at 1 MB/s, starting from 0 bytes: steady(5) gives six events and ends with 5
 * MB at second 5.
 */
const steady = (seconds: number): [number, number][] =>
  Array.from({ length: seconds + 1 }, (_, second) => [second, second * MB]);

// Two rows sit right on a limit: silence is 25 - 5 = 20 s, and no network is 8 - 5 = 3 s. The
// steady rate has 85 MB left at 1 MB/s, so 85 s, which rounds to 1 min; after only 5 s the warm-up
// still hides it.
it.each([
  { what: 'nothing yet', events: [], at: 5, view: ['starting', 'Starting…'] },
  {
    what: 'nothing for long',
    events: [],
    at: 20,
    view: ['starting', 'Starting… no progress reported for 20 s'],
  },
  {
    what: 'nothing, offline',
    events: [],
    at: 5,
    online: false,
    view: ['offline', 'DUDAriva 2.0.0 will download when the connection returns.'],
  },
  { what: 'some', events: steady(5), at: 5, view: ['downloading', '5% · 5.0 of 95 MB'] },
  {
    what: 'a steady rate',
    events: steady(10),
    at: 10,
    view: ['downloading', '10% · 10.0 of 95 MB · about 1 min left'],
  },
  {
    what: 'almost all',
    events: [[0, SIZE - 1]],
    at: 0,
    view: ['downloading', '99% · 94.9 of 95 MB'],
  },
  {
    what: 'silence',
    events: steady(5),
    at: 25,
    view: ['stalled', 'No data for 20 s at 5.0 of 95 MB. Retry starts over.'],
  },
  {
    what: 'no network',
    events: steady(5),
    at: 8,
    online: false,
    view: ['offline', 'Offline at 5.0 of 95 MB. Waiting for the connection.'],
  },
  {
    what: 'everything',
    events: [[0, SIZE]],
    at: 0,
    view: ['verifying', 'Making sure the download is complete and signed.'],
  },
  {
    what: 'all of it after the changes',
    events: [
      [0, 1, MB],
      [1, 5 * MB],
    ],
    at: 1,
    view: ['downloading', '5% · 5.0 of 95 MB · the changes could not be applied'],
  },
  {
    what: 'changes in several runs',
    events: [
      [0, MB, MB],
      [1, 2 * MB, 3 * MB],
    ],
    at: 1,
    view: ['downloading', '3.0 MB so far'],
  },
] as {
  what: string;
  events: [number, number, number?][];
  at: number;
  online?: boolean;
  view: [string, string];
}[])('says how a download is getting on with $what', ({ events, at, online = true, view }) => {
  const { phase, detail } = tracked(events).view(at * 1000, online);
  expect([phase, detail]).toEqual(view);
});

it('takes no event that tells nothing, and gives the menu tens', () => {
  const tracker = tracked([[0, 57 * MB]]);
  for (const event of [null, { transferred: 1, total: 0 }, { transferred: -1, total: 5 }])
    expect(tracker.progress(event, 1)).toBe(false);
  expect([menuPercent(tracker.percent), menuPercent(null)]).toEqual([60, null]);
});

// Parts round down and totals round to the nearest unit, with 1 kB as the least total.
it.each([
  [400, 400, '0 of 1 kB'],
  [0, 1500, '0 of 2 kB'],
  [2_345_678, 5 * MB, '2.3 of 5.0 MB'],
  [12_345_678, SIZE, '12.3 of 95 MB'],
])('writes %i of %i bytes as %s', (part, total, words) => {
  expect(amountOf(part, total)).toBe(words);
});

it.each([
  [49, 'less than a minute left'],
  [50, 'about 1 min left'],
  [12 * 60, 'about 10 min left'],
  [57.5 * 60, 'about 1 h left'],
  [100 * 60, 'about 1 h 45 min left'],
])('calls %i s %s', (seconds, words) => {
  expect(timeLeft(seconds)).toBe(words);
});

// The refusal row also has "was not installed:" in its message, so it passes only while the code
// for a wrong version is tested before that text.
it.each([
  [{ code: 'ERR_UPDATER_INVALID_SIGNATURE', message: 'x' }, /not signed by ZAVO/, false],
  [refusal('9.0.0', 'it is version 1.0.0', true), /not the version that was offered/, false],
  [{ message: 'sha512 checksum mismatch' }, /arrived damaged/, true],
  [{ code: 'ENOSPC', message: 'write' }, /not enough free disk space/, true],
  [{ code: 'ENOTFOUND', message: 'getaddrinfo' }, /could not be reached/, true],
  [{ code: 'ECONNRESET', message: 'aborted' }, /connection dropped/, true],
  [{ message: 'no', statusCode: 503 }, /\(HTTP 503\)/, true],
  ['odd', /Something went wrong/, true],
])('explains %o', (error, sentence, retryable) => {
  expect(failureReason(error)).toEqual({ sentence: expect.stringMatching(sentence), retryable });
});
