/*
 * Checks the address rules directly, and `ApprovedNetworks` through a simulated computer whose
 * network can be swapped while it is being watched. `watcher` holds the present network, the
 * stored approvals and the address lists handed to the subscriber; a test changes the network with
 * `move`, lets time pass with `after`, then looks at what is served and what is asked. Time is
 * faked, so a change shows only once the clock has been advanced far enough for the next look at
 * the network.
 */
import { randomBytes } from 'node:crypto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ipv4Subnet, isNetworkAddress, isServableAddress, onSubnet } from './hub-addresses.ts';
import { type ApprovalsFile, parseApprovals, serializeApprovals } from './hub-net-approval.ts';
import { ApprovedNetworks } from './hub-networks.ts';
import type { NetworkIdentity } from './network-identity.ts';

it('serves on private addresses only, and on none that phones cannot reach', () => {
  const served = [
    '192.168.1.5',
    '10.0.0.1',
    '172.16.0.1',
    '172.31.255.255',
    '169.254.3.4',
    'fd12::1',
  ];
  // Servable, yet of no use to a phone: loopback and link-local IPv6 addresses mean something only
  // on this computer or this link.
  const here = ['127.0.0.1', '::1', 'fe80::1'];
  const never = [
    '172.32.0.1',
    '0.1.2.3',
    '8.8.8.8',
    '::',
    'fe80::1%en0',
    '2001:db8::1',
    '',
    'boat',
  ];
  for (const address of served) expect(isNetworkAddress(address), address).toBe(true);
  for (const address of here) {
    expect([isServableAddress(address), isNetworkAddress(address)], address).toEqual([true, false]);
  }
  for (const address of never) expect(isServableAddress(address), address).toBe(false);
});

it('tells which network an address belongs to', () => {
  expect(ipv4Subnet('192.168.1.77', 24)).toBe('192.168.1.0/24');
  // Prefix 13 keeps five bits of the second octet: 200 is 11001000, whose last three bits are
  // already zero, so it stays 200 while 77 and 9 become 0.
  expect(ipv4Subnet('10.200.77.9', 13)).toBe('10.200.0.0/13');
  expect(ipv4Subnet('192.168.1.77', 0)).toBe('0.0.0.0/0');
  expect([ipv4Subnet('192.168.1.77', 33), ipv4Subnet('fd12::1', 24)]).toEqual([null, null]);
  const served = { address: '192.168.1.2', prefix: 24 };
  // An IPv4 peer written in IPv6 form has to be unwrapped before the families are compared, or it
  // would be refused.
  expect(onSubnet('::ffff:192.168.1.9', served)).toBe(true);
  expect(onSubnet('192.168.2.9', served)).toBe(false);
  expect(onSubnet('fd12::9', served)).toBe(false);
  expect(onSubnet('fd12::9', { address: 'fd12::1', prefix: 64 })).toBe(true);
});

const HOME: NetworkIdentity = {
  interface: 'wlan0',
  link: 'wifi',
  addresses: [{ address: '192.168.1.2', prefix: 24 }],
  router: '192.168.1.1',
  routerMac: '00:11:22:33:44:55',
  ssid: 'Lady Jane',
  open: false,
};

// Must come before `watcher` is called, which picks up `Date.now` and `setInterval` as they are at
// that moment.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * `stored` stands for what an earlier run left on disk: passing another watcher's `kept.file`
 * plays a restart.
 */
function watcher(first: NetworkIdentity | null, stored: ApprovalsFile | null = null) {
  let [network, mac] = [first, first?.routerMac ?? null];
  const kept = { file: stored };
  const networks = new ApprovedNetworks({
    watch: {
      readEveryTick: false,
      read: async () => (network ? [network] : []),
      routerMac: async () => mac,
      addresses: () => (network ? [{ name: network.interface, addresses: network.addresses }] : []),
    },
    loadApprovals: () => kept.file,
    saveApprovals: (file) => {
      kept.file = file;
    },
    randomBytes,
    now: Date.now,
    setInterval,
    clearInterval: (timer) => clearInterval(timer as NodeJS.Timeout),
  });
  // Each list is copied on arrival, so the record shows every report as it was made, not just the
  // latest state.
  const served: string[][] = [];
  const stop = networks.subscribe((addresses) => void served.push([...addresses]));
  return {
    networks,
    kept,
    served,
    stop,
    // Changes are laid over the present network, or over `HOME` when there is none: `move({})`
    // after `move(null)` brings back `HOME` with its router's hardware address. Null takes the
    // network away.
    move(next: Partial<NetworkIdentity> | null) {
      network = next && { ...(network ?? HOME), ...next };
      mac = network?.routerMac ?? null;
    },
    after: (ms: number) => vi.advanceTimersByTimeAsync(ms),
  };
}

