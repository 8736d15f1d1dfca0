import { close, constants, createReadStream, open } from 'node:fs';
import type { Readable } from 'node:stream';
import { isatty, ReadStream } from 'node:tty';
import { promisify } from 'node:util';
import { isFiniteNumber, membersOf } from '../../../../src/lib/unknown-values.ts';
import type { Platform, SerialDevice } from '../records/nmea-device.ts';
import type { PortsInUse } from './ports-in-use.ts';
import type { CommandRunner } from './run-command.ts';
import { codeOf } from './system-error.ts';
import { Alarm, type Timing } from './timing.ts';

/** How a serial line is opened. A port is only ever read. */
export interface LineSurroundings extends Timing {
  platform: Platform;
  run: CommandRunner;
  ports: PortsInUse;
  openPort(path: string): Promise<Readable>;
}

/**
 * Opens a line at its speed, as text with one character for each byte. Fails with the system's
 * error, with `ReadHere`, or with ETIMEDOUT. A port that opens after that, or after `cut`, is closed
 * again.
 */
export async function openLine(
  around: LineSurroundings,
  { path, baud }: SerialDevice,
  limitMs: number,
  cut: AbortSignal,
): Promise<Readable> {
  let port: Readable | undefined;
  let hasFailed = false;
  await around.ports.claim(path, () => cut.aborted || hasFailed || port?.destroyed === true);
  const setSpeed = async () => {
    const command = lineSpeedCommand(around.platform, path, baud);
    // Some adapters refuse a setting and read well all the same.
    if (command && !cut.aborted) await around.run(command.file, command.args).catch(() => {});
  };
  await setSpeed();
  try {
    port = await openWithin(around, systemPath(around.platform, path), limitMs, cut);
  } catch (error) {
    hasFailed = true;
    throw error;
  }
  // The driver may have set its own speed at the opening.
  await setSpeed();
  return port.setEncoding('latin1');
}

/** What opens a device. Windows takes a bare "COM3" for a file in the current folder. */
export const systemPath = (platform: Platform, path: string): string =>
  platform === 'win32' && !path.startsWith(DEVICE_PREFIX) ? DEVICE_PREFIX + path : path;

const DEVICE_PREFIX = '\\\\.\\';

async function openWithin(
  around: LineSurroundings,
  path: string,
  limitMs: number,
  cut: AbortSignal,
): Promise<Readable> {
  const opening = around.openPort(path);
  const limit = new Alarm(around);
  const port = await new Promise<Readable | null>((resolve, reject) => {
    const giveUp = () => resolve(null);
    limit.set(limitMs, giveUp);
    if (cut.aborted) giveUp();
    else cut.addEventListener('abort', giveUp);
    opening.then(resolve, reject).finally(() => cut.removeEventListener('abort', giveUp));
  }).finally(() => limit.cancel());
  if (port && !cut.aborted) return port;
  opening.then(
    // Opened too late: nobody waits for it.
    (late) => late.on('error', () => {}).destroy(),
    () => {},
  );
  throw Object.assign(new Error('open timed out'), { code: 'ETIMEDOUT' });
}

/** Opens a serial port for reading. */
export async function openSerialPort(path: string): Promise<Readable> {
  // A line whose modem signals are missing would hold an ordinary open, and the thread it runs on.
  const { O_RDONLY, O_NOCTTY = 0, O_NONBLOCK = 0 } = constants;
  const fd = await promisify(open)(path, O_RDONLY | O_NOCTTY | O_NONBLOCK);
  try {
    if (!isatty(fd)) return createReadStream(path, { fd });
    const stream = new ReadStream(fd);
    // The stream opens a terminal once more for itself, and closes only what it has opened.
    const { fd: own } = membersOf(membersOf(stream)._handle);
    if (isFiniteNumber(own) && own !== fd) await promisify(close)(fd);
    return stream;
  } catch (error) {
    await promisify(close)(fd);
    throw error;
  }
}

const SETTINGS = 'cs8 -cstopb -parenb clocal -crtscts raw -echo -echoe -echok -echonl'.split(' ');
const WINDOWS_SETTINGS = 'parity=n data=8 stop=1 to=off xon=off odsr=off octs=off rts=on dtr=on';

/** The system's own program that sets a line's speed; null where there is none. */
export function lineSpeedCommand(platform: Platform, path: string, baud: number) {
  switch (platform) {
    case 'darwin':
      return { file: '/bin/stty', args: ['-f', path, String(baud), ...SETTINGS] };
    case 'linux':
      return { file: '/bin/stty', args: ['-F', path, String(baud), ...SETTINGS] };
    case 'win32': {
      const port = path.replace(DEVICE_PREFIX, '');
      return { file: 'cmd.exe', args: ['/c', 'mode', `${port}:baud=${baud} ${WINDOWS_SETTINGS}`] };
    }
    case 'other':
      return null;
  }
}

const REASONS: Readonly<Record<string, string>> = {
  ENOENT: 'unplugged',
  ENXIO: 'unplugged',
  ENODEV: 'unplugged',
  EIO: 'unplugged',
  EACCES: 'refusedByOs',
  EPERM: 'refusedByOs',
  EBUSY: 'busy',
  ETIMEDOUT: 'willNotOpen',
};

export function serialCloseReason(error: unknown, platform: Platform): string {
  const reason = REASONS[codeOf(error)] ?? 'failed';
  // Windows refuses a port in these words when another program has it.
  return platform === 'win32' && reason === 'refusedByOs' ? 'busy' : reason;
}
