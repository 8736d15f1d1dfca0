import { haversineMetres, type Position } from '../../lib/geodesy.ts';
import { NmeaQualityScale, statedSatellites } from '../position-fix/quality-scale.ts';
import { saidLately } from '../position-fix/said-lately.ts';
import { RECEIVER_TUNING } from '../position-fix/speaking-receiver.ts';
import { ggaRefusal, isRefused, isVoid } from './fix-refusals.ts';
import type { GgaReading, GstReading, RmcReading, VtgReading } from './sentences.ts';

/** So many fixes may rest on one GGA after the one that it came for. */
const MAX_GGA_AGE = 2;

/** Two receivers on one line drift past each other: one can refuse twice between two fixes of the other. */
const REFUSED_TWICE_MS = 1500;

export interface HeardReading<Reading> {
  talker: string;
  fields: Reading;
  at: number;
}

/** The sentences that a fix is made of. */
export interface FixSentences {
  rmc: HeardReading<RmcReading> | null;
  gga: HeardReading<GgaReading> | null;
  gst: HeardReading<GstReading> | null;
  vtg: HeardReading<VtgReading> | null;
}

/** What one receiver on a line has said. */
export class ReceiverWords {
  readonly #rmc = new FixWord<RmcReading>();
  readonly #gga = new FixWord<GgaReading>();
  #fixesSinceGga = 0;
  /** The latest GGA was passed over for its poor satellites. */
  #isPoorOnesTurn = false;
  #gst: FixSentences['gst'] = null;
  #vtg: FixSentences['vtg'] = null;

  /** False for one that is passed over. */
  hearRmc(heard: HeardReading<RmcReading>): boolean {
    const isFix = !isRefused(heard.fields) && !this.#isOfOtherDevice(heard);
    return this.#rmc.hear(heard, isFix, isVoid(heard.fields) && this.#gga.hasFix(heard.at));
  }

  /** False for one that is passed over. */
  hearGga(heard: HeardReading<GgaReading>): boolean {
    const isKept = this.#gga.hear(heard, canBeShown(heard));
    if (isKept) this.#fixesSinceGga = 0;
    // What is said of the accuracy around a poor fix is said of that.
    this.#isPoorOnesTurn = !isKept && placeOf(heard.fields) !== null;
    if (this.#isPoorOnesTurn) this.#gst = null;
    // A receiver with a fix has not sent an RMC without one: that was another device's.
    if (this.#gga.hasFix(heard.at) && this.#rmc.latest && isVoid(this.#rmc.latest.fields))
      this.#rmc.latest = null;
    return isKept;
  }

  hearGst(heard: HeardReading<GstReading>): void {
    if (!this.#isPoorOnesTurn && !this.#isOfOtherDevice(heard)) this.#gst = heard;
  }

  hearVtg(heard: HeardReading<VtgReading>): void {
    if (heard.fields.sogKnots !== null && !this.#isOfOtherDevice(heard)) this.#vtg = heard;
  }

  /** While it sends RMC, its fixes end with that, and never with a GGA. */
  sendsRmc(now: number): boolean {
    const { latest } = this.#rmc;
    return latest !== null && now - latest.at <= RECEIVER_TUNING.givesWayAfterMs;
  }

  sendsGga(now: number): boolean {
    return saidLately(this.#gga.latest, now) !== null;
  }

  /** Whether it is a receiver at all, and no log that knows speed and course alone. */
  get hasSentPlaces(): boolean {
    return this.#rmc.latest !== null || this.#gga.latest !== null;
  }

  /** What counts for a fix now. */
  heard(now: number): FixSentences {
    return {
      rmc: saidLately(this.#rmc.latest, now),
      gga: this.#fixesSinceGga <= MAX_GGA_AGE ? saidLately(this.#gga.latest, now) : null,
      gst: saidLately(this.#gst, now),
      vtg: saidLately(this.#vtg, now),
    };
  }

  /** A fix has been made: the accuracy that was stated beside it is that of no other. */
  endFix(): void {
    this.#fixesSinceGga += 1;
    this.#gst = null;
  }

  /** Whether a sentence is of another device, whose GGA tells of no fix: by its talker, or its place. */
  #isOfOtherDevice(heard: HeardReading<object>): boolean {
    const own = saidLately(this.#gga.latest, heard.at);
    const other = saidLately(this.#gga.refused, heard.at);
    if (!own || !other) return false;
    if (own.talker !== other.talker) return heard.talker === other.talker;
    const [here, ownPlace, otherPlace] = [heard, own, other].map(({ fields }) => placeOf(fields));
    if (!here || !ownPlace || !otherPlace) return false;
    const [metres, otherMetres] = [ownPlace, otherPlace].map((place) =>
      haversineMetres(here, place),
    );
    const isApart = metres! > RECEIVER_TUNING.aboardWithinM || otherMetres === 0;
    return isApart && otherMetres! < metres!;
  }
}

/**
 * What is said of the fix in one kind of sentence. Two devices may speak under one talker, as an AIS
 * unit without an aerial beside a GPS: "no fix" is passed over while there are fixes in between.
 */
class FixWord<Reading> {
  latest: HeardReading<Reading> | null = null;
  /** The latest one without a fix that can be shown. */
  refused: HeardReading<Reading> | null = null;
  #fixedAt = Number.NEGATIVE_INFINITY;
  #hasFixSinceRefusal = false;

  hasFix(now: number): boolean {
    return now - this.#fixedAt < REFUSED_TWICE_MS;
  }

  /** False for a word that is passed over, as one is that another sentence denies. */
  hear(heard: HeardReading<Reading>, isFix: boolean, isDenied = false): boolean {
    const isAnswered = this.#hasFixSinceRefusal;
    this.#hasFixSinceRefusal = isFix;
    if (isFix) this.#fixedAt = heard.at;
    else this.refused = heard;
    if (!isFix && (isAnswered || isDenied || this.hasFix(heard.at))) return false;
    this.latest = heard;
    return true;
  }
}

export const evidenceOf = ({ fields }: HeardReading<GgaReading>) =>
  statedSatellites(fields.hdop, fields.satellites);

/** Whether a GGA tells of a fix that is good enough to be shown. */
export const canBeShown = (gga: HeardReading<GgaReading>): boolean =>
  ggaRefusal(gga.fields) === null &&
  new NmeaQualityScale().read(evidenceOf(gga)).tier !== 'unusable';

export function placeOf(
  fields: Partial<Pick<RmcReading, 'latitude' | 'longitude'>> | undefined,
): Position | null {
  const { latitude = null, longitude = null } = fields ?? {};
  return latitude === null || longitude === null ? null : { latitude, longitude };
}