it('asks about a new network, remembers the answer, and asks again behind another router', async () => {
  const { networks, kept, served, move, after } = watcher(HOME);
  // No time passes, but the pending promises of the first reading get to settle.
  await after(0);
  const [request] = networks.requests();
  expect(request).toMatchObject({ rememberable: true, suggestedLabel: 'Lady Jane' });
  expect(networks.peerAllowed('192.168.1.9', '192.168.1.2')).toBe(false);
  // A blank label falls back to the network's own name, hence "Lady Jane" in the rows below.
  networks.answer(request!.id, { serve: 'remember', label: '  ' });
  expect(served).toEqual([['192.168.1.2']]);
  expect(networks.peerAllowed('192.168.1.9', '::ffff:192.168.1.2')).toBe(true);
  expect(networks.peerAllowed('10.0.0.9', '192.168.1.2')).toBe(false);
  expect(networks.rows()).toMatchObject([{ label: 'Lady Jane', router: '192.168.1.1' }]);
  const text = serializeApprovals(kept.file!);
  expect(text).not.toContain('00:11:22');
  expect(parseApprovals(text)).toEqual(kept.file);
  // An unknown kind of link damages one approval, and that is enough to reject the file.
  expect(parseApprovals(text.replace('"wifi"', '"radio"'))).toBe(null);

  // The address tables look the same: only the router's own address tells.
  move({ routerMac: '66:11:22:33:44:55' });
  await after(1000);
  expect(served.at(-1)).toEqual([]);
  expect(networks.requests()).toHaveLength(1);
  expect(networks.peerAllowed('192.168.1.9', '192.168.1.2')).toBe(false);
});

it.each<[string, Partial<NetworkIdentity>, boolean]>([
  ['the same one', {}, true],
  ['another one', { router: '192.168.1.254', routerMac: '66:11:22:33:44:55' }, false],
])('serves on while the router is missing, and then behind %s: %j', async (_, back, isServed) => {
  const { networks, served, move, after } = watcher(HOME);
  await after(0);
  networks.answer(networks.requests()[0]!.id, { serve: 'once' });
  move({ router: null, routerMac: null });
  await after(60_000);
  // A full minute without the router brings neither a second report nor a new question; only what
  // comes back decides.
  expect([served, networks.requests()]).toEqual([[['192.168.1.2']], []]);
  move({ ...HOME, ...back });
  await after(1000);
  expect(networks.current()).toEqual(isServed ? ['192.168.1.2'] : []);
  expect(networks.requests()).toHaveLength(isServed ? 0 : 1);
});

it('knows a remembered network after a restart, unless it has another name', async () => {
  const first = watcher(HOME);
  await first.after(0);
  first.networks.answer(first.networks.requests()[0]!.id, { serve: 'remember', label: 'Boat' });
  const again = (change: Partial<NetworkIdentity>) =>
    watcher({ ...HOME, ...change }, first.kept.file);
  // A missing name doesn't contradict the stored one, while a different name or interface makes
  // the network new.
  const known = [again({}), again({ ssid: null })];
  const unknown = [again({ ssid: 'Marina' }), again({ interface: 'wlan1' })];
  // The fake clock is shared, so advancing it through `first` lets the other four watchers read
  // their networks as well.
  await first.after(0);
  for (const { networks } of known) expect(networks.current()).toEqual(['192.168.1.2']);
  for (const { networks } of unknown) expect(networks.requests()).toHaveLength(1);

  const [{ networks, served }] = known as [ReturnType<typeof watcher>];
  // Takes effect at once: the empty list and the new question are there without the clock moving.
  networks.forget(networks.rows()[0]!.id);
  expect(served.at(-1)).toEqual([]);
  expect(networks.requests()).toHaveLength(1);
});

