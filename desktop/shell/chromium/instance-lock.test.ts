/*
 * Runs the lock against real sockets in a fresh temporary folder for each test. Where a listener
 * has to die or hang, a child process plays it, so signals can end or stop it without touching the
 * test runner. Children that stay alive print something once they listen, and the tests wait for
 * that output before they go on.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, chownSync, existsSync, mkdtempSync, readlinkSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { haveProfileAlone, InstanceLock, type Launch } from './instance-lock.ts';

let profile: string;
beforeEach(() => {
  profile = mkdtempSync(path.join(tmpdir(), 'lock-'));
});
afterEach(() => rmSync(profile, { recursive: true, force: true }));

const launch = (...words: string[]): Launch => ({ arguments: words, folder: '/here' });

/** Listens on the profile's socket in a process of its own, and then does something else. */
const LISTENS = `const server = require('net').createServer();
server.listen(process.argv[1], () => { require('fs').writeSync(1, 'listens'); THEN; });`;

// Unix socket paths hold only about a hundred bytes, so a 120-character folder name can't fit. The
// empty name joins to the profile folder itself.
it.each([
  ['a short folder', ''],
  ['a folder whose name is too long for a socket', 'x'.repeat(120)],
])('lets the second copy hand over its arguments, in %s', async (_, name) => {
  const folder = path.join(profile, name);
  const heard: Launch[] = [];
  const first = await InstanceLock.take(folder, launch('a'), (other) => heard.push(other));
  expect(readlinkSync(path.join(folder, 'SingletonLock'))).toMatch(new RegExp(`-${process.pid}$`));
  // The first copy passes the launch to its callback in the same turn in which it writes its
  // reply, so the list is complete once this resolves.
  const second = await InstanceLock.take(folder, launch('b', 'c'), () => {});
  expect(second).toEqual({ kind: 'handed-over' });
  expect(heard).toEqual([launch('b', 'c')]);
  release(first);
  expect(existsSync(path.join(folder, 'SingletonLock'))).toBe(false);
  const next = await InstanceLock.take(folder, launch('d'), () => {});
  expect(next.kind).toBe('taken');
  release(next);
});

it('gives the profile of a killed copy to exactly one of several that start at once', async () => {
  const socket = path.join(profile, 'instance.sock');
  // SIGKILL leaves the process no chance to remove its socket, so the file stays behind with
  // nobody listening.
  const dies = LISTENS.replace('THEN', `process.kill(process.pid, 'SIGKILL')`);
  spawnSync(process.execPath, ['-e', dies, socket]);
  expect(existsSync(socket)).toBe(true);

  const heard: Launch[] = [];
  // All four share one list, so it doesn't matter which wins: one takes the lock and the other 4 -
  // 1 = 3 hand their launches to it.
  const answers = await Promise.all(
    ['a', 'b', 'c', 'd'].map((word) =>
      InstanceLock.take(profile, launch(word), (other) => heard.push(other)),
    ),
  );
  expect(answers.filter(({ kind }) => kind === 'taken')).toHaveLength(1);
  expect(heard).toHaveLength(3);
  answers.forEach(release);
});

it('tells a copy that is stuck from one that runs, and hears when it wakes up or ends', async () => {
  const stuck = spawn(
    process.execPath,
    ['-e', LISTENS.replace('THEN', ''), path.join(profile, 'instance.sock')],
    { stdio: ['ignore', 'pipe', 'inherit'] },
  );
  await once(stuck.stdout, 'data');
  // A stopped process keeps its listening socket: the system still accepts connections for it, but
  // no reply comes, so the 200 ms run out.
  stuck.kill('SIGSTOP');
  const answer = await InstanceLock.take(profile, launch('a'), () => {}, 200);
  if (answer.kind !== 'silent') throw new Error(answer.kind);
  stuck.kill('SIGKILL');
  // Killing the process closes the connection that the silent answer still holds, and that settles
  // the promise.
  expect(await answer.copy.settles).toBe('gone');
  const next = await InstanceLock.take(profile, launch('a'), () => {});
  expect(next.kind).toBe('taken');
  release(next);
});

it('works in a profile only once the copy before it has ended', async () => {
  const module = JSON.stringify(path.join(import.meta.dirname, 'instance-lock.ts'));
  const before = spawn(
    process.execPath,
    [
      ...['--import', 'tsx', '-e'],
      `import(${module}).then(({ haveProfileAlone }) => haveProfileAlone(${JSON.stringify(profile)}))
        .then((isAlone) => { console.log(isAlone); setInterval(() => {}, 1000); })`,
    ],
    { stdio: ['ignore', 'pipe', 'inherit'] },
  );
  expect(String(await once(before.stdout, 'data')).trim()).toBe('true');
  expect(await haveProfileAlone(profile, 50)).toBe(false);
  // With a limit of 100 seconds the wait can't run out within the test, so true has to come from
  // the other process ending.
  const next = haveProfileAlone(profile, 100_000);
  before.kill();
  expect(await next).toBe(true);
});

it.runIf(process.platform === 'linux')(
  'takes a dead socket that it may not connect to, but not a live one',
  async () => {
    const socket = path.join(profile, 'instance.sock');
    const take = `import(${JSON.stringify(path.join(import.meta.dirname, 'instance-lock.ts'))})
      .then(({ InstanceLock }) => InstanceLock.take(${JSON.stringify(profile)}, { arguments: [], folder: '' }, () => {}))
      .then(({ kind }) => { console.log(kind); process.exit(); })`;
    // Root may connect to everything, so somebody else has to try.
    const user = process.getuid?.() === 0 ? { uid: 65_534, gid: 65_534 } : {};
    // The temporary folder is open to its owner only, so it has to belong to the user that the
    // child runs as.
    if (user.uid) chownSync(profile, user.uid, user.gid);
    const kindFor = () =>
      spawnSync(process.execPath, ['--import', 'tsx', '-e', take], {
        ...user,
        encoding: 'utf8',
        env: { ...process.env, HOME: profile, TMPDIR: profile },
      }).stdout.trim();
    const owner = spawn(process.execPath, ['-e', LISTENS.replace('THEN', ''), socket], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    await once(owner.stdout, 'data');
    // Without write permission on the socket file, Linux refuses the connection whether or not
    // somebody listens.
    chmodSync(socket, 0);
    expect(kindFor()).toBe('silent');
    owner.kill('SIGKILL');
    await once(owner, 'exit');
    expect(kindFor()).toBe('taken');
  },
);

/**
 * Takes any answer, so callers needn't check first; only a taken lock holds something to give
 * back.
 */
function release(answer: Awaited<ReturnType<typeof InstanceLock.take>>): void {
  if (answer.kind === 'taken') answer.lock.release();
}
