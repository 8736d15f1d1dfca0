import { expect, it } from 'vitest';
import type { NmeaFeedStatus } from '../../../src/instruments/feeds/feed-records.ts';
import { Emitter } from '../../shell/events.ts';
import type { WindowEvents } from '../../shell/shell.ts';
import { FeedDemand } from './nmea-demand.ts';
import { PinnedLoss } from './pinned-loss.ts';

const open: NmeaFeedStatus = { kind: 'open', since: 1 };
const quiet: NmeaFeedStatus = { kind: 'open', since: 1, quietSince: 1 };
const closed: NmeaFeedStatus = { kind: 'closed', reason: 'idle', retryInMs: 1000 };
const lost = (fromLabel: string) => ({ lost: { fromLabel, why: 'chosenStopped' } });

it('names the source that stopped after it had been sending, until it sends again', () => {
  const loss = new PinnedLoss({ kind: 'tcp', host: '10.0.0.5', port: 10_110 });
  const tagged = (status: NmeaFeedStatus) => {
    loss.status(status);
    return loss.tag(status);
  };
  expect(tagged(closed)).toEqual(closed);
  expect(loss.lines(['$PGRMZ,1', '$GPGLL,'])).toBe(false);
  expect(tagged(open)).toEqual(open);
  const label = 'GPS receiver on the network at 10.0.0.5:10110';
  expect(tagged(quiet)).toEqual({ ...quiet, ...lost(label) });
  expect(tagged(closed)).toEqual({ ...closed, ...lost(label) });
  expect(tagged(open)).toEqual({ ...open, ...lost(label) });
  expect([loss.lines([]), loss.lines(['$SDDPT,']), loss.lines(['$SDDPT,'])]).toEqual([
    false,
    true,
    false,
  ]);
  expect(tagged(closed)).toMatchObject(
    lost('NMEA 0183 instruments on the network at 10.0.0.5:10110'),
  );
  expect(tagged({ kind: 'off' })).toEqual({ kind: 'off' });
  expect(tagged(closed)).toEqual(closed);
});

it('doesn’t take an empty sea for a loss', () => {
  const loss = new PinnedLoss({ kind: 'tcp', host: '10.0.0.5', port: 10_110 });
  loss.lines(['!AIVDM,1,1,,A,15M,0']);
  loss.status(quiet);
  expect(loss.tag(quiet)).toEqual(quiet);
  loss.lines(['$GPGLL,']);
  loss.status(quiet);
  expect(loss.tag(quiet)).toHaveProperty('lost');
});

it('runs the feed while anybody holds it, by name and not by count', () => {
  const calls: string[] = [];
  const demand = new FeedDemand({
    start: () => calls.push('start'),
    stop: () => calls.push('stop'),
  });
  demand.release('client');
  demand.hold('client');
  demand.hold('client');
  demand.hold('targets');
  demand.release('client');
  expect(calls).toEqual(['start', 'start', 'start']);
  demand.release('targets');
  demand.release('targets');
  expect(calls.splice(0)).toEqual(['start', 'start', 'start', 'stop']);

  const chart = new Emitter<WindowEvents>();
  demand.follow(chart);
  demand.hold('targets');
  chart.emit('closed', undefined);
  expect(calls).toEqual(['start', 'stop']);
});
