import type { NetworkInterfaceInfo } from 'node:os';
import { bareAddress } from './hub-addresses.ts';

/** How phones on the boat's network find the boat's server by its name. */

export const SERVICE_TYPE = '_dudariva._tcp';
export const HOST_API_VERSION = 1;

export interface HubAdvert {
  port: number;
  addresses: readonly string[];
  hubId: string;
  name: string;
}

/** "denied": the system doesn't let this application speak to the local network. */
export type AdvertLoss = 'stopped' | 'denied';

/** The announcement is made by the system's own responder. There is one at a time. */
export interface HubAdvertiser {
  advertise(advert: HubAdvert): Promise<void>;
  withdraw(): Promise<void>;
  onGone(listener: (loss: AdvertLoss) => void): () => void;
}

/** What is told beside the name and port, in this order. Trust never comes from it. */
export const hubTxt = ({ hubId, name }: Pick<HubAdvert, 'hubId' | 'name'>) => ({
  txtvers: '1',
  api: String(HOST_API_VERSION),
  hub: hubId,
  name,
});

export const txtStrings = (advert: Pick<HubAdvert, 'hubId' | 'name'>): string[] =>
  Object.entries(hubTxt(advert)).map(([key, value]) => `${key}=${value}`);

/** The system's interface table. */
export type InterfaceTable = Readonly<Record<string, readonly NetworkInterfaceInfo[] | undefined>>;

/** An interface that carries an address; the index is null where the system doesn't tell it. */
export interface CarryingInterface {
  name: string;
  index: number | null;
}

export function interfacesCarrying(
  addresses: readonly string[],
  table: InterfaceTable,
): CarryingInterface[] {
  const wanted = new Set(addresses.map((address) => bareAddress(address).toLowerCase()));
  return Object.entries(table).flatMap(([name, rows = []]) =>
    rows.some(({ address }) => wanted.has(bareAddress(address).toLowerCase()))
      ? [{ name, index: indexOf(rows) }]
      : [],
  );
}

/** The zone of an address that holds on one link only is the number of its interface. */
function indexOf(rows: readonly NetworkInterfaceInfo[]): number | null {
  for (const row of rows) {
    if (row.family === 'IPv6' && /^fe80:/i.test(row.address) && row.scopeid > 0) return row.scopeid;
  }
  return null;
}
