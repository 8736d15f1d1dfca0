import { ggaRefusal, reportedRefusal, rmcRefusals } from '../nmea/fix-refusals.ts';
import type { GgaReading, GstReading, RmcReading } from '../nmea/sentences.ts';
import { basisPhrase } from '../position-fix/quality-scale.ts';
import { angle, clock, position, statedMetres } from './formats.ts';
import type { SentenceLogRow } from './instrument-monitor.ts';
import {
  AIS_WORDS,
  INSTRUMENTS,
  NOT_READ_WORDS,
  REFUSED_REASONS,
  SAID_WORDS,
  VERDICT_WORDS,
} from './instruments-words.ts';
import { type SentenceReading, verdictOf } from './sentence-reading.ts';
import type { LogRowView } from './view-records.ts';

const NONE = '—';

/** One line of the log of sentences. */
export function logRow({ seq, at, raw, talker, formatter, reading }: SentenceLogRow): LogRowView {
  const verdict = verdictOf(reading);
  return {
    seq,
    time: clock(at),
    talker: talker ?? NONE,
    formatter: formatter ?? NONE,
    verdict,
    verdictText: VERDICT_WORDS[verdict],
    detail: detailOf(reading),
    raw,
  };
}

function detailOf(reading: SentenceReading): string {
  switch (reading.kind) {
    case 'RMC':
      return rmcDetail(reading.fields);
    case 'GGA':
      return ggaDetail(reading.fields);
    case 'GST':
      return gstDetail(reading.fields);
    case 'VTG':
      return parts(courseText(reading.fields), speedText(reading.fields));
    case 'heading':
      return INSTRUMENTS.headingRow;
    case 'ais':
      return reading.outcome.kind === 'unread'
        ? `AIS message ${reading.outcome.messageType}; not read by DUDAriva`
        : AIS_WORDS[reading.outcome.kind];
    case 'notRead':
      return NOT_READ_WORDS[reading.family];
    case 'refused':
      return REFUSED_REASONS[reading.reason];
  }
}

function rmcDetail(rmc: RmcReading): string {
  const status = rmc.valid ? 'A' : 'V';
  const told = reportedRefusal(rmcRefusals(rmc).map((refusal) => ({ refusal })))?.refusal;
  if (!told) return parts(status, placeText(rmc), speedText(rmc), courseText(rmc));
  const mode = told.field === 'mode' ? `mode ${told.stated}` : null;
  return parts(status, mode, told.said ? SAID_WORDS[told.said] : INSTRUMENTS.noFix);
}

function ggaDetail(gga: GgaReading): string {
  const refusal = ggaRefusal(gga);
  if (refusal)
    return parts(
      `fix-quality code ${refusal.stated}`,
      refusal.said ? SAID_WORDS[refusal.said] : INSTRUMENTS.noFix,
    );
  return parts(
    gga.quality === null
      ? INSTRUMENTS.noQuality
      : `fix-quality code ${gga.quality} (the device's own)`,
    basisPhrase(gga.hdop, gga.satellites),
    placeText(gga),
  );
}

function gstDetail({ latitudeSigmaM, longitudeSigmaM }: GstReading): string {
  if (latitudeSigmaM === null || longitudeSigmaM === null) return INSTRUMENTS.noErrorFigures;
  return `1σ ${statedMetres(latitudeSigmaM)} m north–south · ${statedMetres(longitudeSigmaM)} m east–west, as stated`;
}

const placeText = ({ latitude, longitude }: Pick<RmcReading, 'latitude' | 'longitude'>): string =>
  latitude === null || longitude === null ? INSTRUMENTS.noPosition : position(latitude, longitude);

const speedText = ({ sogKnots }: Pick<RmcReading, 'sogKnots'>): string =>
  sogKnots === null ? INSTRUMENTS.noSpeed : `SOG ${sogKnots.toFixed(1)} kn`;

const courseText = ({ cogDegreesTrue }: Pick<RmcReading, 'cogDegreesTrue'>): string =>
  cogDegreesTrue === null ? INSTRUMENTS.noCourse : `COG ${angle(cogDegreesTrue)} T`;

const parts = (...texts: readonly (string | null)[]): string => texts.filter(Boolean).join(' · ');
