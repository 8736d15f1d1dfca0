import {
  readIkonvertLine,
  readN2kAsciiLine,
  readYdRawLine,
} from '../desktop/src/instruments/framing/n2k-gateway-formats.ts';
import { secondsOf } from '../services/instruments/recording.ts';
import type { N2kAisOutcome } from '../src/instruments/ais/ais-n2k.ts';
import { createVdmReader, type VdmOutcome } from '../src/instruments/ais/vdm-reader.ts';
import { createAisReader, createOwnShipReader } from '../src/instruments/feeds/n2k-readers.ts';
import { isN2kLine, readFrame, readMessageLine } from '../src/instruments/n2k/frame.ts';
import { NmeaFixAssembler } from '../src/instruments/nmea/nmea-fix.ts';
import { NMEA_FIX_QUALITY_TUNING } from '../src/instruments/nmea/nmea-tuning.ts';
import { readSentence } from '../src/instruments/nmea/sentences.ts';
import {
  FixPlausibilityGate,
  type GateVerdict,
  isAccepted,
} from '../src/instruments/position-fix/fix-plausibility.ts';
import {
  type FixQuality,
  FixQualityClassifier,
} from '../src/instruments/position-fix/fix-quality.ts';
import type { CycleOutcome, FixSample } from '../src/instruments/position-fix/fix-sample.ts';

/** What the application makes of a line. "pending" adds to a fix or message that is not whole. */
export type Judgement =
  | { kind: 'pending' | 'noFix'; said?: string }
  | { kind: 'fix'; fix: FixSample; gate: GateVerdict; quality: FixQuality | null }
  | { kind: 'ais'; outcome: VdmOutcome | N2kAisOutcome }
  | { kind: 'refused'; reason: string };

/** Judges the lines of a log: NMEA 0183, or NMEA 2000 in any of the text forms of gateways. */
export function createLogJudge(): (line: string) => Judgement {
  const clock = logClock();
  const judgeSentence = judgeOf(new NmeaFixAssembler(clock), createVdmReader(clock));
  const judgeBus = judgeOf(createOwnShipReader(clock), createAisReader(clock));
  return (text) => {
    clock.hear(text);
    const line = asFeedLine(text.trim());
    if (isN2kLine(line)) {
      const message = readMessageLine(line) ?? readFrame(line);
      return message ? judgeBus(line) : { kind: 'refused', reason: 'malformed' };
    }
    const sentence = readSentence(line);
    return sentence.ok ? judgeSentence(line) : { kind: 'refused', reason: sentence.reason };
  };
}

interface Reader<Outcome> {
  accept(line: string): Outcome;
}

/** The road of one source's lines, as in the application: each source has a gate of its own. */
function judgeOf(
  positions: Reader<CycleOutcome>,
  targets: Reader<VdmOutcome | N2kAisOutcome | null>,
): (line: string) => Judgement {
  const gate = new FixPlausibilityGate();
  const classifier = new FixQualityClassifier(NMEA_FIX_QUALITY_TUNING);
  return (line) => {
    const outcome = targets.accept(line);
    if (outcome) return { kind: 'ais', outcome };
    const cycle = positions.accept(line);
    if (cycle.kind !== 'fix') return cycle;
    const verdict = gate.consider(cycle.sample);
    if (isAccepted(verdict)) classifier.ingest(cycle.sample);
    return { kind: 'fix', fix: cycle.sample, gate: verdict, quality: classifier.quality() };
  };
}

/** The line that the feed of a gateway makes of it. */
function asFeedLine(line: string): string {
  for (const read of [readYdRawLine, readN2kAsciiLine, readIkonvertLine]) {
    const reading = read(line);
    if (reading.kind === 'line') return reading.line;
  }
  return line;
}

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

/** The time that the log's own lines tell, or this machine's while they tell none. */
function logClock() {
  let latest: number | null = null;
  return {
    now: () => latest ?? Date.now(),
    hear(line: string) {
      const seconds = secondsOf(line);
      if (seconds === null) return;
      const ofDay = seconds * 1000;
      const day = latest === null ? 0 : Math.floor(latest / DAY_MS);
      const at = day * DAY_MS + ofDay;
      // Devices differ by a little; what lies further back is of the next day.
      latest = at < (latest ?? 0) - MINUTE_MS ? at + DAY_MS : Math.max(latest ?? 0, at);
    },
  };
}
