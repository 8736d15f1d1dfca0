import { Listeners } from '../../../../src/lib/listeners.ts';
import {
  type AdvertLoss,
  type CarryingInterface,
  type HubAdvert,
  type HubAdvertiser,
  SERVICE_TYPE,
  txtStrings,
} from '../networks/hub-advert.ts';
import type { DBusConnection, DBusMessage } from './hub-dbus.ts';

const AVAHI = 'org.freedesktop.Avahi';
const SERVER = { destination: AVAHI, path: '/', iface: `${AVAHI}.Server` } as const;
const GROUP_IFACE = `${AVAHI}.EntryGroup`;
const BUS = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  iface: 'org.freedesktop.DBus',
} as const;
/** IPv4 and IPv6 alike. */
const AVAHI_PROTO_UNSPEC = -1;
const ENTRY_GROUP_STATE = { collision: 3, failure: 4 } as const;
const MAX_RENAMES = 8;

export interface AvahiEffects {
  /** Opens a connection to the system bus. */
  connect(): Promise<DBusConnection>;
  interfacesOf(addresses: readonly string[]): readonly CarryingInterface[];
}

/** What is announced over one connection: the daemon forgets it when the connection ends. */
interface Announcement {
  bus: DBusConnection;
  group: string;
  indexes: readonly number[];
  advert: HubAdvert;
  /** The daemon's own when another on the network has the name already. */
  instance: string;
  collisions: number;
}

/** Linux: the Avahi daemon announces, asked over the system bus. */
export class AvahiAdvertiser implements HubAdvertiser {
  readonly #effects: AvahiEffects;
  readonly #gone = new Listeners<AdvertLoss>();
  readonly onGone = this.#gone.add;
  #current: DBusConnection | null = null;

  constructor(effects: AvahiEffects) {
    this.#effects = effects;
  }

  async advertise(advert: HubAdvert): Promise<void> {
    await this.withdraw();
    const names = this.#effects.interfacesOf(advert.addresses).map(({ name }) => name);
    if (names.length === 0) throw new Error('no interface carries the approved addresses');
    const bus = await this.#effects.connect();
    this.#current = bus;
    try {
      const announcement = await begin(bus, names, advert);
      bus.onSignal((signal) => this.#hear(announcement, signal));
      bus.onClose(() => this.#lose(bus));
      await publish(announcement);
    } catch (failure) {
      if (this.#current === bus) this.#current = null;
      bus.close();
      throw failure;
    }
  }

  async withdraw(): Promise<void> {
    const bus = this.#current;
    this.#current = null;
    bus?.close();
  }

  #hear(announcement: Announcement, { iface, member, path, body }: DBusMessage): void {
    const { bus, group } = announcement;
    if (this.#current !== bus) return;
    if (member === 'NameOwnerChanged' && body[0] === AVAHI) this.#lose(bus);
    if (iface !== GROUP_IFACE || member !== 'StateChanged' || path !== group) return;
    if (body[0] === ENTRY_GROUP_STATE.failure) this.#lose(bus);
    if (body[0] === ENTRY_GROUP_STATE.collision) {
      announcement.collisions += 1;
      if (announcement.collisions > MAX_RENAMES) this.#lose(bus);
      else rename(announcement).catch(() => this.#lose(bus));
    }
  }

  #lose(bus: DBusConnection): void {
    if (this.#current !== bus) return;
    this.#current = null;
    bus.close();
    this.#gone.tell('stopped');
  }
}

async function begin(
  bus: DBusConnection,
  names: readonly string[],
  advert: HubAdvert,
): Promise<Announcement> {
  const indexes: number[] = [];
  for (const name of names) {
    const member = 'GetNetworkInterfaceIndexByName';
    const [index] = await bus.call({ ...SERVER, member, signature: 's', body: [name] });
    if (typeof index !== 'number' || index < 0) throw new Error(`avahi has no index for ${name}`);
    indexes.push(index);
  }
  const [group] = await bus.call({ ...SERVER, member: 'EntryGroupNew' });
  if (typeof group !== 'string') throw new Error('EntryGroupNew returned no path');
  const rules = [
    `type='signal',sender='org.freedesktop.DBus',interface='org.freedesktop.DBus',member='NameOwnerChanged',arg0='${AVAHI}'`,
    `type='signal',interface='${GROUP_IFACE}',member='StateChanged',path='${group}'`,
  ];
  for (const rule of rules) {
    await bus.call({ ...BUS, member: 'AddMatch', signature: 's', body: [rule] });
  }
  return { bus, group, indexes, advert, instance: advert.name, collisions: 0 };
}

async function publish({ bus, group, indexes, advert, instance }: Announcement): Promise<void> {
  const entries = { destination: AVAHI, path: group, iface: GROUP_IFACE };
  const txt = txtStrings(advert).map((text) => Buffer.from(text));
  for (const index of indexes) {
    // The two empty texts: the daemon's own domain, and this machine's own name.
    const body = [
      ...[index, AVAHI_PROTO_UNSPEC, 0, instance, SERVICE_TYPE],
      ...['', '', advert.port, txt],
    ];
    await bus.call({ ...entries, member: 'AddService', signature: 'iiussssqaay', body });
  }
  await bus.call({ ...entries, member: 'Commit' });
}

async function rename(announcement: Announcement): Promise<void> {
  const { bus, group, instance } = announcement;
  const member = 'GetAlternativeServiceName';
  const [name] = await bus.call({ ...SERVER, member, signature: 's', body: [instance] });
  if (typeof name !== 'string') throw new Error('no alternative name');
  announcement.instance = name;
  await bus.call({ destination: AVAHI, path: group, iface: GROUP_IFACE, member: 'Reset' });
  await publish(announcement);
}
