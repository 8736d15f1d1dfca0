import { b64url, sha256 } from '../hub-encoding.ts';
import type { DeviceRole, PairedDevice } from './paired-device.ts';

export const MAX_DEVICES = 16;
const ID_BYTES = 16;
const DEVICE_TOKEN_BYTES = 32;
const DEVICE_UNSEEN_LIMIT_MS = 2_592_000_000;
/** A device in daily use is told of often enough to stay known over a restart. */
const SEEN_NEWS_MS = 86_400_000;

/** What a phone's pass makes of it. */
export type Standing = Pick<PairedDevice, 'role' | 'sub' | 'passVerified' | 'passExp'>;

export interface Admission {
  deviceId: string;
  /** Given here, and never again. */
  token: string;
  role: DeviceRole;
}

export interface DeviceSurroundings {
  /** The account that was signed in last on this computer. */
  owner(): string | null;
  now(): number;
  /** Time that no correction of the clock moves, in milliseconds. */
  uptime(): number;
  random(count: number): Uint8Array;
  /** Something changed that is worth keeping. */
  changed(): void;
}

/** The phones that have joined. */
export class KnownDevices {
  readonly #given: DeviceSurroundings;
  #devices = new Map<string, PairedDevice>();
  /** When each device was last told of as seen. */
  #toldSeen = new Map<string, number>();
  /** When each was heard, by uptime: a computer without its own clock may jump by months. */
  readonly #heard = new Map<string, number>();

  constructor(given: DeviceSurroundings) {
    this.#given = given;
  }

  /** As they are kept. */
  all(): PairedDevice[] {
    return [...this.#devices.values()];
  }

  restore(devices: readonly PairedDevice[]): void {
    this.#devices = new Map(devices.map((device) => [device.deviceId, device]));
    this.#toldSeen = new Map(devices.map(({ deviceId, lastSeenAt }) => [deviceId, lastSeenAt]));
    const { now, uptime } = this.#given;
    for (const { deviceId, lastSeenAt } of devices)
      this.#heard.set(deviceId, uptime() - (now() - lastSeenAt));
    this.forgetUnseen();
  }

  /** A captain's phone steers for its own account only. */
  asOfNow = (device: PairedDevice): PairedDevice => {
    const owner = this.#given.owner();
    const isOthers = owner !== null && device.sub !== owner;
    return isOthers ? { ...device, role: 'crew' } : device;
  };

  get(deviceId: string): PairedDevice | null {
    const device = this.#devices.get(deviceId);
    return device ? this.asOfNow(device) : null;
  }

  /** The device that holds the token, seen now. */
  authenticate(token: string): PairedDevice | null {
    const tokenHash = hashToken(token);
    const known = this.all().find((device) => device.tokenHash === tokenHash);
    if (!known) return null;
    const device = { ...known, lastSeenAt: this.#given.now() };
    this.#devices.set(device.deviceId, device);
    this.#heard.set(device.deviceId, this.#given.uptime());
    if (device.lastSeenAt - (this.#toldSeen.get(device.deviceId) ?? 0) >= SEEN_NEWS_MS) {
      this.#toldSeen.set(device.deviceId, device.lastSeenAt);
      this.#given.changed();
    }
    return this.asOfNow(device);
  }

  /** A phone that is known needs no further place. */
  hasRoomFor(jkt: string): boolean {
    return this.#devices.size < MAX_DEVICES || this.#devicesOf(jkt).length > 0;
  }

  /** A phone that joins again is the same device, with another token. */
  admit(name: string, jkt: string, standing: Standing): Admission {
    const { now, random, uptime, changed } = this.#given;
    const [known, ...doubles] = this.#devicesOf(jkt);
    for (const { deviceId } of doubles) this.#forget(deviceId);
    const deviceId = known?.deviceId ?? b64url(random(ID_BYTES));
    const token = b64url(random(DEVICE_TOKEN_BYTES));
    const at = now();
    this.#devices.set(deviceId, {
      deviceId,
      name,
      tokenHash: hashToken(token),
      jkt,
      ...standing,
      ...(known?.isGps && { isGps: true }),
      pairedAt: at,
      lastSeenAt: at,
    });
    this.#toldSeen.set(deviceId, at);
    this.#heard.set(deviceId, uptime());
    changed();
    return { deviceId, token, role: standing.role };
  }

  noteGps(deviceId: string | null): void {
    const changed = this.all().filter(
      ({ deviceId: id, isGps }) => Boolean(isGps) !== (id === deviceId),
    );
    for (const device of changed) {
      this.#devices.set(device.deviceId, { ...device, isGps: device.deviceId === deviceId });
    }
    if (changed.length > 0) this.#given.changed();
  }

  makeCaptain(deviceId: string): boolean {
    const device = this.#devices.get(deviceId);
    if (device?.role !== 'crew') return false;
    this.#devices.set(deviceId, { ...device, role: 'captain' });
    this.#given.changed();
    return true;
  }

  /** With all that the same phone was called before. */
  remove(deviceId: string): boolean {
    const device = this.#devices.get(deviceId);
    if (!device) return false;
    for (const { deviceId: own } of this.#devicesOf(device.jkt)) this.#forget(own);
    this.#given.changed();
    return true;
  }

  forgetUnseen(): void {
    const { now, uptime } = this.#given;
    for (const { deviceId, lastSeenAt } of this.all()) {
      const silentMs = uptime() - (this.#heard.get(deviceId) ?? Number.NEGATIVE_INFINITY);
      if (Math.min(now() - lastSeenAt, silentMs) > DEVICE_UNSEEN_LIMIT_MS) {
        this.#devices.delete(deviceId);
      }
    }
  }

  #devicesOf(jkt: string): PairedDevice[] {
    return this.all()
      .filter((device) => device.jkt === jkt)
      .sort((one, other) => other.lastSeenAt - one.lastSeenAt);
  }

  #forget(deviceId: string): void {
    this.#devices.delete(deviceId);
    this.#toldSeen.delete(deviceId);
    this.#heard.delete(deviceId);
  }
}

const hashToken = (token: string): string => b64url(sha256(token));
