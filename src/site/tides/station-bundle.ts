/*
 * Decodes the untyped answer about a tide station into typed values, field by field, so that later
 * code needn't check shapes again. Only an unreadable station voids the whole bundle; any other
 * part that can't be read becomes null by itself, and it is left to `judgeTideBasis` to say
 * whether the prediction can do without it. Fields arrive in snake case and leave in camel case.
 */
import {
  asRecord,
  finiteOrNull,
  isFiniteNumber,
  isRecord,
  membersOf,
  oneOf,
  readEach,
  textOrNull,
} from '../../lib/unknown-values.ts';
import type { HarmonicConstant } from './tide-height.ts';

export interface TideStation {
  id: string;
  name: string;
  lat: number;
  lon: number;
  /** "R" has harmonic constants of its own; "S" follows another station. */
  stationType: 'R' | 'S';
  provider: string;
  providerStationId: string;
  region: string | null;
  refStationId: string | null;
  tzCorr: number | null;
  greatLakes: boolean;
  datum: string;
  datumMllw: number | null;
  sourceUpdatedAt: string;
}

/**
 * The numbers may be null one by one; a row is kept as long as it names its reference station.
 */
export interface TideOffsetsRow {
  refStationId: string;
  heightOffHigh: number | null;
  heightOffLow: number | null;
  timeOffHighMin: number | null;
  timeOffLowMin: number | null;
  heightAdjustedType: string | null;
}

/** Metres on the station's own reference, by the datum's name. */
export type DatumMap = Readonly<Record<string, number>>;

/** A tide station with all that predicting it needs. */
export interface TideStationBundle {
  station: TideStation;
  /** How far it is from the position asked about; NaN when the answer doesn't say. */
  distM: number;
  harmonics: readonly HarmonicConstant[] | null;
  offsets: TideOffsetsRow | null;
  refHarmonics: readonly HarmonicConstant[] | null;
  datums: DatumMap | null;
  refDatums: DatumMap | null;
  attribution: string | null;
}

/** Null when the answer names no station that can be read. */
export function readTideBundle(answer: unknown): TideStationBundle | null {
  const fields = membersOf(answer);
  const station = decodeTideStation(fields.station);
  return (
    station && {
      station,
      distM: finiteOrNull(fields.dist_m) ?? Number.NaN,
      harmonics: decodeHarmonics(fields.harmonics),
      offsets: decodeTideOffsets(fields.offsets),
      refHarmonics: decodeHarmonics(fields.ref_harmonics),
      datums: decodeDatums(fields.datums),
      refDatums: decodeDatums(fields.ref_datums),
      attribution: textOrNull(fields.attribution),
    }
  );
}

/**
 * Identity, position and type are required, and the rest falls back to null or a default. Without
 * a `provider_station_id` the id loses its lower-case prefix: `noaa:123` gives `123`, while an id
 * without such a prefix stays whole.
 */
function decodeTideStation(value: unknown): TideStation | null {
  const fields = membersOf(value);
  const id = textOrNull(fields.id);
  const name = textOrNull(fields.name);
  const lat = finiteOrNull(fields.lat);
  const lon = finiteOrNull(fields.lon);
  const stationType = oneOf(['R', 'S'], fields.station_type);
  // Latitude and longitude are compared with null, not tested for truth, because 0 is a real
  // position on the equator or the Greenwich meridian.
  if (id === null || name === null || lat === null || lon === null || !stationType) return null;
  return {
    id,
    name,
    lat,
    lon,
    stationType,
    provider: textOrNull(fields.provider) ?? 'noaa',
    providerStationId: textOrNull(fields.provider_station_id) ?? id.replace(/^[a-z]+:/, ''),
    region: textOrNull(fields.region),
    refStationId: textOrNull(fields.ref_station_id),
    tzCorr: finiteOrNull(fields.tz_corr),
    greatLakes: fields.great_lakes === true,
    datum: textOrNull(fields.datum) ?? 'MLLW',
    datumMllw: finiteOrNull(fields.datum_mllw),
    sourceUpdatedAt: textOrNull(fields.source_updated_at) ?? '',
  };
}

/**
 * A constant needs all four fields. One with an amplitude or phase of 0 is complete and must not
 * be taken for a missing one, hence the comparisons with null.
 */
function decodeHarmonics(value: unknown): HarmonicConstant[] | null {
  const constants = readEach(value, (entry): HarmonicConstant | null => {
    const fields = membersOf(entry);
    const name = textOrNull(fields.name);
    const amplitudeM = finiteOrNull(fields.amplitude_m);
    const phaseUtcDeg = finiteOrNull(fields.phase_utc_deg);
    const speedDph = finiteOrNull(fields.speed_dph);
    return name === null || amplitudeM === null || phaseUtcDeg === null || speedDph === null
      ? null
      : { name, amplitudeM, phaseUtcDeg, speedDph };
  });
  // An empty list becomes null, so that `judgeTideBasis` reports missing constants instead of
  // predicting a flat tide from none.
  return constants.length > 0 ? constants : null;
}

function decodeTideOffsets(value: unknown): TideOffsetsRow | null {
  const fields = asRecord(value);
  const refStationId = textOrNull(fields?.ref_station_id);
  if (!fields || refStationId === null) return null;
  return {
    refStationId,
    heightOffHigh: finiteOrNull(fields.height_off_high),
    heightOffLow: finiteOrNull(fields.height_off_low),
    timeOffHighMin: finiteOrNull(fields.time_off_high_min),
    timeOffLowMin: finiteOrNull(fields.time_off_low_min),
    heightAdjustedType: textOrNull(fields.height_adjusted_type),
  };
}

/**
 * Entries that aren't finite numbers are dropped singly: `{ MSL: 1.2, MHW: null }` keeps MSL. If
 * nothing is left, the result is null.
 */
function decodeDatums(value: unknown): DatumMap | null {
  if (!isRecord(value)) return null;
  const datums = Object.entries(value).filter((entry): entry is [string, number] =>
    isFiniteNumber(entry[1]),
  );
  return datums.length > 0 ? Object.fromEntries(datums) : null;
}
