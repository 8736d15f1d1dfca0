import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { networkInterfaces } from 'node:os';
import { goneMeanwhile } from '../../../../src/lib/dropped-failures.ts';
import { coalesce, type Timers } from '../coalesce.ts';
import {
  type HubAdvertiser,
  type InterfaceTable,
  interfacesCarrying,
} from '../networks/hub-advert.ts';
import {
  candidateInterfaces,
  isIPv4Literal,
  normalizeMac,
  parseArpN,
  parseGetSummary,
  parseProcArp,
  parseProcRoute,
  parseRouteGet,
} from '../networks/hub-net-identity.ts';
import type { NetworkIdentity, NetworkWatch } from '../networks/network-identity.ts';
import { AvahiAdvertiser } from './avahi-advertiser.ts';
import { DnsSdAdvertiser } from './dns-sd-advertiser.ts';
import type { HubHelperInterface } from './helper-answers.ts';
import { DBusConnection, systemBusPath, unixStream } from './hub-dbus.ts';
import type { HostMechanism } from './hub-platform.ts';
import { WinHelperHolder, type WinHubHelper } from './hub-win-helper.ts';
import { type HubFirewall, WinAdvertiser, winFirewall } from './hub-win-host.ts';
import { NETWORK_MANAGER, NETWORK_MANAGER_PATH, nmDevices } from './network-manager.ts';

const MAC_TOOLS = {
  route: '/sbin/route',
  arp: '/usr/sbin/arp',
  ipconfig: '/usr/sbin/ipconfig',
} as const;
const LINUX_FILES = { arp: '/proc/net/arp', route: '/proc/net/route' } as const;
const LONGEST_RUN_MS = 5000;

/** What differs from one operating system to the next. */
export interface PlatformHost {
  advertiser: HubAdvertiser;
  watch: NetworkWatch;
  /** Null where no firewall stands in the way. */
  firewall: HubFirewall | null;
  close(): void;
}

export interface HostSystem extends Timers {
  /** What the program printed; fails when it can't start, fails itself or takes too long. */
  exec(file: string, args: readonly string[]): Promise<string>;
  spawn(file: string, args: readonly string[]): ChildProcess;
  readFile(path: string): Promise<string>;
  interfaces(): InterfaceTable;
  /** Opens a connection to the system bus of Linux. */
  openBus(): Promise<DBusConnection>;
}

export interface WindowsParts {
  start(): WinHubHelper;
  /** The application's own program, which the firewall's rules name. */
  program: string;
  parentWindow(): Uint8Array | null;
}

export const nodeSystem = (): HostSystem => ({
  exec: (file, args) =>
    new Promise((resolve, reject) => {
      const options = { timeout: LONGEST_RUN_MS, windowsHide: true };
      execFile(file, args, options, (failure, output) =>
        failure ? reject(failure) : resolve(output),
      );
    }),
  spawn: (file, args) =>
    spawn(file, args, { stdio: ['ignore', 'pipe', 'ignore'], windowsHide: true }),
  readFile: (path) => readFile(path, 'utf8'),
  interfaces: networkInterfaces,
  async openBus() {
    const stream = await unixStream(systemBusPath(process.env));
    return DBusConnection.open(stream, process.getuid?.() ?? 0);
  },
  setTimeout: (action, ms) => setTimeout(action, ms).unref(),
  clearTimeout: (timer) => clearTimeout(timer as NodeJS.Timeout),
});

/** Null where phones can't be served. */
export function platformHost(
  mechanism: HostMechanism,
  system: HostSystem,
  windows: WindowsParts,
): PlatformHost | null {
  if (!mechanism.supported) return null;
  if (mechanism.advertiser === 'helper') return winHost(system, windows);
  return mechanism.advertiser === 'avahi' ? linuxHost(system) : macHost(system);
}

const shared = (system: HostSystem) => ({
  interfacesOf: (addresses: readonly string[]) =>
    interfacesCarrying(addresses, system.interfaces()),
  addresses: () => candidateInterfaces(system.interfaces()),
});

export function macHost(system: HostSystem): PlatformHost {
  const { interfacesOf, addresses } = shared(system);
  /** A tool that is missing or fails has said nothing. */
  const output = (file: string, ...args: string[]) => system.exec(file, args).catch(() => '');
  const routerMac = async (name: string, router: string) =>
    isIPv4Literal(router)
      ? parseArpN(await output(MAC_TOOLS.arp, '-n', router), router, name)
      : null;
  const { route, ipconfig } = MAC_TOOLS;
  return {
    advertiser: new DnsSdAdvertiser({ spawn: system.spawn, interfacesOf }),
    firewall: null,
    close() {},
    watch: {
      readEveryTick: false,
      addresses,
      routerMac,
      async read() {
        const identities: NetworkIdentity[] = [];
        for (const { name, addresses: own } of addresses()) {
          // The name becomes an argument of the system's tools, so it has to be plain.
          if (!/^[a-z][a-z0-9]{0,14}$/i.test(name)) continue;
          const routes = await output(route, '-n', 'get', '-ifscope', name, 'default');
          const router = parseRouteGet(routes, name);
          const mac = router && (await routerMac(name, router));
          const link = parseGetSummary(await output(ipconfig, 'getsummary', name));
          const network = { router, routerMac: mac, ssid: null, ...link };
          identities.push({ interface: name, addresses: own, ...network });
        }
        return identities;
      },
      onChange(listener) {
        const changes = coalesce(listener, system);
        const monitor = system.spawn(route, ['-n', 'monitor']);
        // Without it, each tick still sees another address or another router.
        monitor.on('error', () => {});
        monitor.stdout?.on('data', changes.poke);
        return () => {
          changes.cancel();
          monitor.kill();
        };
      },
    },
  };
}

