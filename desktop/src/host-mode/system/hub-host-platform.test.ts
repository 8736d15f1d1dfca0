import { EventEmitter } from 'node:events';
import { PassThrough } from 'node:stream';
import { expect, it, vi } from 'vitest';
import { type InterfaceTable, interfacesCarrying } from '../networks/hub-advert.ts';
import {
  candidateInterfaces,
  normalizeMac,
  parseProcArp,
  parseProcRoute,
  prefixOf,
} from '../networks/hub-net-identity.ts';
import { dnsSdArgs, dnsSdError } from './dns-sd-advertiser.ts';
import { firewallVerdict } from './firewall-verdict.ts';
import { type HostSystem, macHost, winHost } from './hub-host-platform.ts';
import { WinHubHelper, windowHandleString } from './hub-win-helper.ts';
import { nmOpen } from './network-manager.ts';

const row = (address: string, family: 'IPv4' | 'IPv6', scopeid = 0) => ({
  address,
  family,
  scopeid,
  netmask: '',
  mac: '',
  internal: false,
  cidr: `${address}/${family === 'IPv4' ? 24 : 64}`,
});
const TABLE = {
  lo0: [row('127.0.0.1', 'IPv4')],
  en0: [row('192.168.1.5', 'IPv4'), row('fe80::1', 'IPv6', 4)],
  en1: [row('fd12::5', 'IPv6')],
  utun3: [row('10.9.0.2', 'IPv4')],
} as InterfaceTable;

it('finds the interfaces that phones can reach, and the number of each', () => {
  expect(candidateInterfaces(TABLE)).toEqual([
    {
      name: 'en0',
      addresses: [
        { address: '192.168.1.5', prefix: 24 },
        { address: 'fe80::1', prefix: 64 },
      ],
    },
  ]);
  expect(interfacesCarrying(['FD12::5', '192.168.1.5'], TABLE)).toEqual([
    { name: 'en0', index: 4 },
    { name: 'en1', index: null },
  ]);
  expect(prefixOf({ cidr: null, netmask: '255.255.255.128' })).toBe(25);
  expect(prefixOf({ cidr: null, netmask: 'ffff:ffff:ffff:ffff::' })).toBe(64);
  expect(normalizeMac('0:1B-2c:3d:4e:5f')).toBe('00:1b:2c:3d:4e:5f');
  expect([normalizeMac('ff:ff:ff:ff:ff:ff'), normalizeMac('(incomplete)')]).toEqual([null, null]);
});

it('reads the tables of Linux', () => {
  const routes = [
    'Iface Destination Gateway Flags RefCnt Use Metric Mask MTU',
    'wlan0 00000000 0101A8C0 0003 0 0 600 00000000 0',
    'wlan0 00000000 FE01A8C0 0003 0 0 100 00000000 0',
    'eth0 00000000 0101A8C0 0001 0 0 0 00000000 0',
  ].join('\n');
  expect([...parseProcRoute(routes)]).toEqual([['wlan0', '192.168.1.254']]);
  const arp = (flags: string) =>
    `IP address HW type Flags HW address Mask Device\n10.0.0.1 0x1 ${flags} 00:11:22:33:44:55 * wlan0\n`;
  expect(parseProcArp(arp('0x2'), '10.0.0.1', 'wlan0')).toBe('00:11:22:33:44:55');
  expect(parseProcArp(arp('0x0'), '10.0.0.1', 'wlan0')).toBe(null);
  expect([
    nmOpen(1, 0, 0x400),
    nmOpen(1, 0, 0),
    nmOpen(1, 0, 0x800),
    nmOpen(1, 0, undefined),
  ]).toEqual([false, false, true, null]);
});

/** A program of the system whose output the test writes. */
function program() {
  const stdout = new PassThrough();
  const stdin = new PassThrough();
  const asked: string[] = [];
  stdin.on('data', (bytes) => void asked.push(...String(bytes).trim().split('\n')));
  const child = Object.assign(new EventEmitter(), { stdout, stdin, kill: vi.fn() });
  child.kill.mockImplementation(() => void child.emit('exit', null, 'SIGTERM'));
  stdin.on('finish', () => void child.emit('exit', 0, null));
  return {
    child: child as never,
    asked,
    kill: child.kill,
    say: (text: string) => stdout.write(text),
  };
}

const settled = () => new Promise((resolve) => setTimeout(resolve));

const system = (change: Partial<HostSystem>): HostSystem => ({
  exec: async () => '',
  spawn: () => program().child,
  readFile: async () => '',
  interfaces: () => TABLE,
  openBus: () => Promise.reject(new Error('no bus')),
  setTimeout,
  clearTimeout: (timer) => clearTimeout(timer as NodeJS.Timeout),
  ...change,
});

