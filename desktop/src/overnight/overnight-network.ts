/*
 * Finds out whether the current network costs money by running the operating system's own
 * command-line tools and parsing what they print. `probeCost` picks a probe by platform name; each
 * probe runs its tools through the runner it is given and hands the text to a pure parser. What
 * can't be determined becomes null, and a failure becomes the unknown reading, so callers need no
 * error handling. Windows and Linux report the cost themselves, while on macOS it is inferred from
 * signs of a tethered phone.
 */
import { execFile } from 'node:child_process';

/** Whether using the network costs something. Null is what can't be told. */
export interface NetworkCostReading {
  metered: boolean | null;
  /** The system asks to leave background data alone. */
  constrained: boolean | null;
  /** Whether the system said so, or there were only signs of it. */
  basis: 'reported' | 'inferred' | 'unknown';
}

/** What the program printed; fails when it fails, can't be started or takes too long. */
export type ToolRunner = (program: string, args: readonly string[]) => Promise<string>;

const UNKNOWN: NetworkCostReading = { metered: null, constrained: null, basis: 'unknown' };
const TOOL_MS = 10_000;

/**
 * Partial on purpose: a platform without an entry yields undefined in `probeCost` and ends as
 * unknown.
 */
const PROBES: Partial<Record<string, (run: ToolRunner) => Promise<NetworkCostReading>>> = {
  win32: probeWindows,
  linux: probeLinux,
  darwin: probeMac,
};

/** Asks the operating system's own tools. Never fails. */
export async function probeCost(system: string, run: ToolRunner): Promise<NetworkCostReading> {
  try {
    // The `await` has to stay inside the `try`; returning the bare promise would let a rejected
    // probe escape the `catch`.
    return (await PROBES[system]?.(run)) ?? UNKNOWN;
  } catch {
    return UNKNOWN;
  }
}

export const defaultCostProbe = () => () => probeCost(process.platform, execText);

/**
 * `execFile` starts the program without a shell, so a device name in the arguments is passed on as
 * it is. The timeout kills a tool that hangs, which then arrives here as a failure.
 */
export const execText: ToolRunner = (program, args) =>
  new Promise((resolve, reject) =>
    execFile(program, args, { timeout: TOOL_MS, windowsHide: true }, (failure, output) =>
      failure ? reject(failure) : resolve(output),
    ),
  );

/**
 * Prints one line with five fields joined by `|`, in the order that `parseWindowsCost` relies on,
 * or `NONE` without a connection profile. `Stop` turns any error into a failed run instead of a
 * partial line.
 */
const WINDOWS_COST_SCRIPT = `$ErrorActionPreference = 'Stop'
[Windows.Networking.Connectivity.NetworkInformation, Windows.Networking.Connectivity, ContentType = WindowsRuntime] | Out-Null
$profile = [Windows.Networking.Connectivity.NetworkInformation]::GetInternetConnectionProfile()
if ($null -eq $profile) { 'NONE'; exit }
$cost = $profile.GetConnectionCost()
@($cost.NetworkCostType, $cost.Roaming, $cost.OverDataLimit, $cost.ApproachingDataLimit, $cost.BackgroundDataUsageRestricted) -join '|'`;

async function probeWindows(run: ToolRunner): Promise<NetworkCostReading> {
  const args = ['-NoProfile', '-NonInteractive', '-Command', WINDOWS_COST_SCRIPT];
  return parseWindowsCost(await run('powershell.exe', args));
}

export function parseWindowsCost(output: string): NetworkCostReading {
  // Only the last line counts, so anything printed ahead of the result does no harm.
  const line = output.trim().split(/\r?\n/).at(-1)?.trim() ?? '';
  const [cost = '', ...flags] = line.split('|');
  // The first flag is roaming; the other three all go into `limits`, and a single true among them
  // makes the reading constrained.
  const [roams, ...limits] = flags.map((flag) => flag.trim().toLowerCase() === 'true');
  // With an unknown plan the limits are disregarded, but roaming still counts: `Unknown|True|…`
  // gives metered true, with the basis left unknown.
  if (cost === 'Unknown') return { ...UNKNOWN, metered: roams ? true : null };
  // Also catches `NONE` and empty output.
  if (!['Unrestricted', 'Fixed', 'Variable'].includes(cost)) return UNKNOWN;
  return {
    metered: cost !== 'Unrestricted' || roams === true,
    constrained: limits.includes(true),
    basis: 'reported',
  };
}

async function probeLinux(run: ToolRunner): Promise<NetworkCostReading> {
  const device = parseDefaultDevice(await run('ip', ['route', 'show', 'default']));
  if (!device) return UNKNOWN;
  const args = ['-t', '-g', 'GENERAL.METERED', 'device', 'show', device];
  return parseNmcliMetered(await run('nmcli', args));
}

export const parseDefaultDevice = (output: string): string | null =>
  /\bdev\s+(\S+)/.exec(output)?.[1] ?? null;

export function parseNmcliMetered(output: string): NetworkCostReading {
  // The pattern must match the whole text: `Yes (guessed)` gives `yes` and an inferred basis, `no`
  // a reported one, and `unknown` matches nothing.
  const [, said, guessed] = /^(yes|no)( \(guessed\))?$/.exec(output.trim().toLowerCase()) ?? [];
  if (!said) return UNKNOWN;
  const basis = guessed ? 'inferred' : 'reported';
  return { metered: said === 'yes', constrained: null, basis };
}

async function probeMac(run: ToolRunner): Promise<NetworkCostReading> {
  const device = parseRouteInterface(await run('/sbin/route', ['-n', 'get', 'default']));
  if (!device) return UNKNOWN;
  // Each tool may fail by itself. An empty text then simply shows no sign of a phone, and the
  // other tool can still decide.
  const [lease, ports] = await Promise.all([
    run('/usr/sbin/ipconfig', ['getpacket', device]).catch(() => ''),
    run('/usr/sbin/networksetup', ['-listallhardwareports']).catch(() => ''),
  ]);
  return inferMacCost(lease, parseHardwarePort(ports, device));
}

export const parseRouteInterface = (output: string): string | null =>
  /^\s*interface:\s*(\S+)\s*$/m.exec(output)?.[1] ?? null;

export function parseHardwarePort(listing: string, device: string): string | null {
  // Blank lines separate the ports. The device is compared as a whole, so `en1` doesn't find the
  // block of `en10`.
  const block = listing
    .split(/\n\s*\n/)
    .find((each) => /^\s*Device:\s*(\S+)/m.exec(each)?.[1] === device);
  return /^\s*Hardware Port:(.*)$/m.exec(block ?? '')?.[1]?.trim() ?? null;
}

const TETHERED_PORT = /iphone|ipad|android|bluetooth pan|rndis|usb.*(modem|tether)/i;

/** A phone that lends its connection can be told by its lease or by the name of its port. */
export function inferMacCost(lease: string, port: string | null): NetworkCostReading {
  const router = /router \(ip_mult\):\s*\{\s*([\d.]+)/.exec(lease)?.[1];
  const mask = /subnet_mask \(ip\):\s*([\d.]+)/.exec(lease)?.[1];
  // One sign is enough, but router and mask count only together. No sign gives metered false, not
  // null, which is why the basis stays `inferred`.
  const isPhone =
    lease.includes('ANDROID_METERED') ||
    (router === '172.20.10.1' && mask === '255.255.255.240') ||
    TETHERED_PORT.test(port ?? '');
  return { metered: isPhone, constrained: null, basis: 'inferred' };
}
