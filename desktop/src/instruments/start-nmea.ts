import { join } from 'node:path';
import { NMEA_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import type { Shell } from '../../shell/shell.ts';
import { broadcast } from '../channels/broadcast.ts';
import { StateFile } from '../profile/state-file.ts';
import { machineToDetect } from './detection/detection-runtime.ts';
import { watchedKeys } from './detection/detection-watch.ts';
import { feedMaker } from './feeds/feed-for.ts';
import { PortsInUse } from './feeds/ports-in-use.ts';
import { udpFirewallReader } from './feeds/udp-firewall.ts';
import { UdpPortHub } from './feeds/udp-ports.ts';
import { InstrumentFeeds } from './instrument-feeds.ts';
import { platformOf } from './records/nmea-device.ts';

/** The instrument feeds of this launch, with the choices of the profile. */
export async function startNmea(shell: Shell): Promise<InstrumentFeeds> {
  const { application } = shell;
  const platform = platformOf(process.platform);
  const hub = new UdpPortHub();
  const ports = new PortsInUse();
  const inProfile = (name: string) => new StateFile(join(application.folder('profile'), name));
  const feeds = await InstrumentFeeds.restore({
    platform,
    sourceFile: inProfile('nmea-endpoint.json'),
    modeFile: inProfile('instrument-mode.json'),
    feedFor: feedMaker({ platform, hub, ports, firewall: platform === 'win32' ? firewall : null }),
    machine: machineToDetect(platform, hub, ports),
    watchedKeys: watchedKeys(platform),
    log: (line) => console.log(`[feed] ${line}`),
  });
  feeds.news.on('status', (status) => broadcast(shell, NMEA_CHANNELS.changed, status));
  feeds.news.on('lines', (lines) => broadcast(shell, NMEA_CHANNELS.sentences, [...lines]));
  feeds.news.on('inventory', () =>
    broadcast(shell, NMEA_CHANNELS.inventoryChanged, feeds.inventory),
  );
  application.on('quit-begins', () => {
    feeds.dispose();
    hub.dispose();
  });
  return feeds;
}

/** The program that reads Windows' firewall is not shipped yet. */
const firewall = udpFirewallReader(() => Promise.reject(new Error('no companion program')));