it('reads and announces on macOS with the tools of the system', async () => {
  const outputs: Readonly<Record<string, string>> = {
    route: '   gateway: 192.168.1.1\n  interface: en0\n',
    arp: '? (192.168.1.1) at 0:1b:2c:3d:4e:5f on en0 ifscope [ethernet]\n',
    ipconfig: '<dictionary> {\n  InterfaceType : WiFi\n  Security : WPA2 Personal\n',
  };
  const started: { args: readonly string[]; program: ReturnType<typeof program> }[] = [];
  const host = macHost(
    system({
      exec: async (file) => outputs[file.split('/').at(-1)!] ?? '',
      spawn(_, args) {
        started.push({ args, program: program() });
        return started.at(-1)!.program.child;
      },
    }),
  );
  expect(await host.watch.read()).toMatchObject([
    {
      link: 'wifi',
      open: false,
      router: '192.168.1.1',
      routerMac: '00:1b:2c:3d:4e:5f',
      ssid: null,
    },
  ]);
  const losses: string[] = [];
  host.advertiser.onGone((loss) => void losses.push(loss));
  const advert = { port: 7347, addresses: ['192.168.1.5'], hubId: 'H', name: 'Boat' };
  await host.advertiser.advertise(advert);
  expect(started[0]?.args).toEqual(dnsSdArgs(4, advert));
  expect(started[0]?.args.slice(-4)).toEqual(['txtvers=1', 'api=1', 'hub=H', 'name=Boat']);
  started[0]?.program.say('DNSService call failed -65570\n');
  await settled();
  expect(losses).toEqual(['denied']);
  expect(dnsSdError('x: Name now registered and active')).toBe(null);
  const unnumbered = { ...advert, addresses: ['fd12::5'] };
  await expect(host.advertiser.advertise(unnumbered)).rejects.toThrow('has no index');
});

const STATUS = {
  currentProfiles: ['private'],
  enabledOn: ['private'],
  inboundDefaultBlock: [],
  localPolicy: 'ok',
  block: [],
  allow: [],
};

it('asks the companion program on Windows, and notices when it breaks off', async () => {
  const runs: ReturnType<typeof program>[] = [];
  const host = winHost(system({}), {
    start: () =>
      new WinHubHelper('helper.exe', () => {
        runs.push(program());
        return runs.at(-1)!.child;
      }),
    program: 'C:\\boat.exe',
    parentWindow: () => Uint8Array.of(1, 0, 0, 0),
  });
  const losses: string[] = [];
  host.advertiser.onGone((loss) => void losses.push(loss));
  const verdict = host.firewall!.verdict(7347);
  const rule = host.firewall!.addRule(7347);
  await settled();
  const [run] = runs;
  expect(JSON.parse(run!.asked[1]!)).toEqual({
    id: 2,
    op: 'add-firewall-rule',
    program: 'C:\\boat.exe',
    port: 7347,
    parentWindow: '1',
  });
  run!.say(`${JSON.stringify({ event: 'ready', protocol: 1, version: '1', admin: false })}\n`);
  run!.say(`${JSON.stringify({ id: 2, ok: true, outcome: 'cancelled' })}\n`);
  run!.say(`${JSON.stringify({ id: 1, ok: true, ...STATUS })}\n`);
  expect([await verdict, await rule]).toEqual(['needs-rule', 'cancelled']);
  const read = host.watch.read();
  await settled();
  run!.say('hello\n');
  await expect(read).rejects.toThrow('hub helper gone: protocol');
  expect(losses).toEqual(['stopped']);
  void host.watch.read().catch(() => {});
  expect(runs).toHaveLength(2);
  host.close();
  await settled();
  expect(losses).toEqual(['stopped']);
  expect(windowHandleString(new Uint8Array(8))).toBe(null);
});

it('judges the firewall of Windows for one port', () => {
  const rule = {
    name: '',
    profiles: ['private'],
    tcp: true,
    udp: false,
    localSubnetOnly: true,
  } as const;
  const covering = { ...rule, localPorts: '80, 7300-7400' };
  const verdict = (change: object) => firewallVerdict({ ...STATUS, ...change } as never, 7347);
  expect(verdict({ enabledOn: ['domain'] })).toBe('off');
  expect(verdict({ localPolicy: 'group-policy', allow: [covering] })).toBe('managed');
  expect(verdict({ block: [covering], allow: [covering] })).toBe('blocked');
  expect(verdict({ allow: [covering] })).toBe('allowed');
  expect(verdict({ allow: [{ ...covering, tcp: false }] })).toBe('needs-rule');
  const both = ['private', 'public'];
  expect(verdict({ allow: [covering], currentProfiles: both, enabledOn: both })).toBe('needs-rule');
});
