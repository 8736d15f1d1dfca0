import { createSocket, type Socket as UdpSocket } from 'node:dgram';
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Server } from 'node:net';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PATIENCE_MS, until } from '../feeds/feed-trial.fixture.ts';
import type { NetworkInterfaces } from '../ipv4.ts';
import { idleGateway, sniff } from './gateway-sniff.ts';
import { DISCOVERY_TUNING, InstrumentSearch } from './nmea-discovery.ts';
import { searchedNetworks, sweepTargets } from './nmea-discovery-plan.ts';

vi.setConfig({ testTimeout: 2 * PATIENCE_MS });

const GLL = '$GPGLL,4916.45,N,12311.12,W,225444,A,*1D\r\n';
const YD_RAW = '11:45:30.505 R 09F80103 01 02 03 04 05 06 07 08\r\n';
const IKONVERT_STATUS = '$PDGY,000000,4,1,20,0,100,0\r\n';

const entry = (address: string, internal = false) => [
  { address, netmask: '255.255.255.0', family: 'IPv4' as const, internal },
];
const interfaces: NetworkInterfaces = {
  lo: entry('127.0.0.1', true),
  wlan0: entry('192.168.50.7'),
};

const open: { close(): unknown }[] = [];
beforeEach(() => {
  // Just these two are faked, because the sockets are real and need the event loop to run on. The
  // listening time passes when a test advances it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
  // `splice(0)` empties the list as well, so the next test doesn't close these again.
  for (const each of open.splice(0)) each.close();
});

/** A boat's network on this machine: connections to places without a server are refused. */
async function boat(servers: Record<string, string>) {
  // Keyed by the pretended `host:port`. The system picks the real port, so several places can
  // share one pretended port.
  const ports = new Map<string, number>();
  for (const [place, says] of Object.entries(servers)) {
    const server: Server = createServer((client) => {
      // A connection the search breaks off can raise an error here, and without a listener that
      // would be thrown.
      client.on('error', () => {});
      // One that has said something ends; a silent one stays.
      if (says) client.end(says, 'latin1');
    });
    server.listen(0, '127.0.0.1');
    await once(server, 'listening');
    open.push(server);
    ports.set(place, (server.address() as AddressInfo).port);
  }
  // The asked host only serves as a key: each dial goes to this machine. A place without a server
  // goes to port 1, where nothing is expected to listen.
  return (host: string, port: number) =>
    connect({ host: '127.0.0.1', port: ports.get(`${host}:${port}`) ?? 1 });
}

/** Answers each question with this packet, under the question's number. */
async function responder(answer: readonly number[]) {
  const socket: UdpSocket = createSocket('udp4');
  socket.on('message', (question, { address, port }) => {
    const packet = Buffer.from(answer);
    // The number in `answer` is overwritten, so callers can pass any, such as the 0 below.
    packet.writeUInt16BE(question.readUInt16BE(0), 0);
    socket.send(packet, port, address);
  });
  socket.bind(0, '127.0.0.1');
  await once(socket, 'listening');
  open.push(socket);
  return { address: '127.0.0.1', port: socket.address().port };
}

const text = (value: string) => [value.length, ...Buffer.from(value)];
const name = (value: string) => [...value.split('.').flatMap(text), 0];
const record = (owner: string, type: number, data: number[]) => [
  ...[...name(owner), 0, type, 0, 1, 0, 0, 0, 120, data.length >> 8, data.length & 255],
  ...data,
];
/**
 * `id` and the record count take one byte each here, so both must stay below 256.
 */
const announcement = (id: number, records: number[][]) => [
  ...[0, id, 0x84, 0, 0, 0, 0, records.length, 0, 0, 0, 0],
  ...records.flat(),
];
/**
 * The four records lead from one to the next: the type names the instance, the instance its port
 * and host, and the host its address.
 */
