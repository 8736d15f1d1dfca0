import { readSentence } from '../nmea/sentences.ts';
import { readVdm, VdmAssembler } from './ais-armour.ts';
import { type AisRefusal, decodeAisMessage, mmsiOf } from './ais-messages.ts';
import type { AisReport } from './ais-report.ts';

export type VdmOutcome =
  { kind: 'report'; report: AisReport } | { kind: 'ownShip'; mmsi: number | null } | AisRefusal;

export interface VdmReader {
  /** Null while a line completes no message, as most lines of a feed don't. */
  accept(line: string): VdmOutcome | null;
  /** To be called when the connection was lost: half-received messages are dropped. */
  reset(): void;
}

/** Reads AIS reports from the NMEA 0183 sentences of one feed. */
export function createVdmReader(options: { now?: () => number } = {}): VdmReader {
  const parts = new VdmAssembler(options);
  return {
    accept(line) {
      const sentence = readSentence(line);
      const part = sentence.ok ? readVdm(sentence.sentence) : null;
      const message = part && parts.accept(part);
      if (message?.kind !== 'complete') return null;
      // What the boat's own transponder sends.
      if (message.formatter === 'VDO') return { kind: 'ownShip', mmsi: mmsiOf(message.bits) };
      const decoded = decodeAisMessage(message.bits);
      return decoded.ok ? { kind: 'report', report: decoded.report } : decoded.reason;
    },
    reset: () => parts.reset(),
  };
}
