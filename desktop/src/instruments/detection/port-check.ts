import type { Socket } from 'node:net';
import { codeOf } from '../feeds/system-error.ts';
import { Alarm, type Timing } from '../feeds/timing.ts';
import { NmeaFramer } from '../framing/nmea-transport.ts';

export interface PortCheckTuning {
  connectTimeoutMs: number;
  sampleMs: number;
  sampleMaxLines: number;
  sampleMaxBytes: number;
  refusedFastMs: number;
}

export interface PortCheckSurroundings extends Timing {
  connect(host: string, port: number): Socket;
  tuning: PortCheckTuning;
}

export interface PortCheck {
  isConnected: boolean;
  /** This machine itself turned the attempt down: it keeps the application off the network. */
  isRefusedHere: boolean;
  /** NMEA 0183 sentences, each with the clock's time when it was whole. */
  lines: { at: number; line: string }[];
  notNmea: number;
  bytes: number;
  /** One character for each byte. */
  raw: string;
}

const REFUSED_LOCALLY = ['EHOSTUNREACH', 'ENETUNREACH', 'EACCES', 'EPERM'];

/** Connects to a port and reads what it sends by itself, until the sample does or `cut` says so. */
export function checkPort(
  { connect, tuning, ...timing }: PortCheckSurroundings,
  { host, port }: { host: string; port: number },
  cut: AbortSignal,
): Promise<PortCheck> {
  const startedAt = timing.now();
  const limit = new Alarm(timing);
  const framer = new NmeaFramer();
  const check: PortCheck = {
    isConnected: false,
    isRefusedHere: false,
    lines: [],
    notNmea: 0,
    bytes: 0,
    raw: '',
  };
  return new Promise((resolve) => {
    const socket = connect(host, port);
    const end = () => {
      limit.cancel();
      cut.removeEventListener('abort', end);
      socket.destroy();
      const { badChecksum, notSentences, overlong, bufferDropped } = framer.counters;
      check.notNmea = badChecksum + notSentences + overlong + bufferDropped;
      resolve(check);
    };
    cut.addEventListener('abort', end);
    limit.set(tuning.connectTimeoutMs, end);
    socket.setEncoding('latin1');
    socket.on('connect', () => {
      check.isConnected = true;
      limit.set(tuning.sampleMs, end);
    });
    socket.on('data', (data) => {
      const text = String(data);
      const at = timing.now();
      check.bytes += text.length;
      check.raw = (check.raw + text).slice(0, tuning.sampleMaxBytes);
      for (const line of framer.push(text)) check.lines.push({ at, line });
      check.lines.length = Math.min(check.lines.length, tuning.sampleMaxLines);
      const isEnough =
        check.lines.length >= tuning.sampleMaxLines || check.bytes >= tuning.sampleMaxBytes;
      if (isEnough) end();
    });
    socket.on('error', (error) => {
      check.isRefusedHere ||=
        !check.isConnected &&
        REFUSED_LOCALLY.includes(codeOf(error)) &&
        timing.now() - startedAt < tuning.refusedFastMs;
      end();
    });
    socket.on('close', end);
  });
}
