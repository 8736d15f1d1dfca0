/*
 * Runs the CAN feed against real child processes, but with shell scripts in place of the Python
 * capture, and then checks the capture script, the framer and the interface listing by themselves.
 * Timeouts and the date are faked and move only by hand, while processes and pipes work in real
 * time. Tests therefore wait with `until` for output to arrive and then advance the clock for
 * batches, silence and retries.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SILENT_AFTER_MS } from '../../../../src/instruments/silent-after.ts';
import { CAN_CAPTURE_SOURCE } from './can-capture.ts';
import { CanFramer } from './can-framer.ts';
import { canLinks, listCanInterfaces } from './can-interfaces.ts';
import { listening, PATIENCE_MS, until } from './feed-trial.fixture.ts';
import { NmeaCanFeed } from './nmea-can.ts';
import { hasPseudoTerminals as hasPython } from './pseudo-terminal.fixture.ts';

// `until` gives up after PATIENCE_MS; twice that lets its own message appear before the test
// runner's timeout.
vi.setConfig({ testTimeout: 2 * PATIENCE_MS });

const FRAME = '09F80103#0102030405060708';
const START = 1_000_000;

let heard: ReturnType<typeof listening>;
let feed: NmeaCanFeed;
let links: { name: string; up: boolean }[];

/** A feed whose capture is a shell script. */
function make(script: string) {
  heard = listening();
  feed = new NmeaCanFeed({ kind: 'can', interface: 'can0' }, heard.events, {
    listInterfaces: async () => links,
    async startCapture() {
      const capture = spawn('sh', ['-c', script], { stdio: ['ignore', 'pipe', 'ignore'] });
      // Waits for the spawn as the real `startCapture` does, so a shell that can't be started
      // rejects here.
      await once(capture, 'spawn');
      return capture;
    },
  });
}

beforeEach(() => {
  // `setImmediate` and `performance.now` stay real, because `until` needs both to let processes
  // work and to notice its deadline.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: START });
  links = [{ name: 'can0', up: true }];
});
afterEach(() => {
  feed?.stop();
  vi.useRealTimers();
});

it('reads the frames of a bus in batches, and says when it falls quiet', async () => {
  // `exec` puts sleep in the shell's place, so the signal that ends the capture reaches the
  // process that holds the pipe open.
  make(`echo '#bound'; echo 123#01; echo ${FRAME}; exec sleep 60`);
  feed.start();
  await until(() => feed.counters.forwarded === 1);
  expect(heard.drained()).toEqual([
    { kind: 'connecting', attempt: 1 },
    { kind: 'open', since: START },
  ]);
  // The frame has been counted but waits for the batch alarm, which goes off 100 ms after it came.
  vi.advanceTimersByTime(100);
  expect(heard.drained()).toEqual([[FRAME]]);
  // Together with the 100 ms above this is exactly the quiet time, counted from START because the
  // clock stood still while the frame arrived.
  vi.advanceTimersByTime(SILENT_AFTER_MS - 100);
  expect(feed.status).toEqual({ kind: 'open', since: START, quietSince: START });
  expect(feed.counters.standardFrames).toBe(1);
});

it('hands out what was read before the capture ended, and says why it did', async () => {
  make(`echo '#bound'; echo ${FRAME}; exit 5`);
  feed.start();
  // The clock never moves here, so the batch can only have been handed out by the end of the
  // capture, not by its alarm.
  await until(() => feed.status.kind === 'closed');
  expect(heard.drained().slice(2)).toEqual([
    [FRAME],
    { kind: 'closed', reason: 'interfaceDown', retryInMs: 2000 },
  ]);
});

it('looks for an absent interface every two seconds', async () => {
  links = [];
  make('exit 1');
  feed.start();
  // The script never runs: the first try finds no interface and the later ones find it down. The
  // wait stays at 2000 ms instead of growing with each failure.
  for (const reason of ['notPresent', 'interfaceDown', 'interfaceDown']) {
    await until(() => feed.status.kind === 'closed');
    expect(feed.status).toEqual({ kind: 'closed', reason, retryInMs: 2000 });
    links = [{ name: 'can0', up: false }];
    vi.advanceTimersByTime(2000);
  }
});

