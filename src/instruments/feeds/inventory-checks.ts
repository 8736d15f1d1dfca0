import * as v from 'valibot';
import { readerOf } from '../../lib/schema.ts';
import {
  canInterfaces,
  discoveryResult,
  type InventorySource,
  instrumentMode,
  type NmeaInventory,
  networkLook,
  nmeaInventory,
  serialDevices,
} from './feed-records.ts';

/** How a page reads what was found on the boat, and how the search for it went. */

export const asNmeaSerialDevices = (value: unknown) => v.parse(serialDevices, value);
export const asNmeaCanInterfaces = (value: unknown) => v.parse(canInterfaces, value);
export const asNmeaInventory = readerOf(nmeaInventory);
export const asInstrumentMode = readerOf(instrumentMode);
export const asNetworkLook = readerOf(networkLook);
export const asNmeaDiscoveryResult = readerOf(discoveryResult);

/** A found network source is read only once the user has picked it. */
export const awaitsPick = (
  { picked }: Pick<NmeaInventory, 'picked'>,
  { tier, state, id }: Pick<InventorySource, 'tier' | 'state' | 'id'>,
): boolean => tier === 'network' && state === 'identified' && !picked.includes(id);
