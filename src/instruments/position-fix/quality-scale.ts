import type { QualityTier, UnstatedQuality } from './fix-sample.ts';
import { QualityBands } from './quality-bands.ts';
import { saidLately } from './said-lately.ts';

export const NMEA_QUALITY_TUNING = {
  degradedAboveHdop: 5,
  degradedClearsAtHdop: 2,
  unusableAboveHdop: 20,
  unusableClearsAtHdop: 10,
  minimumSatellitesFor3d: 4,
  minimumSatellitesForAFix: 3,
};
export type NmeaQualityTuning = typeof NMEA_QUALITY_TUNING;

/** What a receiver says of its fix in place of metres. */
export interface QualityEvidence {
  hdop: number | null;
  satellites: number | null;
  /** A count that was sent and is not believed. */
  disregardedSatellites?: number | null;
}

/** Grades the fixes of one source; it remembers the source's earlier ones. */
export class NmeaQualityScale {
  readonly tuning: NmeaQualityTuning;
  readonly #bands: QualityBands;

  constructor(tuning: NmeaQualityTuning = NMEA_QUALITY_TUNING) {
    this.tuning = tuning;
    this.#bands = new QualityBands({
      degradedAbove: tuning.degradedAboveHdop,
      degradedClearsAt: tuning.degradedClearsAtHdop,
      unusableAbove: tuning.unusableAboveHdop,
      unusableClearsAt: tuning.unusableClearsAtHdop,
    });
  }

  read(evidence: QualityEvidence | null): UnstatedQuality {
    const { hdop = null, satellites = null, disregardedSatellites = null } = evidence ?? {};
    if (hdop !== null) this.#bands.move(hdop);
    return {
      tier: this.#tier(hdop, satellites),
      basis: basisPhrase(hdop, satellites, disregardedSatellites),
    };
  }

  #tier(hdop: number | null, satellites: number | null): QualityTier {
    const { minimumSatellitesForAFix, minimumSatellitesFor3d } = this.tuning;
    const count = satellites ?? Number.POSITIVE_INFINITY;
    if (count < minimumSatellitesForAFix) return 'unusable';
    const { tier } = this.#bands;
    const isThin = hdop === null || count < minimumSatellitesFor3d;
    return isThin && tier === 'ordinary' ? 'degraded' : tier;
  }
}

export function basisPhrase(
  hdop: number | null,
  satellites: number | null,
  disregarded: number | null = null,
): string {
  const words = [hdop === null ? 'NO HDOP' : `HDOP ${(Math.round(hdop * 10) / 10).toFixed(1)}`];
  if (satellites !== null) words.push(`${Math.round(satellites)} SV`);
  else if (disregarded !== null) words.push(`${disregarded} SV AS SENT`, 'NOT USED');
  return words.join(' · ');
}

/** Some receivers always send 0 satellites; an HDOP beside it shows that there were some. */
export const statedSatellites = (
  hdop: number | null,
  satellites: number | null,
): QualityEvidence =>
  satellites === 0 && hdop !== null
    ? { hdop, satellites: null, disregardedSatellites: 0 }
    : { hdop, satellites };

/** More than send positions over any one connection. */
const MAX_RECEIVERS = 16;

/** Grades the fixes of several receivers, each by what it has lately said itself. */
export class ReceiverGrades<Id> {
  readonly #scales = new Map<Id, { scale: NmeaQualityScale; at: number }>();

  grade(id: Id, evidence: QualityEvidence | null, now: number): UnstatedQuality {
    const known = this.#scales.get(id);
    const { scale } = saidLately(known, now) ?? { scale: new NmeaQualityScale() };
    const hasRoom = known !== undefined || this.#scales.size < MAX_RECEIVERS;
    if (evidence && hasRoom) this.#scales.set(id, { scale, at: now });
    return scale.read(evidence);
  }

  /** Nothing of one connection judges the next. */
  reset(): void {
    this.#scales.clear();
  }
}
