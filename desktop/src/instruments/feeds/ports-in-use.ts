import { realpath } from 'node:fs/promises';
import { basename } from 'node:path';
import type { SerialDeviceInfo } from '../../../../src/instruments/feeds/feed-records.ts';

interface Use {
  /** The name under which the device was opened. */
  name: string;
  isOver(): boolean;
}

/** The application itself reads the device, for a moment or for good: no other program is to blame. */
export class ReadHere extends Error {
  readonly code = 'EBUSY';
}

/**
 * The serial devices that are being read. Several names can lead to one device, and with two adapters
 * of one model a name can lead to the other one later: a device is known by its real path.
 */
export class PortsInUse {
  readonly #resolve: (path: string) => Promise<string>;
  readonly #uses = new Map<string, Use>();

  constructor(resolve: (path: string) => Promise<string> = realpath) {
    // A name that leads nowhere stands for itself; opening it says what is wrong.
    this.#resolve = (path) => resolve(path).catch(() => path);
  }

  /** Claims a device until `isOver`; fails with `ReadHere` while another reader has it. */
  async claim(name: string, isOver: () => boolean): Promise<void> {
    const device = await this.#resolve(name);
    if (this.#isUsed(device)) throw new ReadHere('the device is being read');
    this.#uses.set(device, { name, isOver });
  }

  /** The devices that nobody reads, each under a name that stands for no other device. */
  async withoutUsed(devices: readonly SerialDeviceInfo[]): Promise<SerialDeviceInfo[]> {
    const paths = await Promise.all(devices.map(({ path }) => this.#resolve(path)));
    const names = [...this.#uses].flatMap(([device, { name }]) =>
      this.#isUsed(device) ? [name] : [],
    );
    return devices.flatMap((device, index) => {
      const path = paths[index]!;
      if (this.#isUsed(path)) return [];
      return names.includes(device.path) ? { ...device, path, label: basename(path) } : device;
    });
  }

  #isUsed(device: string): boolean {
    return this.#uses.get(device)?.isOver() === false;
  }
}
