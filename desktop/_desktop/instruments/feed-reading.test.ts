import { beforeEach, expect, it } from 'vitest';
import { type BridgeResult, err, ok } from '../../../src/desktop-bridge/bridge-result.ts';
import type { NmeaSource } from '../../../src/instruments/feeds/feed-records.ts';
import { INSTRUMENTS_N2K } from '../../../src/instruments/window/bus-words.ts';
import { INSTRUMENTS } from '../../../src/instruments/window/instruments-words.ts';
import type { ZavoInstruments } from '../../src/bridges/instruments-bridge.ts';
import { FeedReading } from './feed-reading.ts';

const TCP: NmeaSource = { kind: 'tcp', host: '10.0.0.5', port: 10_110 };
const USB: NmeaSource = { kind: 'serial', path: '/dev/ttyUSB0', baud: 4800 };
const RMC = '$GPRMC,120000.00,A,4221.6,N,07103.0,W,5.0,90.0,010627,,,A';

const refused = (badChecksum: number) =>
  ok({
    forwarded: 5,
    badChecksum,
    overlong: 0,
    rateDropped: 0,
    bufferDropped: 0,
    notSentences: 0,
  });
const found = (position: string | null) => ({
  sources: [TCP, USB].map((source) => ({
    id: source.kind,
    label: 'GPS',
    tier: 'wired',
    state: 'identified',
    source,
  })),
  chosen: { position, ais: null },
  picked: [],
});

let answers: { [Name in keyof ZavoInstruments]: BridgeResult };
let reading: FeedReading;
let now: number;

beforeEach(() => {
  now = 1_000_000;
  answers = {
    status: ok({ kind: 'open', since: now }),
    source: ok(TCP),
    counters: refused(0),
    chartUse: ok(null),
    canInterfaces: ok([]),
    inventory: ok(found(null)),
    subscribe: ok(null),
  };
  const answer = (name: keyof ZavoInstruments) => async () => answers[name];
  reading = new FeedReading(
    {
      status: answer('status'),
      source: answer('source'),
      counters: answer('counters'),
      chartUse: answer('chartUse'),
      canInterfaces: () => Promise.reject(new Error('gone')),
      inventory: answer('inventory'),
      subscribe: () => () => {},
    },
    () => now,
  );
});
const headline = () => reading.view()?.banner.headline;

it('shows nothing before it knows the feed’s state, or that it can’t be known', async () => {
  reading.takeLines([RMC]);
  expect(reading.view()).toBeNull();
  answers.status = err('DesktopBridgeError', 'gone');
  await reading.readAll();
  expect(headline()).toBe(INSTRUMENTS.noBridgeHeadline);
  reading.takeStatus({ kind: 'open', since: now });
  expect(headline()).toBe(INSTRUMENTS.arrivingHeadline);
});

it('begins anew with another source, not with the first one and not while one is lost', async () => {
  answers.source = ok(null);
  answers.inventory = ok(found('serial'));
  reading.takeLines([RMC]);
  await reading.readAll();
  expect(reading.view()?.connection[0]?.text).toBe('/dev/ttyUSB0 · 4800 baud');
  expect(reading.logAfter(0).fresh).toHaveLength(1);

  reading.takeInventory(found(null));
  reading.takeStatus({ kind: 'closed', reason: 'positionLost', retryInMs: 5000 });
  expect(await reading.readSource()).toBe(false);
  now += 6001;
  expect(reading.view()?.banner.body).toContain('no other instrument is sending one');

  reading.takeInventory(found('tcp'));
  expect(await reading.readSource()).toBe(true);
  expect(reading.logAfter(0)).toEqual({ fresh: [], kept: 0 });
  reading.takeInventory(null);
  reading.takeStatus({ kind: 'off' });
  await reading.readSource();
  expect(headline()).toBe(INSTRUMENTS.noFeedHeadline);
});

it('counts refusals from its opening, or from when it was cleared', async () => {
  const counted = () => reading.view()?.connection.at(-1)?.text;
  answers.counters = refused(7);
  await reading.readAll();
  answers.counters = refused(9);
  await reading.readCounters();
  expect(counted()).toMatch(/^2 with a checksum/);
  reading.clear();
  expect(counted()).toBe(INSTRUMENTS.never);
});

it('reads a network by its source, whatever kind of lines arrives', async () => {
  answers.source = ok({ kind: 'can', interface: 'can0' });
  await reading.readAll();
  reading.takeLines([RMC]);
  expect(headline()).toBe(INSTRUMENTS_N2K.waitingHeadline);
  expect(reading.view()?.connection[1]?.text).toBe('NOT READ');
  reading.takeLines(['@21F802FF03#00']);
  expect(headline()).toBe('MESSAGES ARRIVING');
});

it('shows who is on the only network aboard while its GPS searches', async () => {
  const source = { kind: 'can', interface: 'can0' };
  const network = { id: 'can:can0', label: 'Backbone', tier: 'wired', state: 'identified', source };
  answers.source = ok(null);
  answers.inventory = ok({ ...found(null), sources: [network] });
  answers.status = ok({ kind: 'closed', reason: 'noPositionFromSources', retryInMs: 5000 });
  await reading.readAll();
  reading.takeLines(['@21F802FF03#00']);
  expect(headline()).toBe(INSTRUMENTS.noPositionHeadline);
  expect(reading.view()?.talkers).toMatchObject([{ talker: 'ADDRESS 3' }]);
});

it('tells of found instruments only while it is they that are read', async () => {
  await reading.readAll();
  expect(reading.inventory).toBeNull();
  answers.source = ok(null);
  await reading.readSource();
  expect(reading.inventory?.sources).toHaveLength(2);
  reading.takeStatus({ kind: 'off' });
  expect(reading.inventory).toBeNull();
});
