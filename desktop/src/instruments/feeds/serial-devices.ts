import { readdir, realpath } from 'node:fs/promises';
import { basename } from 'node:path';
import type { SerialDeviceInfo } from '../../../../src/instruments/feeds/feed-records.ts';
import type { Platform } from '../records/nmea-device.ts';
import { type CommandRunner, runCommand } from './run-command.ts';

export interface DeviceSurroundings {
  list(folder: string): Promise<string[]>;
  resolve(path: string): Promise<string>;
  run: CommandRunner;
}

/** Linux names adapters here by maker and serial number, so that a name survives replugging. */
const BY_ID = '/dev/serial/by-id';

/** Ports of macOS that are never an instrument. */
const SYSTEM_PORTS = ['cu.Bluetooth-Incoming-Port', 'cu.debug-console', 'cu.wlan-debug'];

const USB_NAME = /usb|SLAB_USBtoUART|ttyACM|FTDI/i;
const WINDOWS_USB_NAME = /USBSER|VCP/i;

/** The serial devices of this machine, USB adapters first. Empty when they can't be listed. */
export async function enumerate(
  platform: Platform,
  { list = readdir, resolve = realpath, run = runCommand }: Partial<DeviceSurroundings> = {},
): Promise<SerialDeviceInfo[]> {
  // The folder of links goes with the last adapter.
  const listed = (folder: string) => list(folder).catch(() => []);
  switch (platform) {
    case 'darwin':
      return inOrder(
        (await listed('/dev'))
          .filter((name) => name.startsWith('cu.') && !SYSTEM_PORTS.includes(name))
          .map((name) => ({
            path: `/dev/${name}`,
            label: name.slice('cu.'.length),
            usb: USB_NAME.test(name),
          })),
      );
    case 'linux': {
      const links = (await listed(BY_ID)).map((name) => `${BY_ID}/${name}`);
      // Unplugged since it was listed.
      const linked = await Promise.all(links.map((link) => resolve(link).catch(() => null)));
      // Of two adapters of one model without serial numbers, only one has a link.
      const others = (await listed('/dev'))
        .filter((name) => /^tty(USB|ACM)\d+$/.test(name))
        .map((name) => `/dev/${name}`)
        .filter((path) => !linked.includes(path));
      return inOrder(
        [...links, ...others].map((path) => ({ path, label: basename(path), usb: true })),
      );
    }
    case 'win32': {
      const query = ['query', 'HKLM\\HARDWARE\\DEVICEMAP\\SERIALCOMM'];
      // The key is missing until a first port has been there.
      return parseWindowsDevices(await run('reg.exe', query).catch(() => ''));
    }
    case 'other':
      return [];
  }
}

/** The ports in what Windows' registry program prints, each once. */
export function parseWindowsDevices(output: string): SerialDeviceInfo[] {
  const devices = new Map<string, SerialDeviceInfo>();
  for (const [, name = '', port = ''] of output.matchAll(
    /^[ \t]*(\S+)[ \t]+REG_SZ[ \t]+(COM\d+)[ \t]*\r?$/gm,
  )) {
    const usb = USB_NAME.test(name) || WINDOWS_USB_NAME.test(name);
    if (!devices.has(port)) devices.set(port, { path: port, label: port, usb });
  }
  return inOrder([...devices.values()]);
}

/** Whether a device is there, by the listed name or by another name for the same one. */
export async function isPresent(
  path: string,
  devices: readonly SerialDeviceInfo[],
  resolve: (path: string) => Promise<string> = realpath,
): Promise<boolean> {
  if (devices.some((device) => device.path === path)) return true;
  // A name that leads nowhere is no device.
  const real = (name: string) => resolve(name).catch(() => null);
  const wanted = await real(path);
  const listed = await Promise.all(devices.map((device) => real(device.path)));
  return wanted !== null && listed.includes(wanted);
}

const inOrder = (devices: SerialDeviceInfo[]): SerialDeviceInfo[] =>
  devices.sort((a, b) => Number(b.usb) - Number(a.usb) || a.path.localeCompare(b.path));
