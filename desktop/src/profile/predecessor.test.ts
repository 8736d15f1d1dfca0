import { spawn } from 'node:child_process';
import { expect, it } from 'vitest';
import { lockHolders, type ProcessTable, processTable } from '../sessions/process-table.ts';
import { describePredecessor, settlePredecessors } from './predecessor.ts';

/** A machine on which copy 50 runs with its storage process 52; `endsAfter` ms without a signal. */
function machine(options: { endsAfter?: number; endsBy?: string; lock?: string; name?: string }) {
  let time = 0;
  const signals: string[] = [];
  const names: Record<number, string> = {
    1: 'init',
    9: 'dudariva',
    50: options.name ?? 'dudariva',
  };
  const parents: Record<number, number> = { 52: 51, 51: 50, 50: 1 };
  const processes: ProcessTable = {
    pid: 9,
    parentPid: 50,
    nameOf: (pid) => names[pid] ?? 'browser',
    parentOf: (pid) => parents[pid] ?? null,
    isAlive: () =>
      time < (options.endsAfter ?? Number.POSITIVE_INFINITY) &&
      !signals.includes(options.endsBy ?? 'none'),
    holdersOf: (path) => (path === '/profile/lock' ? [52] : []),
    readLink: (path) => (path === '/profile/SingletonLock' ? (options.lock ?? null) : null),
    signal: (pid, signal) => signals.push(pid === 50 ? signal : 'to a stranger'),
    sleep: (ms) => {
      time += ms;
    },
    now: () => time,
  };
  return (environment: NodeJS.ProcessEnv = {}) =>
    settlePredecessors(['/profile'], processes, environment, (profile) => `${profile}/lock`).map(
      (report) => [...signals, describePredecessor(report)],
    );
}

const holds = 'a copy still holding this profile (pid 50)';

it.each([
  ['runs', { lock: 'host-50' }, [`${holds} is running, so it was left alone`]],
  ['ends soon', { endsAfter: 2300 }, [`${holds} exited after 2.3 s`]],
  [
    ...['needs a hint', { endsBy: 'SIGTERM' }],
    ['SIGTERM', `${holds} had quit but not exited; ended it with SIGTERM after 15.0 s`],
  ],
  [
    ...['is stuck', { endsBy: 'SIGKILL' }],
    ['SIGTERM', 'SIGKILL', `${holds} had quit but not exited; ended it with SIGKILL after 18.0 s`],
  ],
  [
    ...['cannot be ended', {}],
    [
      ...['SIGTERM', 'SIGKILL'],
      `${holds} had quit but not exited and survived SIGKILL; going on after 21.0 s`,
    ],
  ],
] as [string, Parameters<typeof machine>[0], string[]][])(
  'a copy that %s',
  (_, options, report) => {
    expect(machine(options)()).toEqual([report]);
  },
);

it('ends no program of another name', () => {
  expect(machine({ name: 'node' })({ APPIMAGE_SILENT_INSTALL: 'true' })).toEqual([]);
});

it('knows the copy that an update replaced', () => {
  expect(machine({ endsAfter: 2300 })({ APPIMAGE_SILENT_INSTALL: 'true' })).toEqual([
    ['the copy this update replaced (pid 50) exited after 2.3 s'],
  ]);
});

it('finds who holds a lock, not who waits for it', () => {
  const table = `1: POSIX  ADVISORY  WRITE 42 08:01:99 0 EOF
1: -> POSIX  ADVISORY  WRITE 43 08:01:99 0 EOF
2: FLOCK  ADVISORY  WRITE -1 08:01:99 0 EOF
3: POSIX  ADVISORY  READ 44 00:1f:99 0 EOF
4: POSIX  ADVISORY  READ 45 00:1f:990 0 EOF`;
  expect(lockHolders(table, 99)).toEqual([42, 44]);
});

it('counts a process that nobody has waited for as ended', async () => {
  const shell = spawn('sh', ['-c', 'sleep 0 & echo $!; exec sleep 5']);
  const [child] = await new Promise<Buffer[]>((resolve) =>
    shell.stdout.once('data', (bytes) => resolve([bytes])),
  );
  await expect.poll(() => processTable.isAlive(Number(String(child)))).toBe(false);
  expect(processTable.isAlive(process.pid)).toBe(true);
  expect(processTable.parentOf(process.pid)).toBe(process.ppid);
  shell.kill();
});