it('knows it also when its router starts long after this computer', async () => {
  const first = watcher(HOME);
  await first.after(0);
  first.networks.answer(first.networks.requests()[0]!.id, { serve: 'remember', label: 'Boat' });
  const { networks, after, move } = watcher({ ...HOME, routerMac: null }, first.kept.file);
  await after(60_000);
  // The stored approval can't be matched without the hardware address, so the question is put for
  // this time only. It goes away by itself once the address is known.
  expect(networks.requests()).toMatchObject([{ rememberable: false }]);
  move({ routerMac: HOME.routerMac });
  await after(1000);
  expect([networks.current(), networks.requests()]).toEqual([['192.168.1.2'], []]);
});

it('waits ten seconds for the router to show itself, then asks for this time only', async () => {
  const { networks, after, move, stop } = watcher({ ...HOME, routerMac: null });
  await after(9000);
  expect(networks.requests()).toEqual([]);
  await after(1000);
  const [request] = networks.requests();
  expect(request?.rememberable).toBe(false);
  // Asking to remember is not an error here: the network is served, but no row is stored.
  networks.answer(request!.id, { serve: 'remember', label: 'Boat' });
  expect([networks.current(), networks.rows()]).toEqual([['192.168.1.2'], []]);
  move(null);
  // Eleven seconds of absence end the approval, whereas the three seconds in the last test don't.
  await after(11_000);
  expect(networks.current()).toEqual([]);
  move({});
  await after(11_000);
  networks.answer(networks.requests()[0]?.id ?? '', { serve: 'no' });
  await after(60_000);
  // A "no" lasts while the network stays; `askAgain` is what brings the question back.
  expect(networks.requests()).toEqual([]);
  networks.askAgain();
  networks.answer(networks.requests()[0]?.id ?? '', { serve: 'once' });
  expect(networks.current()).toEqual(['192.168.1.2']);
  stop();
  // A timer left behind would go on watching with nobody subscribed.
  expect(vi.getTimerCount()).toBe(0);
  const stopAgain = networks.subscribe(() => {});
  await after(11_000);
  // An answer given for once doesn't outlive the subscription, so the same network is asked about
  // again.
  expect([networks.current(), networks.requests().length]).toEqual([[], 1]);
  stopAgain();
});

// Each row gives what differs from a network without a router: first before the break, then after
// it, and last whether the approval holds.
it.each<[string, Partial<NetworkIdentity>, Partial<NetworkIdentity>, boolean]>([
  ['as it was', {}, {}, true],
  ['without its router at first', { router: '192.168.1.1' }, {}, true],
  ['under another name', {}, { ssid: 'Marina' }, false],
  ['behind a router', {}, { router: '192.168.1.1', routerMac: '66:11:22:33:44:55' }, false],
  ['with another address', {}, { addresses: [{ address: '192.168.1.3', prefix: 24 }] }, false],
])(
  'keeps the approval of a network that breaks off for a moment and is back %s',
  async (_, first, next, isKept) => {
    const alone = { ...HOME, router: null, routerMac: null };
    const { networks, served, move, after } = watcher({ ...alone, ...first });
    await after(11_000);
    networks.answer(networks.requests()[0]!.id, { serve: 'once' });
    move(null);
    await after(3000);
    // During the break the address is still reported as served, so the server needn't restart, but
    // peers are already refused.
    expect([networks.current(), networks.peerAllowed('192.168.1.9', '192.168.1.2')]).toEqual([
      ['192.168.1.2'],
      false,
    ]);
    move({ ...alone, ...next });
    await after(1000);
    move({ ...alone, ...first, ...next });
    await after(1000);
    expect(networks.requests()).toHaveLength(isKept ? 0 : 1);
    expect(networks.peerAllowed('192.168.1.9', '192.168.1.2')).toBe(isKept);
    // One report in all: the subscriber never heard of the break.
    if (isKept) expect(served).toEqual([['192.168.1.2']]);
  },
);
