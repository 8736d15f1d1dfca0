import type { WireProtocol } from '../../../../src/instruments/feeds/feed-records.ts';
import { pause, type Timing } from '../feeds/timing.ts';
import type { UdpPortHub } from '../feeds/udp-ports.ts';
import { compareHosts } from '../ipv4.ts';
import { sniff } from './gateway-sniff.ts';

const UDP_LISTEN_PORTS = [10_110, 2000];

const UDP_PROBE_TUNING = {
  listenMs: 5000,
  maxSendersPerPort: 4,
  maxSampleBytes: 16_384,
};

export interface UdpSender {
  host: string;
  /** The port of this machine that it sends to. */
  port: number;
  protocol: WireProtocol | null;
  sample: string;
}

/** Who sends datagrams to the usual ports. Ends after its time, or when `cut` says so. */
export async function probeUdp(
  { hub, timing }: { hub: UdpPortHub; timing: Timing },
  cut: AbortSignal,
  { ports = UDP_LISTEN_PORTS, tuning = UDP_PROBE_TUNING } = {},
): Promise<UdpSender[]> {
  const heard = ports.map((port) => ({ port, samples: new Map<string, string>() }));
  const releases = heard.map(({ port, samples }) =>
    hub.subscribe(port, {
      from: '*',
      onListening: () => {},
      onClosed: () => {},
      onDatagram: (text, sender) => {
        const sample = samples.get(sender);
        if (sample === undefined && samples.size >= tuning.maxSendersPerPort) return;
        const ended = /[\r\n]$/.test(text) ? text : `${text}\r\n`;
        samples.set(sender, ((sample ?? '') + ended).slice(0, tuning.maxSampleBytes));
      },
    }),
  );
  await pause(timing, tuning.listenMs, cut);
  for (const release of releases) release();
  return heard
    .flatMap(({ port, samples }) =>
      [...samples].map(([host, sample]) => {
        return { host, port, protocol: sniff(sample).protocol, sample };
      }),
    )
    .sort((a, b) => compareHosts(a.host, b.host) || a.port - b.port);
}
