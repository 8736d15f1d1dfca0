import { BitReader, readVdm } from '../../../src/instruments/ais/ais-armour.ts';
import { decodeN2kAis } from '../../../src/instruments/ais/ais-n2k.ts';
import { aisSpeakerOf } from '../../../src/instruments/feeds/ais-speaker.ts';
import type { FeedLineBatch } from '../../../src/instruments/feeds/feed-records.ts';
import { READ_SET } from '../../../src/instruments/n2k/canboat/read-set.ts';
import { readNumber } from '../../../src/instruments/n2k/decode.ts';
import { isN2kLine, messageLine } from '../../../src/instruments/n2k/frame.ts';
import { isAisPgn, isFast } from '../../../src/instruments/n2k/pgn-policy.ts';
import { N2kReceiver } from '../../../src/instruments/n2k/receiver.ts';
import { readSentence } from '../../../src/instruments/nmea/sentences.ts';
import { isAisLine } from './framing/line-kinds.ts';

/** A sentence, or a whole message of NMEA 2000 in one line. */
interface AisHeard {
  line: string;
  /** Null for what doesn't say whose it is, as the later parts of a message don't. */
  by: 'own' | 'others' | null;
}

/** Tells whom one source hears over AIS: other stations, or nobody but the boat's own transponder. */
export class AisEar {
  readonly #now: () => number;
  readonly #bus: N2kReceiver;
  /** Some transponders pass on what they send as if they had heard it, too. */
  #ownMmsi: number | null = null;
  /** When other vessels were last heard over the connection that is open now. */
  othersAt: number | null = null;
  /** When the boat's own transponder was. */
  ownAt: number | null = null;

  constructor(now: () => number) {
    this.#now = now;
    this.#bus = new N2kReceiver({ wants: isAisPgn, isFast, now });
  }

  accept(lines: FeedLineBatch): AisHeard[] {
    const heard = lines.filter(isAisLine).flatMap((line) => this.#hear(line) ?? []);
    for (const { by } of heard) {
      if (by === 'own') this.ownAt = this.#now();
      if (by === 'others') this.othersAt = this.#now();
    }
    return heard;
  }

  /** The connection was lost. */
  reset(): void {
    this.#bus.reset();
    this.othersAt = null;
    this.ownAt = null;
  }

  #hear(line: string): AisHeard | null {
    if (!isN2kLine(line)) return { line, by: this.#judge(...saidInSentence(line)) };
    // The first frames of a message don't tell whose it is.
    const message = this.#bus.accept(line);
    const speaker = message && aisSpeakerOf(decodeN2kAis(message));
    if (!speaker) return null;
    const by = this.#judge(speaker, readNumber(message.data, READ_SET[129039].userId));
    return { line: messageLine(message) ?? line, by };
  }

  #judge(by: AisHeard['by'], mmsi: number | null): AisHeard['by'] {
    if (by === 'own') this.#ownMmsi = mmsi ?? this.#ownMmsi;
    return by === 'others' && mmsi !== null && mmsi === this.#ownMmsi ? 'own' : by;
  }
}

/** Who speaks, and the MMSI that the first part of a message gives. */
function saidInSentence(line: string): [by: AisHeard['by'], mmsi: number | null] {
  const sentence = readSentence(line);
  const part = sentence.ok ? readVdm(sentence.sentence) : null;
  if (!part) return [null, null];
  const bits = new BitReader(part.payload);
  const mmsi = part.index === 1 && bits.length >= 38 ? bits.unsigned(8, 30) : null;
  if (part.formatter === 'VDO') return ['own', mmsi];
  return [part.index === 1 ? 'others' : null, mmsi];
}
