import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { codeOf } from './system-error.ts';

/**
 * Node has no CAN sockets; the system's Python has. This script binds one to the interface that it
 * is given and writes a line for each frame. It ends with the core process, however that ends.
 */
export const CAN_CAPTURE_SOURCE = `
import errno, os, socket, struct, sys, time

NO_SOCKET_CAN, GONE = 3, 7
CODES = {
    errno.EAFNOSUPPORT: NO_SOCKET_CAN,
    errno.EPROTONOSUPPORT: NO_SOCKET_CAN,
    errno.ENODEV: 4,
    errno.ENETDOWN: 5,
    errno.EPERM: 6,
    errno.EACCES: 6,
}
MOST_LINES, LONGEST_WAIT = 200, 0.1

def write(lines):
    try:
        text = ''.join(line + '\\n' for line in lines).encode('ascii')
        while text:
            text = text[os.write(1, text):]
    except OSError:
        os._exit(GONE)

def describe(frame):
    word, length = struct.unpack_from('=IB', frame)
    data = frame[8:8 + min(length, 64)].hex().upper()
    if len(frame) > 16:
        return '%08X##0%s' % (word & 0x1FFFFFFF, data)
    if word & 0x20000000:
        return '%08X#%s' % (word & 0x3FFFFFFF, data)
    if word & 0x40000000:
        return '%08X#R' % (word & 0x1FFFFFFF)
    if word & 0x80000000:
        return '%08X#%s' % (word & 0x1FFFFFFF, data)
    return '%03X#%s' % (word & 0x7FF, data)

if not hasattr(socket, 'AF_CAN') or not hasattr(socket, 'CAN_RAW'):
    os._exit(NO_SOCKET_CAN)
parent = os.getppid()
try:
    bus = socket.socket(socket.AF_CAN, socket.SOCK_RAW, socket.CAN_RAW)
    bus.bind((sys.argv[1],))
    bus.settimeout(LONGEST_WAIT)
except OSError as error:
    os._exit(CODES.get(error.errno, 1))
write(['#bound'])

lines, written = [], time.monotonic()
while True:
    is_quiet = False
    try:
        frame = bus.recv(72)
        if len(frame) >= 8:
            lines.append(describe(frame))
    except socket.timeout:
        is_quiet = True
    except OSError as error:
        write(lines)
        os._exit(CODES.get(error.errno, 1))
    if lines and (len(lines) >= MOST_LINES or time.monotonic() - written >= LONGEST_WAIT):
        write(lines)
        lines, written = [], time.monotonic()
    if is_quiet and os.getppid() != parent:
        os._exit(GONE)
`;

/** Starts the capture of an interface; fails with the system's error when nothing can run it. */
export function startCapture(interfaceName: string): Promise<ChildProcess> {
  return startWith('/usr/bin/python3', interfaceName).catch((error) => {
    if (codeOf(error) === 'ENOENT') return startWith('python3', interfaceName);
    throw error;
  });
}

async function startWith(interpreter: string, interfaceName: string): Promise<ChildProcess> {
  const capture = spawn(interpreter, ['-I', '-S', '-c', CAN_CAPTURE_SOURCE, interfaceName], {
    stdio: ['ignore', 'pipe', 'ignore'],
    env: interpreterEnvironment(process.env),
    windowsHide: true,
  });
  await once(capture, 'spawn');
  return capture;
}

/** What a packaged application sets for itself leads the system's Python astray. */
const interpreterEnvironment = (env: NodeJS.ProcessEnv): NodeJS.ProcessEnv =>
  Object.fromEntries(
    Object.entries(env).filter(
      ([name, value]) =>
        value !== undefined && !/^(PYTHON.*|LD_LIBRARY_PATH|LD_PRELOAD)$/.test(name),
    ),
  );

const START_REASONS: Readonly<Record<string, string>> = {
  ENOENT: 'missingCommand',
  EACCES: 'refusedByOs',
  EPERM: 'refusedByOs',
};

/** Why a capture did not start. */
export const captureStartReason = (error: unknown): string =>
  START_REASONS[codeOf(error)] ?? 'captureFailed';

const EXIT_REASONS: Readonly<Record<number, string>> = {
  0: 'captureStopped',
  3: 'noSocketCan',
  4: 'notPresent',
  5: 'interfaceDown',
  6: 'refusedByOs',
  7: 'captureStopped',
};

/** Why a capture ended; one that was ended by a signal has no code. */
export const captureExitReason = (code: number | null): string =>
  code === null ? 'captureStopped' : (EXIT_REASONS[code] ?? 'captureFailed');