export function linuxHost(system: HostSystem): PlatformHost {
  const { interfacesOf, addresses } = shared(system);
  /** A table that can't be read names no router. */
  const contentOf = (path: string) => system.readFile(path).catch(() => '');
  let reading: Promise<DBusConnection> | null = null;

  /** One connection serves all looks; a lost one is opened anew with the next. */
  const readConnection = (): Promise<DBusConnection> => {
    if (reading) return reading;
    const opened = system.openBus();
    const forget = () => {
      if (reading === opened) reading = null;
    };
    reading = opened;
    opened.then((bus) => bus.onClose(forget), forget);
    return opened;
  };
  return {
    advertiser: new AvahiAdvertiser({ connect: system.openBus, interfacesOf }),
    firewall: null,
    close() {
      reading?.then((bus) => bus.close()).catch(goneMeanwhile);
    },
    watch: {
      readEveryTick: true,
      addresses,
      routerMac: async (name, router) =>
        parseProcArp(await contentOf(LINUX_FILES.arp), router, name),
      async read() {
        const known = await readConnection()
          .then(nmDevices)
          .catch(() => null);
        const routes = known ? null : parseProcRoute(await contentOf(LINUX_FILES.route));
        const neighbours = await contentOf(LINUX_FILES.arp);
        return addresses().map(({ name, addresses: own }) => {
          const unknown = { link: 'other', router: null, ssid: null, open: null } as const;
          const network = known?.get(name) ?? { ...unknown, router: routes?.get(name) ?? null };
          const { router } = network;
          const routerMac = router && parseProcArp(neighbours, router, name);
          return { interface: name, addresses: own, ...network, routerMac };
        });
      },
      onChange(listener) {
        const changes = coalesce(listener, system);
        let hasEnded = false;
        let signals: DBusConnection | null = null;
        watchNetworkManager(system, changes.poke).then(
          (bus) => {
            signals = bus;
            if (hasEnded) bus.close();
          },
          () => {},
        );
        return () => {
          hasEnded = true;
          changes.cancel();
          signals?.close();
        };
      },
    },
  };
}

const PROPERTIES = 'org.freedesktop.DBus.Properties';

async function watchNetworkManager(
  { openBus }: HostSystem,
  poke: () => void,
): Promise<DBusConnection> {
  const bus = await openBus();
  bus.onSignal(({ iface, member, path }) => {
    const isChange = iface === PROPERTIES && member === 'PropertiesChanged';
    if (isChange && path?.startsWith(NETWORK_MANAGER_PATH)) poke();
  });
  const rule = `type='signal',sender='${NETWORK_MANAGER}',interface='${PROPERTIES}',member='PropertiesChanged'`;
  const member = 'AddMatch';
  const iface = 'org.freedesktop.DBus';
  const daemon = { destination: iface, path: '/org/freedesktop/DBus', iface };
  // Without the signals, the networks are still read at every tick.
  await bus.call({ ...daemon, member, signature: 's', body: [rule] }).catch(() => {});
  return bus;
}

export function winHost(system: HostSystem, parts: WindowsParts): PlatformHost {
  const { addresses } = shared(system);
  const holder = new WinHelperHolder(parts.start);
  let last: readonly NetworkIdentity[] = [];
  let changed: (() => void) | null = null;
  let armed: { helper: WinHubHelper; end(): void } | null = null;

  /** A program that was started anew must be asked anew. */
  const arm = () => {
    const helper = holder.get();
    if (!changed || armed?.helper === helper) return;
    armed?.end();
    armed = { helper, end: helper.onNetworkChanged(changed) };
    // If the helper can't watch, the networks are still read at every tick.
    helper.watchNetwork().catch(() => {});
  };
  return {
    advertiser: new WinAdvertiser(holder),
    firewall: winFirewall(holder, parts.program, parts.parentWindow),
    close: () => void holder.close(),
    watch: {
      readEveryTick: true,
      addresses,
      async routerMac(name, router) {
        const known = last.find((one) => one.interface === name && one.router === router);
        return known?.routerMac ?? null;
      },
      async read() {
        arm();
        last = winIdentities(await holder.get().networkIdentity(), system.interfaces());
        return last;
      },
      onChange(listener) {
        const changes = coalesce(listener, system);
        changed = changes.poke;
        arm();
        return () => {
          changed = null;
          changes.cancel();
          armed?.end();
          armed = null;
        };
      },
    },
  };
}

/** What the companion program tells of each interface, joined with the system's own table. */
export function winIdentities(
  rows: readonly HubHelperInterface[],
  table: InterfaceTable,
): NetworkIdentity[] {
  const byName = new Map(rows.map((row) => [row.name, row]));
  return candidateInterfaces(table).map(({ name, addresses }) => {
    const row = byName.get(name);
    const router = isIPv4Literal(row?.gateway) ? row.gateway : null;
    const isResolved = row?.gatewayState !== 'incomplete' && row?.gatewayState !== 'unreachable';
    const routerMac = router && isResolved && row?.gatewayMac ? normalizeMac(row.gatewayMac) : null;
    const { link = 'other', ssid = null, open = null } = row ?? {};
    return { interface: name, addresses, link, router, routerMac, ssid, open };
  });
}
