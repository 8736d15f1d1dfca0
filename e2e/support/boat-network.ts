import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

const BUS_CONFIG = (socket: string) => `<!DOCTYPE busconfig PUBLIC
 "-//freedesktop//DTD D-Bus Bus Configuration 1.0//EN"
 "http://www.freedesktop.org/standards/dbus/1.0/busconfig.dtd">
<busconfig>
  <type>system</type>
  <listen>unix:path=${socket}</listen>
  <auth>EXTERNAL</auth>
  <policy context="default">
    <allow send_destination="*"/>
    <allow receive_sender="*"/>
    <allow own="*"/>
    <allow user="*"/>
  </policy>
</busconfig>
`;

/** Why two computers can't be played on this machine; null where they can. */
export function whyNoBoatNetwork(): string | null {
  if (process.platform !== 'linux') return 'only Linux can play two computers on a network';
  if (process.getuid?.() !== 0) return 'only root can play two computers on a network';
  try {
    const trial = `trial-${process.pid}`;
    addNetwork(trial);
    ip('netns', 'exec', trial, 'true');
    ip('netns', 'del', trial);
    for (const program of ['dbus-daemon', 'avahi-daemon', 'avahi-browse'])
      execFileSync('which', [program], { stdio: 'pipe' });
    return null;
  } catch (error) {
    return `this machine can't play two computers on a network: ${error}`;
  }
}

/** A computer with a network of its own, and with the system's services that find others by name. */
export class Computer {
  readonly name: string;
  readonly address: string;
  readonly link: string;
  /** A program that runs Node on this computer. */
  readonly node: string;
  /** Of its network card. */
  mac = '';
  readonly #folder: string;
  readonly #services: ChildProcess[] = [];
  #finder: ChildProcess | null = null;

  constructor(name: string, address: string, link: string) {
    this.name = name;
    this.address = address;
    this.link = link;
    this.#folder = mkdtempSync(join(tmpdir(), `${name}-`));
    this.node = join(this.#folder, 'node');
    const command = `exec ip netns exec ${name} '${process.execPath}' "$@"`;
    writeFileSync(this.node, `#!/bin/sh\n${command}\n`, { mode: 0o755 });
  }

  get env(): Record<string, string> {
    return { DBUS_SYSTEM_BUS_ADDRESS: `unix:path=${join(this.#folder, 'bus')}` };
  }

  run(program: string, ...words: string[]): string {
    const env = { ...process.env, ...this.env };
    const all = ['netns', 'exec', this.name, program, ...words];
    // While it runs nothing else does, a trial's own end included.
    return execFileSync('ip', all, { env, encoding: 'utf8', stdio: 'pipe', timeout: 60_000 });
  }

  async start(): Promise<void> {
    this.run('ip', 'link', 'set', 'lo', 'up');
    this.run('ip', 'addr', 'add', `${this.address}/24`, 'dev', this.link);
    this.run('ip', 'link', 'set', this.link, 'up');
    this.mac = this.run('cat', `/sys/class/net/${this.link}/address`).trim();
    const config = join(this.#folder, 'bus.conf');
    const socket = join(this.#folder, 'bus');
    writeFileSync(config, BUS_CONFIG(socket));
    this.#begin('dbus-daemon', `--config-file=${config}`, '--nofork', '--nopidfile');
    while (!existsSync(socket)) await sleep(50);
    this.startFinder();
  }

  /** The daemon that finds others by name, and lets them find this one. */
  startFinder(): void {
    mkdirSync('/run/avahi-daemon', { recursive: true });
    // Each computer has its own folder there.
    const command =
      'mount -t tmpfs none /run/avahi-daemon && exec avahi-daemon --no-drop-root --no-chroot --no-rlimits';
    this.#finder = this.#begin('sh', '-c', command);
  }

  killFinder(): void {
    this.#finder?.kill('SIGKILL');
  }

  end(): void {
    for (const service of this.#services) service.kill('SIGKILL');
    ip('netns', 'del', this.name);
    rmSync(this.#folder, { recursive: true, force: true });
  }

  #begin(program: string, ...words: string[]): ChildProcess {
    const service = spawn('ip', ['netns', 'exec', this.name, program, ...words], {
      env: { ...process.env, ...this.env },
      stdio: 'ignore',
    });
    this.#services.push(service);
    return service;
  }
}

/** The boat's computer, and the router with a phone on it. */
export async function startBoatNetwork(): Promise<{ boat: Computer; ashore: Computer }> {
  const id = process.pid % 100_000;
  const boat = new Computer(`boat-${id}`, '192.168.77.2', `boat${id}`);
  const ashore = new Computer(`phone-${id}`, '192.168.77.1', `phone${id}`);
  for (const { name } of [boat, ashore]) addNetwork(name);
  const [one, other] = [boat, ashore];
  ip(
    ...['link', 'add', one.link, 'netns', one.name, 'type', 'veth'],
    ...['peer', 'name', other.link, 'netns', other.name],
  );
  await Promise.all([boat.start(), ashore.start()]);
  boat.run('ip', 'route', 'add', 'default', 'via', ashore.address);
  return { boat, ashore };
}

/** Anew, where a run that was killed has left one of this name. */
function addNetwork(name: string): void {
  try {
    ip('netns', 'del', name);
  } catch {
    // There is none.
  }
  ip('netns', 'add', name);
}

function ip(...words: string[]): void {
  execFileSync('ip', words, { stdio: 'pipe' });
}
