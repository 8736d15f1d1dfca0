import { execFile } from 'node:child_process';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';

const SUPPLIES = '/sys/class/power_supply';
const run = promisify(execFile);
const TOOL = { timeout: 5_000, windowsHide: true };

/** Whether the machine runs on its battery. What can't be told counts as mains. */
export async function runsOnBattery(platform: NodeJS.Platform): Promise<boolean> {
  try {
    if (platform === 'linux') return await isDischarging(SUPPLIES);
    if (platform === 'darwin') {
      return (await run('pmset', ['-g', 'batt'], TOOL)).stdout.includes("'Battery Power'");
    }
    if (platform !== 'win32') return false;
    const script = '(Get-CimInstance Win32_Battery).BatteryStatus';
    const { stdout } = await run('powershell.exe', ['-NoProfile', '-Command', script], TOOL);
    // 1 is "discharging".
    return stdout.trim().split(/\s+/)[0] === '1';
  } catch {
    return false;
  }
}

/** Reads the kernel's folder of power supplies, in which each supply has its own folder. */
export async function isDischarging(folder: string): Promise<boolean> {
  const read = (supply: string, name: string) =>
    readFile(join(folder, supply, name), 'utf8').then(
      (text) => text.trim(),
      () => '',
    );
  const supplies = await Promise.all(
    (await readdir(folder)).map(async (supply) => ({
      type: await read(supply, 'type'),
      online: await read(supply, 'online'),
      status: await read(supply, 'status'),
      // A mouse has a battery, too.
      scope: await read(supply, 'scope'),
    })),
  );
  if (supplies.some(({ type, online }) => type === 'Mains' && online === '1')) return false;
  return supplies.some(
    ({ type, status, scope }) =>
      type === 'Battery' && status === 'Discharging' && scope !== 'Device',
  );
}
