import { type ChildProcess, spawn } from 'node:child_process';
import { networkInterfaces } from 'node:os';
import { createInterface } from 'node:readline';
import { Emitter } from '../events.ts';
import type { MachineState, Power, PowerEvents } from '../shell.ts';
import { runsOnBattery } from './battery.ts';

// The monitor ends when this process does, however it ends: the shell around it waits for its input
// to close.
const WATCH = `dbus-monitor --system "type='signal',interface='org.freedesktop.login1.Manager',member='PrepareForSleep'" "type='signal',path='/org/freedesktop/UPower',interface='org.freedesktop.DBus.Properties'" &
read -r _; kill $!`;

/** Programs that keep their machine awake for as long as they run. */
const WAKERS: Partial<Record<NodeJS.Platform, (reason: string) => [string, ...string[]]>> = {
  linux: (reason) => [
    ...(['systemd-inhibit', '--what=idle:sleep', '--who=DUDAriva', `--why=${reason}`] as const),
    ...['cat'],
  ],
  darwin: () => ['caffeinate', '-i', 'cat'],
  win32: () => ['powershell.exe', '-NoProfile', '-Command', STAY_AWAKE],
};

// The system is required (1) continuously (0x80000000), until the input ends.
const STAY_AWAKE = `$kernel = Add-Type -PassThru -Name Awake -Namespace Native -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
$kernel::SetThreadExecutionState(2147483649) | Out-Null
[Console]::In.ReadLine() | Out-Null`;

/** The machine's supply, network and sleep, as the system tells of them. */
export class MachinePower extends Emitter<PowerEvents> implements Power {
  readonly #state: MachineState | undefined;
  #watch: ChildProcess | null = null;

  constructor(state?: MachineState) {
    super();
    this.#state = state;
  }

  start(): void {
    if (process.platform !== 'linux' || this.#watch) return;
    // Without the program or the service the machine's sleep simply isn't announced.
    const watch = spawn('sh', ['-c', WATCH], { stdio: ['pipe', 'pipe', 'ignore'] });
    watch.on('error', () => {});
    let before = '';
    createInterface({ input: watch.stdout }).on('line', (line) => {
      if (line.includes('"OnBattery"')) this.emit('supply-changed', undefined);
      const [, asleep] = /PrepareForSleep\s+boolean (true|false)/.exec(`${before}\n${line}`) ?? [];
      if (asleep) this.emit(asleep === 'true' ? 'suspend' : 'resume', undefined);
      before = line;
    });
    this.#watch = watch;
  }

  stop(): void {
    this.#watch?.stdin?.end();
    this.#watch = null;
  }

  async onBattery(): Promise<boolean> {
    return this.#state?.onBattery ?? runsOnBattery(process.platform);
  }

  isOnline(): boolean {
    return this.#state?.online ?? hasNetwork();
  }

  keepAwake(reason: string): () => void {
    const [program, ...given] = WAKERS[process.platform]?.(reason) ?? [];
    if (!program) return () => {};
    // The program ends with its input, and so with this process, however that ends.
    const waker = spawn(program, given, { stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true });
    waker.on('error', () => {});
    waker.stdin.on('error', () => {});
    return () => waker.stdin.end();
  }
}

/** An address that a machine gives itself when nobody answers is no network. */
const SELF_GIVEN = /^(169\.254\.|fe80:)/i;

const hasNetwork = (): boolean =>
  Object.values(networkInterfaces())
    .flat()
    .some((address) => address && !address.internal && !SELF_GIVEN.test(address.address));