const service = (type: string, port: number, address: number[]) => [
  record(type, 12, name(`Boat.${type}`)),
  record(`Boat.${type}`, 33, [0, 0, 0, 0, port >> 8, port & 255, ...name('boat.local')]),
  record(`Boat.${type}`, 16, [...text('vname=Lady Jane'), ...text('vmmsi=211123456')]),
  record('boat.local', 1, address),
];

it('finds what sends on the boat’s networks, and what announces itself', async () => {
  // Both Signal K types point at one host and port, and a single candidate is expected for them.
  const records = [
    ...service('_signalk-ws._tcp.local', 3000, [192, 168, 50, 9]),
    ...service('_signalk-http._tcp.local', 3000, [192, 168, 50, 9]),
    ...service('_nmea-0183._tcp.local', 4001, [192, 168, 50, 9]),
  ];
  const samples: string[] = [];
  // The test keeps this socket in hand so that it can later emit messages from senders of its
  // choice.
  const socket = createSocket('udp4');
  const search = new InstrumentSearch({
    networkInterfaces: () => interfaces,
    createUdp: () => socket,
    queryId: 7,
    connect: await boat({
      '127.0.0.1:10110': GLL + GLL,
      '192.168.50.20:1456': YD_RAW + YD_RAW,
      '192.168.50.30:2000': '',
      '192.168.50.9:4001': GLL,
    }),
    announceTo: await responder(announcement(0, records)),
    onSample: (host, port) => samples.push(`${host}:${port}`),
    ports: [1456, 2000, 10_110],
  });
  const running = search.run();
  await until(() => samples.length === 3);
  // A stranger lures it to no address of the boat, and a device of the boat to no stranger's.
  for (const [sender, address] of [
    ['203.0.113.7', [192, 168, 50, 66]],
    ['192.168.50.9', [203, 0, 113, 7]],
  ] as const) {
    // The number equals `queryId`, so it is the addresses and not a wrong number that get these
    // two dropped.
    const lure = announcement(7, service('_signalk-ws._tcp.local', 3000, [...address]));
    socket.emit('message', Buffer.from(lure), { address: sender });
  }
  vi.advanceTimersByTime(DISCOVERY_TUNING.announceListenMs);
  const result = await running;
  expect(result).toMatchObject({
    networks: [{ interfaceName: 'wlan0', cidr: '192.168.50.0/24' }],
    checked: 3 * 254 + 1,
    notChecked: 0,
    announcementsDropped: 2,
    ended: 'complete',
  });
  // Hosts sort by number here, so .9 comes before .20. Lines in the `ydraw` format count as not
  // NMEA, hence 0 and 2, and a place that accepts but says nothing is still a candidate.
  expect(
    result.candidates.map((found) => [
      ...[found.kind, found.host, found.port],
      found.kind === 'tcp' ? `${found.protocol} ${found.lines.length} ${found.notNmea}` : '',
    ]),
  ).toEqual([
    ['tcp', '127.0.0.1', 10_110, 'nmea0183 2 0'],
    ['signalk', '192.168.50.9', 3000, ''],
    ['tcp', '192.168.50.9', 4001, 'nmea0183 1 0'],
    ['tcp', '192.168.50.20', 1456, 'ydraw 0 2'],
    ['tcp', '192.168.50.30', 2000, 'null 0 0'],
  ]);
  expect(result.candidates[1]).toMatchObject({ vesselName: 'Lady Jane', vesselMmsi: '211123456' });
  // The announced name arrives in lower case, whereas the vessel's name from the TXT record keeps
  // its capitals.
  expect(result.candidates[2]).toMatchObject({ found: 'announced', announcedAs: 'boat' });
  expect(samples).toHaveLength(4);
});

