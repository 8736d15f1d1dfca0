import { canLinks } from '../feeds/can-interfaces.ts';
import type { PortsInUse } from '../feeds/ports-in-use.ts';
import { runCommand } from '../feeds/run-command.ts';
import { enumerate } from '../feeds/serial-devices.ts';
import { openSerialPort } from '../feeds/serial-line.ts';
import { systemTiming } from '../feeds/timing.ts';
import type { UdpPortHub } from '../feeds/udp-ports.ts';
import type { Platform } from '../records/nmea-device.ts';
import type { DetectionDeps } from './instrument-detect.ts';
import { InstrumentSearch } from './nmea-discovery.ts';
import { DISCOVERY_PORTS } from './nmea-discovery-plan.ts';
import { probeSerialPort, SECOND_PROBE_TUNING, SERIAL_PROBE_TUNING } from './serial-probe.ts';
import { probeUdp } from './udp-probe.ts';

/** Detection also knows the ports of one family of Wi-Fi gateways. */
const W2K1_PORTS = [60_001, 60_002, 60_003];
const DETECTION_TCP_PORTS = [...DISCOVERY_PORTS, ...W2K1_PORTS];

/** What detection looks at on this machine. */
export const machineToDetect = (
  platform: Platform,
  hub: UdpPortHub,
  ports: PortsInUse,
): Omit<DetectionDeps, 'excluded' | 'live'> => ({
  listCan: () => (platform === 'linux' ? canLinks() : Promise.resolve([])),
  listSerial: async () => ports.withoutUsed(await enumerate(platform)),
  probeSerial: (path, cut, isSecondLook) =>
    probeSerialPort(
      path,
      { ...systemTiming, platform, ports, run: runCommand, openPort: openSerialPort },
      cut,
      isSecondLook ? SECOND_PROBE_TUNING : SERIAL_PROBE_TUNING,
    ),
  probeUdp: (cut) => probeUdp({ hub, timing: systemTiming }, cut),
  searchNetwork(onSample, cut) {
    const search = new InstrumentSearch({ onSample, ports: DETECTION_TCP_PORTS });
    cut.addEventListener('abort', () => search.stop(), { once: true });
    return search.run();
  },
});
