import { decodeN2kAis, type N2kAisOutcome } from '../ais/ais-n2k.ts';
import { N2kFixAssembler } from '../n2k/n2k-fix.ts';
import type { N2kFixCycleRecord } from '../n2k/n2k-fix-cycle.ts';
import { isAisPgn, isFast, isOwnShipPgn } from '../n2k/pgn-policy.ts';
import { N2kReceiver, type ReceiverCounters } from '../n2k/receiver.ts';
import { type CycleOutcome, PENDING } from '../position-fix/fix-sample.ts';

/** What a page loads once its first line of NMEA 2000 traffic arrives. */

interface Options {
  now?: () => number;
}

export interface OwnShipReader {
  accept(line: string): CycleOutcome;
  /** To be called when the connection was lost. */
  reset(): void;
  readonly lastCycle: N2kFixCycleRecord | null;
  readonly counters: ReceiverCounters;
}

/** Reads the boat's own fixes from the lines of one feed. */
export function createOwnShipReader({ now }: Options = {}): OwnShipReader {
  const receiver = new N2kReceiver({ wants: isOwnShipPgn, isFast, now });
  const assembler = new N2kFixAssembler({ now });
  return {
    accept(line) {
      const message = receiver.accept(line);
      const outcome = message ? assembler.accept(message) : PENDING;
      return assembler.hasHeir ? PENDING : outcome;
    },
    reset() {
      receiver.reset();
      assembler.reset();
    },
    get lastCycle() {
      return assembler.lastCycle;
    },
    get counters() {
      return receiver.counters;
    },
  };
}

export interface AisReader {
  /** Null while a line completes no message. */
  accept(line: string): N2kAisOutcome | null;
  reset(): void;
}

/** Reads AIS reports from the lines of one feed. */
export function createAisReader({ now }: Options = {}): AisReader {
  const receiver = new N2kReceiver({ wants: isAisPgn, isFast, now });
  return {
    accept(line) {
      const message = receiver.accept(line);
      return message && decodeN2kAis(message);
    },
    reset: () => receiver.reset(),
  };
}