it('dials no more than a few ports for a machine that announces without end', async () => {
  const flooder = createSocket('udp4');
  flooder.on('message', (question, { address, port }) => {
    for (let packet = 1; packet <= 100; packet++) {
      // Each packet names another port, 4001 to 4100, on one host inside the searched network, so
      // no two of them are duplicates.
      const records = service('_nmea-0183._tcp.local', 4000 + packet, [192, 168, 50, 9]);
      const header = [0, 0, 0x84, 0, 0, 0, 0, records.length, 0, 0, 0, 0];
      const answer = Buffer.from([...header, ...records.flat()]);
      answer.writeUInt16BE(question.readUInt16BE(0), 0);
      flooder.send(answer, port, address);
    }
  });
  flooder.bind(0, '127.0.0.1');
  await once(flooder, 'listening');
  open.push(flooder);
  let dialled = 0;
  const connectTo = await boat({});
  // Without ports to sweep, every dial counted here comes from an announcement.
  const search = new InstrumentSearch({
    networkInterfaces: () => interfaces,
    connect: (host, port) => {
      dialled++;
      return connectTo(host, port);
    },
    announceTo: { address: '127.0.0.1', port: flooder.address().port },
    ports: [],
  });
  const running = search.run();
  await until(() => dialled === DISCOVERY_TUNING.maxAnnouncedPerSender);
  vi.advanceTimersByTime(DISCOVERY_TUNING.announceListenMs);
  // `dialled` is read after the search has ended, so `checked` is compared with the final count.
  expect(await running).toMatchObject({ checked: dialled, ended: 'complete' });
});

it('answers at once when it is stopped, with what it has read', async () => {
  let samples = 0;
  const search = new InstrumentSearch({
    networkInterfaces: () => ({}),
    connect: await boat({ '127.0.0.1:10110': GLL + GLL }),
    announceTo: await responder(Array(12).fill(0)),
    onSample: () => samples++,
  });
  // A stop before the run must not end the run that follows.
  search.stop();
  const running = search.run();
  await until(() => samples === 1);
  // The faked clock is never advanced in this test, so the listening time can't be what ends the
  // search.
  search.stop();
  const result = await running;
  expect(result).toMatchObject({ ended: 'stopped', checked: 4, notChecked: 0 });
  expect(result.candidates).toMatchObject([{ protocol: 'nmea0183' }]);
});

it('covers private networks once each, and leaves tunnels alone', () => {
  const networks = searchedNetworks({
    lo: entry('127.0.0.1', true),
    utun3: entry('10.8.0.2'),
    docker0: entry('172.17.0.1'),
    wlan0: entry('192.168.1.7'),
    eth0: entry('192.168.1.8'),
    wan: entry('203.0.113.5'),
    en5: entry('10.0.0.4'),
  });
  expect(networks).toEqual([
    { interfaceName: 'en5', cidr: '10.0.0.0/24', self: '10.0.0.4' },
    { interfaceName: 'eth0', cidr: '192.168.1.0/24', self: '192.168.1.8' },
  ]);
  const targets = sweepTargets(networks, [2000]);
  expect(targets).toHaveLength(1 + 2 * 253);
  expect(targets.map(({ host }) => host)).not.toContain('10.0.0.4');
  // The networks take turns host by host, so a search cut short has covered part of each.
  expect(targets.slice(0, 4).map(({ host }) => host)).toEqual([
    ...['127.0.0.1', '10.0.0.1', '192.168.1.1', '10.0.0.2'],
  ]);
});

// A sentence without its checksum is not recognised, an unfinished last line does no harm, and two
// formats in equal measure give neither. The last two samples show no protocol but still tell
// which gateway is idle.
it.each([
  [GLL, 'nmea0183', null],
  [GLL.replace('*1D', ''), null, null],
  [GLL + GLL.trim(), 'nmea0183', null],
  [YD_RAW + YD_RAW, 'ydraw', null],
  [GLL + GLL + YD_RAW + YD_RAW, null, null],
  [IKONVERT_STATUS, null, 'ikonvert'],
  ['\x10\x02\xa0\x00\x60\x10\x03', null, 'actisense-bst'],
])('recognises %j', (sample, protocol, idle) => {
  const result = sniff(sample);
  expect([result.protocol, idleGateway(result)]).toEqual([protocol, idle]);
});
