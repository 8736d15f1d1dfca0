/*
 * Feeds made-up states into a FeedLog and checks which lines come out, and when. The fake clock
 * moves only when a test moves it, so states sent in a row share one instant.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { NmeaFeedStatus } from '../../../src/instruments/feeds/feed-records.ts';
import { FeedLog } from './feed-log.ts';

const MINUTE = 60_000;
const open: NmeaFeedStatus = { kind: 'open', since: 1 };
const silent: NmeaFeedStatus = { kind: 'open', since: 1, quietSince: 1 };
const closed = (reason: string): NmeaFeedStatus => ({ kind: 'closed', reason, retryInMs: 1000 });

let lines: string[];
let log: FeedLog;

beforeEach(() => {
  vi.useFakeTimers({ now: 100 * MINUTE });
  lines = [];
  log = new FeedLog((line) => lines.push(line));
});
afterEach(() => {
  vi.useRealTimers();
});

it('counts what repeats, and passes over connecting', () => {
  for (const status of [open, { kind: 'connecting', attempt: 2 } as const, open, open, open])
    log.next('tcp', status);
  log.next('tcp', closed('idle'));
  log.next('tcp', closed('refused by host'));
  expect(lines).toEqual([
    'tcp: open',
    'tcp: closed (idle) (the last state repeated 3 more times)',
    'tcp: closed (?)',
  ]);
});

it('writes a link that comes and goes every ten minutes only', () => {
  // The first open and the first closed are written. The next open is held and sets the alarm, and
  // the other 57 states only raise the count, which gives 58.
  for (let second = 0; second < 60; second++) log.next('tcp', second % 2 ? closed('reset') : open);
  vi.advanceTimersByTime(10 * MINUTE - 1);
  expect(lines).toEqual(['tcp: open', 'tcp: closed (reset)']);
  vi.advanceTimersByTime(1);
  expect(lines.slice(2)).toEqual([
    'tcp: closed (reset) (58 changes of state not logged since the previous line)',
  ]);
  // Ten minutes after the last written open, the hold has run out, so this one is written at once.
  log.next('tcp', open);
  expect(lines[3]).toBe('tcp: open');
});

it('writes a silence again after ten minutes, or when the clock was set back', () => {
  log.next('udp', silent);
  vi.advanceTimersByTime(MINUTE);
  log.next('udp', open);
  log.next('udp', silent);
  expect(lines).toEqual(['udp: silent, still open', 'udp: open']);
  log.next('udp', open);
  // The clock goes from minute 101 back to 0, before the first silence was written; that silence
  // must not hold this one back.
  vi.setSystemTime(0);
  log.next('udp', silent);
  expect(lines[2]).toBe(
    'udp: silent, still open (2 changes of state not logged since the previous line)',
  );
  log.dispose();
  vi.advanceTimersByTime(20 * MINUTE);
  expect(lines).toHaveLength(3);
});
