import type { N2kAisOutcome } from '../ais/ais-n2k.ts';
import type { VdmOutcome } from '../ais/vdm-reader.ts';

/**
 * Who is heard in a message that an AIS reader has answered: the boat's own transponder, or another
 * station, which alone proves that the aerial hears. Null where neither speaks.
 */
export function aisSpeakerOf(outcome: VdmOutcome | N2kAisOutcome | null): 'own' | 'others' | null {
  switch (outcome?.kind) {
    case 'ownShip':
      return 'own';
    case undefined:
    case 'notAis':
    // Transponders give the time of day this way, too, without having heard a station.
    case 'notVessel':
    case 'refused':
      return null;
    default:
      return 'others';
  }
}
