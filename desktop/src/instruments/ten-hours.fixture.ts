import { spawn } from 'node:child_process';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { setImmediate as turn } from 'node:timers/promises';
import { probeSerialPort } from './detection/serial-probe.ts';
import type { ReadableSource } from './feeds/feed-for.ts';
import { NmeaCanFeed } from './feeds/nmea-can.ts';
import { NmeaFeed } from './feeds/nmea-feed.ts';
import { NmeaSerialFeed } from './feeds/nmea-serial.ts';
import { NmeaUdpFeed } from './feeds/nmea-udp.ts';
import { PortsInUse } from './feeds/ports-in-use.ts';
import type { FeedEvents } from './feeds/retrying-feed.ts';
import { openSerialPort } from './feeds/serial-line.ts';
import { systemTiming } from './feeds/timing.ts';
import { UdpPortHub } from './feeds/udp-ports.ts';
import { Kept } from './instrument-feeds.fixture.ts';
import { InstrumentFeeds } from './instrument-feeds.ts';

/**
 * A program of its own, so that what it holds is its own: ten hours aboard, in which an instrument of
 * each kind is plugged in and pulled out a hundred times. Tells what it held before and after.
 */

const PLUGS = 100;
const PLUG_EVERY_MS = 360_000;
const GLL = '$GPGLL,4916.45,N,12311.12,W,225444,A,*1D\r\n';
const FRAME = '09F80103#0102030405060708';

// The hours pass as fast as the feeds can follow.
let now = Date.now();
let lastTimer = 0;
const timers = new Map<number, { at: number; run(): void }>();
Date.now = () => now;
Object.assign(globalThis, {
  setTimeout(run: () => void, ms: number) {
    timers.set(++lastTimer, { at: now + ms, run });
    return lastTimer;
  },
  clearTimeout: (timer: number) => timers.delete(timer),
});
async function pass(ms: number): Promise<void> {
  for (const end = now + ms; ; ) {
    const [next] = [...timers].filter(([, { at }]) => at <= end).sort((a, b) => a[1].at - b[1].at);
    now = next ? next[1].at : end;
    if (!next) break;
    timers.delete(next[0]);
    next[1].run();
    await turn();
  }
  await turn();
}

/** Opens and closes terminals, and writes to the open one. */
const ADAPTER = `
import os, pty, sys
ends = ()
for line in sys.stdin:
    if line == 'plug\\n':
        ends = pty.openpty()
        os.set_blocking(ends[0], False)
        print(os.ttyname(ends[1]), flush=True)
    elif line == 'pull\\n':
        for end in ends: os.close(end)
        print('pulled', flush=True)
    else:
        # A slow machine may not have opened the port yet, and its buffer is full.
        try: os.write(ends[0], line.encode())
        except BlockingIOError: pass
`;
const adapter = spawn('python3', ['-c', ADAPTER], { stdio: ['pipe', 'pipe', 'inherit'] });
const tellAdapter = async (word: string) => {
  adapter.stdin.write(`${word}\n`);
  const [answer] = await once(adapter.stdout, 'data');
  return String(answer).trim();
};

const clients = new Set<Socket>();
const gateway = createServer((client) => {
  clients.add(client.on('error', () => {}));
  client.on('close', () => clients.delete(client));
});
const broadcaster = createSocket('udp4');
gateway.listen(0, '127.0.0.1');
broadcaster.bind(0, '127.0.0.1');
await Promise.all([once(gateway, 'listening'), once(broadcaster, 'listening')]);
const { port } = gateway.address() as AddressInfo;
const TCP = { kind: 'tcp', host: '127.0.0.1', port } as const;
const UDP = { kind: 'udp', host: '127.0.0.1', port: broadcaster.address().port + 1 } as const;

let devices: { path: string; label: string; usb: boolean }[] = [];
let isBusUp = false;
const hub = new UdpPortHub();
const ports = new PortsInUse();
const line = { platform: 'linux', ports, run: async () => '', openPort: openSerialPort } as const;
const heard = new Set<string>();

