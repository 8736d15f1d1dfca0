import { useAccountValue } from '../records/use-account-value.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { watchActiveBoat } from './active-boat.ts';
import type { BoatRecord } from './boat.ts';
import {
  boatSafetyBasis,
  type MissingBasis,
  missingBasis,
  type SafetyDepthBasis,
} from './safety-depth.ts';

export type BoatInForce =
  | { kind: 'unread' }
  | { kind: 'none' }
  /** Without a safety depth, `missing` says what she lacks for one. */
  | {
      kind: 'boat';
      boat: BoatRecord;
      basis: SafetyDepthBasis | null;
      missing: MissingBasis | null;
    };

/** The boat whose numbers the chart goes by: live, through every edit and every other choice. */
export const useBoatInForce = (userId: string | null): BoatInForce =>
  useAccountValue(watchBoatInForce, userId, UNREAD);

const watchBoatInForce = (userId: string, tell: (inForce: BoatInForce) => void) =>
  watchActiveBoat(hostPlatform, userId, (boat) => tell(boatInForce(boat)));

const boatInForce = (boat: BoatRecord | null): BoatInForce =>
  boat
    ? {
        kind: 'boat',
        boat,
        basis: boatSafetyBasis(boat),
        missing: missingBasis(boat.draftMeters, boat.underKeelMarginMeters),
      }
    : { kind: 'none' };

const UNREAD: BoatInForce = { kind: 'unread' };
