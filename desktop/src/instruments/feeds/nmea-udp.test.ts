import { createSocket, type Socket } from 'node:dgram';
import { once } from 'node:events';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { FeedSilence } from '../../../../src/instruments/feeds/feed-records.ts';
import { SILENT_AFTER_MS } from '../../../../src/instruments/silent-after.ts';
import { listening, PATIENCE_MS, until } from './feed-trial.fixture.ts';
import { type FirewallReader, NmeaUdpFeed } from './nmea-udp.ts';
import { type FirewallRule, type FirewallStatus, udpFirewallReader } from './udp-firewall.ts';
import { UDP_MAX_DATAGRAM_BYTES, UDP_MAX_DATAGRAMS_PER_SECOND, UdpPortHub } from './udp-ports.ts';

vi.setConfig({ testTimeout: 2 * PATIENCE_MS });

const GLL = '$GPGLL,4916.45,N,12311.12,W,225444,A,*1D';
const START = 1_000_000;

let sender: Socket;
let hub: UdpPortHub;
let port: number;
let heard: ReturnType<typeof listening>;
let feed: NmeaUdpFeed;

function make(host: string, firewall: FirewallReader | null = null) {
  heard = listening();
  feed = new NmeaUdpFeed({ kind: 'udp', host, port }, heard.events, { hub, firewall });
}

const send = (...texts: string[]) =>
  Promise.all(
    texts.map((text) => new Promise((sent) => sender.send(text, port, '127.0.0.1', sent))),
  );

beforeEach(async () => {
  const free = createSocket('udp4').bind(0, '127.0.0.1');
  await once(free, 'listening');
  port = free.address().port;
  free.close();
  sender = createSocket('udp4');
  hub = new UdpPortHub();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: START });
});
afterEach(() => {
  feed?.stop();
  hub.dispose();
  sender.close();
  vi.useRealTimers();
});

it('takes each datagram as ended lines, and shares its port', async () => {
  make('127.0.0.1');
  const other: string[] = [];
  feed.start();
  await until(() => feed.status.kind === 'open');
  const release = hub.subscribe(port, {
    from: '*',
    onListening: () => other.push('listening'),
    onDatagram: (text, from) => other.push(`${from} ${text}`),
    onClosed: () => {},
  });
  await send(GLL, GLL);
  await until(() => heard.told.length === 4);
  expect(heard.drained().slice(2)).toEqual([[GLL], [GLL]]);
  expect(other).toEqual(['listening', `127.0.0.1 ${GLL}`, `127.0.0.1 ${GLL}`]);
  release();
  feed.stop();
  expect(hub.counters(port)).toBeNull();
});

it('joins a sentence that a gateway has cut where its datagram was full', async () => {
  make('127.0.0.1');
  feed.start();
  await until(() => feed.status.kind === 'open');
  await send(GLL.slice(0, 24));
  await until(() => hub.counters(port)?.accepted === 1);
  await send(GLL.slice(24));
  await until(() => heard.told.length === 3);
  expect(heard.drained().slice(2)).toEqual([[GLL]]);
});

it.each<[string, string, FeedSilence]>([
  ['127.0.0.9', GLL, { kind: 'otherSender' }],
  ['127.0.0.1', 'noise', { kind: 'unreadable' }],
])('says why it hears nothing of %s', async (host, text, silence) => {
  make(host);
  feed.start();
  await until(() => feed.status.kind === 'open');
  await send(text);
  await until(() => hub.counters(port)?.accepted === 1);
  vi.advanceTimersByTime(SILENT_AFTER_MS);
  expect(feed.status).toEqual({ kind: 'open', since: START, quietSince: START, silence });
});

it('asks the firewall while nothing comes, and forgets it with the next line', async () => {
  const answers: (FeedSilence | null)[] = [{ kind: 'firewallBlocksAll' }, null];
  make('127.0.0.1', async () => answers.shift() ?? null);
  feed.start();
  await until(() => feed.status.kind === 'open');
  vi.advanceTimersByTime(SILENT_AFTER_MS);
  const quiet = { kind: 'open', since: START, quietSince: START };
  await until(() => heard.told.length === 4);
  expect(feed.status).toEqual({ ...quiet, silence: { kind: 'firewallBlocksAll' } });
  vi.advanceTimersByTime(30_000);
  await until(() => heard.told.length === 5);
  expect(feed.status).toEqual(quiet);
  await send(GLL);
  await until(() => heard.told.length === 7);
  expect(heard.told.slice(5)).toEqual([{ kind: 'open', since: START }, [GLL]]);
});