function feedFor(source: ReadableSource, events: FeedEvents) {
  const listened: FeedEvents = {
    ...events,
    onLines(lines) {
      heard.add(source.kind);
      events.onLines(lines);
    },
  };
  switch (source.kind) {
    case 'tcp':
      return new NmeaFeed(source, listened);
    case 'udp':
      return new NmeaUdpFeed(source, listened, { hub });
    case 'serial':
      return new NmeaSerialFeed(source, listened, { ...line, listDevices: async () => devices });
    case 'can':
      return new NmeaCanFeed(source, listened, {
        listInterfaces: async () => [{ name: 'can0', up: isBusUp }],
        async startCapture() {
          const script = `echo '#bound'; echo '${FRAME}'; exec sleep 60`;
          const capture = spawn('sh', ['-c', script], { stdio: ['ignore', 'pipe', 'ignore'] });
          await once(capture, 'spawn');
          return capture;
        },
      });
  }
}

const remembered = [TCP, UDP].map((source) => {
  return { id: `${source.kind}:127.0.0.1:${source.port}`, label: source.kind, source };
});
const mode = { mode: 'automatic', picked: remembered.map(({ id }) => id), remembered };
const feeds = await InstrumentFeeds.restore({
  platform: 'linux',
  sourceFile: new Kept(null),
  modeFile: new Kept(JSON.stringify(mode)),
  feedFor,
  machine: {
    listCan: async () => [{ name: 'can0', up: isBusUp }],
    listSerial: async () => ports.withoutUsed(devices),
    probeSerial: (path, cut) => probeSerialPort(path, { ...systemTiming, ...line }, cut),
    probeUdp: async () => [],
    searchNetwork: () => Promise.reject(new Error('nobody looks on the network')),
  },
  watchedKeys: [
    { scope: 'serial', everyMs: 2000, read: async () => devices.map(({ path }) => path).join() },
    { scope: 'can', everyMs: 2000, read: async () => String(isBusUp) },
  ],
  log: () => {},
});

async function plugAndPull(): Promise<void> {
  const end = now + PLUG_EVERY_MS;
  feeds.demand.hold('client');
  const path = await tellAdapter('plug');
  devices = [{ path, label: 'GPS', usb: true }];
  isBusUp = true;
  heard.clear();
  while (heard.size < 4) {
    adapter.stdin.write(GLL);
    for (const client of clients) client.write(GLL);
    broadcaster.send(GLL, UDP.port, '127.0.0.1');
    await pass(250);
  }
  devices = [];
  isBusUp = false;
  for (const client of clients) client.destroy();
  await tellAdapter('pull');
  while (now < end - 10_000) await pass(5000);
  feeds.demand.release('client');
  while (now < end) await pass(1000);
}

const resources = () =>
  process
    .getActiveResourcesInfo()
    .filter((name) => name !== 'Immediate')
    .sort();

const handles = () => readdirSync('/proc/self/fd').length;

const PATIENCE_MS = 10_000;

/** Programs and sockets take their time to end. What is too much then is told as it is. */
async function held(isSettled: () => boolean) {
  const deadline = performance.now() + PATIENCE_MS;
  while (!isSettled() && performance.now() < deadline) await turn();
  globalThis.gc?.();
  return {
    resources: resources(),
    handles: handles(),
    timers: timers.size,
    megabytes: process.memoryUsage().heapUsed / 1e6,
  };
}

// What is loaded and compiled on the way is no leak.
for (let plug = 0; plug < 10; plug++) await plugAndPull();
// Of all programs, that of the adapter stays.
const before = await held(
  () => resources().filter((name) => /Process|TCPSocket|TTY/.test(name)).length === 1,
);
const startedAt = now;
for (let plug = 0; plug < PLUGS; plug++) await plugAndPull();
const hours = (now - startedAt) / 3_600_000;
const after = await held(
  () => resources().length <= before.resources.length && handles() <= before.handles,
);
process.send?.({ hours, before, after }, () => process.exit());
