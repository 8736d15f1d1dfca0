import type { HostCourse } from './commands/hub-course.ts';
import type { HostRecording } from './commands/hub-recording.ts';
import { enduringFile } from './enduring-file.ts';
import type { HostStores } from './host-stores.ts';
import {
  createHubIdentity,
  type HubIdentity,
  parseIdentity,
  serializeIdentity,
} from './hub-identity.ts';
import { HostLifecycle } from './hub-lifecycle.ts';
import { FILE_PROTECTIONS, type FileProtection } from './hub-secure-store.ts';
import { parseApprovals, serializeApprovals } from './networks/hub-net-approval.ts';
import { ApprovedNetworks } from './networks/hub-networks.ts';
import type { PassKeys } from './pairing/device-pass.ts';
import { HubPairing } from './pairing/hub-pairing.ts';
import { parseDevices } from './pairing/paired-device.ts';
import type { HostPositionFeed } from './position/hub-device-gps.ts';
import { type HubServer, startHubServer } from './serving/hub-server.ts';
import type { PlatformHost } from './system/hub-host-platform.ts';

export interface HostDependencies {
  platform: PlatformHost;
  stores: HostStores;
  feed: HostPositionFeed;
  course: HostCourse;
  recording: HostRecording;
  jwks: PassKeys;
  /** The account that is signed in on this computer. */
  hostAccount(): string | null;
  /** The one that was signed in last. */
  owner(): string | null;
  hubVersion: string;
  now(): number;
  randomBytes(count: number): Uint8Array;
  log(line: string): void;
}

/** The boat's server with all its parts, out of what an earlier run has kept. */
export interface ComposedHost {
  lifecycle: HostLifecycle;
  networks: ApprovedNetworks;
  pairing: HubPairing;
  recording: HostRecording;
  identity(): HubIdentity;
  /** The devices that read the stream now. */
  connected(): ReadonlySet<string>;
  protection(): FileProtection;
  /** Something would be lost if the application ended now. */
  hasUnsaved(): boolean;
  close(): Promise<void>;
}

const SAVE_AGAIN_MS = 10_000;

export function composeHost(deps: HostDependencies): ComposedHost {
  const { platform, feed, course, recording, now, randomBytes, log } = deps;
  const stores = {
    identity: enduringFile(deps.stores.identity, log),
    devices: enduringFile(deps.stores.devices, log),
    approvals: enduringFile(deps.stores.approvals, log),
  };
  const files = Object.values(stores);
  const saveAgain = () => {
    for (const file of files) file.tryAgain();
  };
  const saving = setInterval(saveAgain, SAVE_AGAIN_MS).unref();
  const known = parseIdentity(stores.identity.load());
  let identity = known ?? createHubIdentity({ now: now(), random: randomBytes });
  const identities = {
    load: () => identity,
    save(next: HubIdentity) {
      identity = next;
      stores.identity.save(serializeIdentity(next));
    },
  };
  if (!known) identities.save(identity);
  const pairing = keptPairing({ ...deps, stores }, identity);
  const networks = new ApprovedNetworks({
    watch: platform.watch,
    loadApprovals: () => parseApprovals(stores.approvals.load()),
    saveApprovals: (file) => stores.approvals.save(serializeApprovals(file)),
    randomBytes,
    now,
    setInterval: (action, ms) => setInterval(action, ms).unref(),
    clearInterval: (timer) => clearInterval(timer as NodeJS.Timeout),
  });
  let running: HubServer | null = null;
  const lifecycle = new HostLifecycle({
    firewall: platform.firewall,
    advertiser: platform.advertiser,
    networks,
    server: {
      async start(serving, addresses) {
        const server = await startHubServer({
          identity: serving,
          addresses,
          feed,
          pairing,
          course,
          recording,
          hubVersion: deps.hubVersion,
          log,
          now,
          peerAllowed: (remote, local) => networks.peerAllowed(remote, local),
        });
        running = server;
        return {
          port: server.bound[0]?.port ?? serving.port,
          served: () => server.bound.map(({ address }) => address),
          async serveOn(next) {
            await server.serveOn(next);
          },
          close() {
            if (running === server) running = null;
            return server.close();
          },
        };
      },
    },
    identities,
    log,
  });
  return {
    lifecycle,
    networks,
    pairing,
    recording,
    identity: identities.load,
    connected: () => running?.connectedDevices() ?? new Set(),
    protection() {
      const all = files.map((file) => file.protection());
      return FILE_PROTECTIONS.find((protection) => all.includes(protection)) ?? 'os';
    },
    hasUnsaved: () => files.some((file) => file.isUnsaved()),
    async close() {
      await lifecycle.turnOff();
      platform.close();
      clearInterval(saving);
      saveAgain();
    },
  };
}

/** Each change of the devices is kept. */
function keptPairing(
  { stores, jwks, hostAccount, owner, now, randomBytes }: HostDependencies,
  { hubId, pin }: HubIdentity,
): HubPairing {
  const pairing = new HubPairing({
    hubId,
    pin,
    jwks,
    hostAccount,
    owner,
    now,
    random: randomBytes,
  });
  let kept = stores.devices.load();
  pairing.restore(parseDevices(kept));
  pairing.subscribe(() => {
    const text = JSON.stringify(pairing.snapshot());
    if (text !== kept) stores.devices.save(text);
    kept = text;
  });
  return pairing;
}
