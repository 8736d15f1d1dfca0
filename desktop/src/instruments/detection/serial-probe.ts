import type { Readable } from 'node:stream';
import type {
  GatewayFormat,
  WireProtocol,
} from '../../../../src/instruments/feeds/feed-records.ts';
import { ReadHere } from '../feeds/ports-in-use.ts';
import { type LineSurroundings, openLine, serialCloseReason } from '../feeds/serial-line.ts';
import { Alarm, type Timing } from '../feeds/timing.ts';
import { idleGateway, type SniffResult, sniff } from './gateway-sniff.ts';

const AIS_BAUD = 38_400;
/** The commonest first: NMEA 0183, then what gateways use, then AIS. */
const PROBE_BAUDS = [4800, 115_200, AIS_BAUD, 9600, 230_400];

export const SERIAL_PROBE_TUNING = {
  /** A GPS that starts cold says something every second or two. */
  firstWindowMs: 3000,
  windowMs: 1500,
  aisWindowMs: 1500,
  maxSampleBytes: 16_384,
  settledUnits: 4,
  openTimeoutMs: 5000,
};

/** For a device that said nothing before: where few ships are, an AIS receiver is silent for long. */
export const SECOND_PROBE_TUNING: typeof SERIAL_PROBE_TUNING = {
  ...SERIAL_PROBE_TUNING,
  aisWindowMs: 15_000,
  settledUnits: 1,
};

export type SerialProbeResult =
  | { state: 'identified'; protocol: WireProtocol; baud: number; sample: string }
  | { state: 'idleGateway'; format: GatewayFormat }
  | { state: 'unreadable' }
  | { state: 'silent' }
  /** A feed of this application reads the port already. */
  | { state: 'readHere' }
  | { state: 'closed'; reason: string };

/** Listens to a serial device at each speed until it is understood, or until `cut` says so. */
export async function probeSerialPort(
  path: string,
  around: LineSurroundings,
  cut: AbortSignal,
  tuning = SERIAL_PROBE_TUNING,
): Promise<SerialProbeResult> {
  let isHeard = false;
  let idle: GatewayFormat | null = null;
  for (const [index, baud] of PROBE_BAUDS.entries()) {
    if (cut.aborted) break;
    let sample: string;
    try {
      const port = await openLine(around, { path, baud }, tuning.openTimeoutMs, cut);
      const laterMs = baud === AIS_BAUD ? tuning.aisWindowMs : tuning.windowMs;
      const ms = index === 0 ? tuning.firstWindowMs : laterMs;
      sample = await readWindow(port, { ms, timing: around, cut, ...tuning });
    } catch (error) {
      if (error instanceof ReadHere) return { state: 'readHere' };
      return { state: 'closed', reason: serialCloseReason(error, around.platform) };
    }
    isHeard ||= sample !== '';
    const heard = sniff(sample);
    if (heard.protocol) return { state: 'identified', protocol: heard.protocol, baud, sample };
    idle ??= idleGateway(heard);
  }
  if (idle) return { state: 'idleGateway', format: idle };
  return { state: isHeard ? 'unreadable' : 'silent' };
}

interface Window {
  ms: number;
  timing: Timing;
  cut: AbortSignal;
  maxSampleBytes: number;
  settledUnits: number;
}

/** What comes in one window of time. Closes the port; fails when that fails or is unplugged. */
function readWindow(port: Readable, window: Window): Promise<string> {
  const { ms, timing, cut, maxSampleBytes, settledUnits } = window;
  const limit = new Alarm(timing);
  let sample = '';
  return new Promise((resolve, reject) => {
    const end = (error?: unknown) => {
      limit.cancel();
      cut.removeEventListener('abort', whole);
      port.destroy();
      if (error) reject(error);
      else resolve(sample);
    };
    const whole = () => end();
    port.on('error', end);
    port.on('end', () => end(Object.assign(new Error('unplugged'), { code: 'ENODEV' })));
    port.on('data', (text) => {
      sample = (sample + text).slice(0, maxSampleBytes);
      if (sample.length >= maxSampleBytes || isSettled(sniff(sample), settledUnits)) end();
    });
    if (cut.aborted) end();
    else {
      cut.addEventListener('abort', whole);
      limit.set(ms, whole);
    }
  });
}

/** One protocol is clear, and nothing hints at another. */
function isSettled({ protocol, forwarded }: SniffResult, units: number): boolean {
  const heard = Object.values(forwarded).filter((count) => count > 0);
  return protocol !== null && heard.length === 1 && forwarded[protocol] >= units;
}
