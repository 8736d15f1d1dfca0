import { accountRecords } from '../records/account-records.ts';
import { type BoatRecord, parseBoat } from './boat.ts';

export const boatStore = accountRecords('boat', parseBoat);

/** The boats that were not removed, the one changed last first. */
export const visibleBoats = (boats: readonly BoatRecord[]): BoatRecord[] =>
  boats
    .filter((boat) => boat.deletedAt === null)
    .sort((one, other) => other.updatedAt - one.updatedAt || (one.id < other.id ? 1 : -1));