/** Stands in for the kernel's CAN socket: some frames, then the interface goes down. */
const BUS = `
class Bus:
    frames = [bytes.fromhex(text) for text in (
        '0301f88908000000 0102030405060708',
        '2301000002000000 abcd000000000000',
        '0400002008000000 0001000000000000',
        '0301f8c900000000 0000000000000000',
        '0301f88909000000' + '11' * 64,
    )]
    def bind(self, address): pass
    def settimeout(self, seconds): pass
    def recv(self, size):
        if self.frames:
            return self.frames.pop(0)
        raise OSError(errno.ENETDOWN, 'down')
socket.AF_CAN = socket.CAN_RAW = 1
socket.socket = lambda *kind: Bus()
`;

it.runIf(hasPython)('captures frames of all kinds, of which only messages are passed on', () => {
  const script = CAN_CAPTURE_SOURCE.replace('\nif not hasattr', `${BUS}\nif not hasattr`);
  const { stdout, status } = spawnSync('python3', ['-I', '-S', '-c', script, 'can0']);
  expect(status).toBe(5);
  // The first four bytes are a little-endian word: 0301f889 is 0x89F80103, whose top bit marks a
  // long identifier, and masking with 0x1FFFFFFF leaves 09F80103. The last frame carries 64 bytes
  // but gives its length as 09, so nine are written.
  expect(String(stdout).trim().split('\n')).toEqual([
    '#bound',
    '09F80103#0102030405060708',
    '123#ABCD',
    '20000004#0001000000000000',
    '09F80103#R',
    `09F80103##0${'11'.repeat(9)}`,
  ]);
  const framer = new CanFramer();
  expect(framer.push(String(stdout))).toEqual({ isBound: true, frames: [FRAME] });
  // 20000004 has the form of a message but lies above the largest identifier, 0x1FFFFFFF, and so
  // counts as an error frame.
  expect(framer.counters).toMatchObject({
    forwarded: 1,
    standardFrames: 1,
    errorFrames: 1,
    remoteFrames: 1,
    fdFrames: 1,
    malformed: 0,
  });
});

it('lists the CAN interfaces with what the system says of them', async () => {
  const files: Record<string, string> = {
    '/sys/class/net/can0/type': '280\n',
    '/sys/class/net/can0/flags': '0x40081\n',
    '/sys/class/net/can1/type': '280\n',
    '/sys/class/net/can1/flags': '0x40080\n',
    '/sys/class/net/eth0/type': '1\n',
  };
  const asked: string[] = [];
  const around = {
    list: async () => ['eth0', 'can1', 'can0'],
    read: async (file: string) => files[file] ?? Promise.reject(new Error('ENOENT')),
    async run(file: string) {
      asked.push(file);
      if (file !== '/usr/sbin/ip') throw new Error('ENOENT');
      return JSON.stringify([
        { ifname: 'eth0', link_type: 'ether', flags: ['UP'] },
        {
          ifname: 'can0',
          link_type: 'can',
          flags: ['NOARP', 'UP'],
          linkinfo: {
            info_kind: 'can',
            info_data: {
              state: 'ERROR-ACTIVE',
              ctrlmode: ['LISTEN-ONLY'],
              berr_counter: { tx: 0, rx: 3 },
              bittiming: { bitrate: 250_000 },
            },
          },
        },
      ]);
    },
  };
  // The lowest bit of the flags tells: 0x40081 has it, 0x40080 doesn't. The names come back
  // sorted, and eth0 drops out because its type is 1, not 280.
  expect(await canLinks(around)).toEqual([
    { name: 'can0', up: true },
    { name: 'can1', up: false },
  ]);
  const [can0, can1] = await listCanInterfaces(around);
  expect(can0).toEqual({
    name: 'can0',
    kind: 'can',
    virtual: false,
    up: true,
    bitrate: 250_000,
    mode: 'listenOnly',
    state: 'ERROR-ACTIVE',
    errors: { tx: 0, rx: 3 },
  });
  // The program's answer leaves can1 out, so it gets the entry for an unknown link under its own
  // name.
  expect(can1).toMatchObject({ name: 'can1', up: false, mode: null });
  // The search ends at the first program that answers, so /sbin/ip is not asked.
  expect(asked).toEqual(['ip', '/usr/bin/ip', '/bin/ip', '/usr/sbin/ip']);
});
