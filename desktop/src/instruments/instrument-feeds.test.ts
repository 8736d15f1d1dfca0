import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Kept, launched } from './instrument-feeds.fixture.ts';

const tcp = { kind: 'tcp', host: '10.0.0.5', port: 10_110 } as const;
const other = { ...tcp, port: 2000 };

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
});
afterEach(() => {
  vi.useRealTimers();
});

it('restores what was saved, and reads it while somebody holds the feed', async () => {
  const mode = new Kept(null);
  const { feeds, made, told, log } = await launched(new Kept(JSON.stringify(tcp)), mode);
  expect(log).toEqual(['saved source at launch: tcp · mode: pinned']);
  expect(JSON.parse(mode.text!)).toMatchObject({ mode: 'pinned' });
  expect(told).toEqual([]);
  feeds.demand.hold('client');
  expect(feeds.status).toEqual({ kind: 'connecting', attempt: 1 });
  made[0]!.events.onLines(['$GPGLL,']);
  made[0]!.say({ kind: 'open', since: 1, quietSince: 2 });
  made[0]!.events.onLines(['$GPGLL,']);
  const lost = { fromLabel: 'GPS receiver on the network at 10.0.0.5:10110', why: 'chosenStopped' };
  expect(told.splice(0)).toEqual([
    { kind: 'connecting', attempt: 1 },
    ['$GPGLL,'],
    { kind: 'open', since: 1, quietSince: 2, lost },
    { kind: 'open', since: 1, quietSince: 2 },
    ['$GPGLL,'],
  ]);
  feeds.demand.release('client');
  expect(told).toEqual([{ kind: 'off' }]);
  expect(log.slice(1)).toEqual([
    'tcp: silent, still open',
    'nothing holds the feed now — closing it',
    'tcp: off',
  ]);
});

it('changes to another source without a word of the earlier one’s end', async () => {
  const source = new Kept(null);
  const mode = new Kept('{"mode":"off","excluded":["can:can0"]}');
  const { feeds, made, told, log } = await launched(source, mode);
  feeds.demand.hold('client');
  expect(feeds.source).toBeNull();

  expect(await feeds.setSource(tcp)).toEqual({ status: 'ok', value: tcp });
  expect(log.slice(1)).toEqual(['source set: tcp', 'mode: pinned']);
  expect(JSON.parse(mode.text!)).toMatchObject({ mode: 'pinned', excluded: ['can:can0'] });
  made[0]!.say({ kind: 'open', since: 1 });

  await feeds.setSource({ ...tcp, format: 'nmea0183' });
  expect(made).toHaveLength(1);
  told.length = 0;
  await feeds.setSource(other);
  expect(made[0]!.status).toEqual({ kind: 'off' });
  expect(told.splice(0)).toEqual([{ kind: 'connecting', attempt: 1 }]);

  await feeds.setSource(null);
  expect(told).toEqual([{ kind: 'off' }]);
  expect(source.text).toBeNull();
  expect(feeds.status).toEqual({ kind: 'off' });
});

it('refuses what it can’t read, and reads what the disk doesn’t take until the next start', async () => {
  const source = new Kept(JSON.stringify(tcp));
  const mode = new Kept(null);
  const { feeds, made, log } = await launched(source, mode);
  feeds.demand.hold('client');
  expect(await feeds.setSource({ ...tcp, host: 'boat:10110' })).toEqual({
    status: 'error',
    code: 'hostLooksLikeUrl',
    message: 'source refused',
  });
  source.isFull = mode.isFull = true;
  const notSaved = { status: 'error', code: 'notSaved' };
  expect(await feeds.setSource(other)).toMatchObject(notSaved);
  expect(made.map(({ status }) => status.kind)).toEqual(['off', 'connecting']);
  expect(made[1]!.source).toEqual(other);
  expect(await feeds.setMode({ mode: 'automatic', excluded: [] })).toMatchObject(notSaved);
  expect([feeds.mode.mode, made[1]!.status.kind]).toEqual(['automatic', 'off']);
  expect([JSON.parse(source.text!), JSON.parse(mode.text!).mode]).toEqual([tcp, 'pinned']);
  expect(log).toContain('the choice of instruments could not be saved');

  // There is room again: the next change is saved with all that wasn't.
  source.isFull = mode.isFull = false;
  await feeds.setMode({ mode: 'pinned', excluded: [] });
  expect([feeds.source, JSON.parse(source.text!)]).toEqual([other, other]);
  await Promise.all([feeds.setSource(other), feeds.setSource(tcp)]);
  expect([feeds.source, JSON.parse(source.text!)]).toEqual([tcp, tcp]);
});