it('counts what it refuses: too large, too many, and from outside the boat’s networks', async () => {
  const socket = createSocket('udp4');
  const at = (address: string) => [
    { address, netmask: '255.255.255.0', family: 'IPv4' as const, internal: false },
  ];
  hub = new UdpPortHub({
    createSocket: () => socket,
    // Neighbours on a public network are strangers, too.
    networkInterfaces: () => ({ wlan0: at('192.168.1.7'), wan: at('203.0.113.5') }),
  });
  let isListening = false;
  let datagrams = 0;
  hub.subscribe(port, {
    from: '*',
    onListening: () => {
      isListening = true;
    },
    onDatagram: () => datagrams++,
    onClosed: () => {},
  });
  await until(() => isListening);
  const senders = ['192.168.1.9', '192.168.2.9', '203.0.113.7'];
  for (const address of senders) socket.emit('message', Buffer.from(GLL), { address });
  expect([datagrams, hub.counters(port)?.notLocal]).toEqual([1, 2]);
  await send('x'.repeat(UDP_MAX_DATAGRAM_BYTES), 'x'.repeat(UDP_MAX_DATAGRAM_BYTES + 1));
  await until(() => hub.counters(port)?.oversize === 1);
  for (let sent = 0; sent < UDP_MAX_DATAGRAMS_PER_SECOND; sent += 50) {
    await send(...Array<string>(50).fill('x'));
    await until(() => datagrams + hub.counters(port)!.overRate === sent + 52);
  }
  expect(hub.counters(port)).toEqual({
    accepted: UDP_MAX_DATAGRAMS_PER_SECOND + 1,
    oversize: 1,
    overRate: 1,
    notLocal: 2,
  });
  // The other sender is heard as before, also when the flood comes from one address after the other.
  const hears = (address: string) => {
    const before = datagrams;
    socket.emit('message', Buffer.from(GLL), { address });
    return datagrams > before;
  };
  const strangers = Array.from({ length: 100 }, (_, i) => `192.168.1.${100 + i}`);
  expect([hears('192.168.1.9'), strangers.filter(hears).length]).toEqual([true, 6]);
  expect([hears('192.168.1.9'), hears('192.168.1.30')]).toEqual([true, false]);
  const end = hub.subscribe(port, {
    from: '192.168.1.30',
    onListening: () => {},
    onDatagram: () => {},
    onClosed: () => {},
  });
  expect(hears('192.168.1.30')).toBe(true);
  end();
  // The clock set back opens a new window.
  vi.setSystemTime(0);
  const before = datagrams;
  await send('x');
  await until(() => datagrams === before + 1);
});

it('waits for a port that another program holds', async () => {
  const holder = createSocket('udp4').bind({ port, exclusive: true });
  await once(holder, 'listening');
  make('127.0.0.1');
  feed.start();
  await until(() => feed.status.kind === 'closed');
  expect(feed.status).toEqual({ kind: 'closed', reason: 'busy', retryInMs: 1000 });
  holder.close();
  await once(holder, 'close');
  vi.advanceTimersByTime(1000);
  await until(() => feed.status.kind === 'open');
});

const rule = (change: Partial<FirewallRule>): FirewallRule => ({
  name: 'DUDAriva',
  profiles: ['private'],
  tcp: false,
  udp: true,
  localPorts: 'Any',
  localSubnetOnly: false,
  ...change,
});

it.each<[Partial<FirewallStatus>, FeedSilence | null]>([
  [{ enabledOn: [] }, null],
  [{ localPolicy: 'group-policy' }, { kind: 'firewallManaged' }],
  [{ localPolicy: 'inbound-blocked' }, { kind: 'firewallBlocksAll' }],
  [
    { block: [rule({})], allow: [rule({})] },
    { kind: 'firewallBlocks', networks: ['private'] },
  ],
  [{ block: [rule({ tcp: true, udp: false })], allow: [rule({})] }, null],
  [
    { allow: [rule({ localPorts: '80, 10111-10200' })] },
    { kind: 'firewallNoRule', networks: ['private'] },
  ],
  [{ allow: [rule({ localPorts: '80, 10100-10110' })] }, null],
  [{ inboundDefaultBlock: [] }, null],
])('reads the firewall: %j', async (change, silence) => {
  const status: FirewallStatus = {
    currentProfiles: ['private'],
    enabledOn: ['private'],
    inboundDefaultBlock: ['private'],
    localPolicy: 'ok',
    block: [],
    allow: [],
    ...change,
  };
  expect(await udpFirewallReader(async () => status)(10_110)).toEqual(silence);
});
