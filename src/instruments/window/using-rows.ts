import type { NmeaFeedStatus, NmeaSource } from '../feeds/feed-records.ts';
import type { FixCycleRecord } from '../nmea/nmea-fix.ts';
import type { HeardReading } from '../nmea/receiver-words.ts';
import type { FixSample } from '../position-fix/fix-sample.ts';
import { basisPhrase } from '../position-fix/quality-scale.ts';
import { gradeSentence, hasStopped, sentences, unknownRows } from './feed-parts.ts';
import { angle, duration, position, statedMetres, upperFirst } from './formats.ts';
import type { InstrumentSnapshot } from './instrument-monitor.ts';
import { INSTRUMENTS, SAID_WORDS } from './instruments-words.ts';
import { headingsHeard } from './talker-rows.ts';
import type { UsingRow } from './view-records.ts';

interface Input {
  now: number;
  monitor: InstrumentSnapshot;
  status: NmeaFeedStatus | null;
  source: NmeaSource | null;
}

/** The figures in use with the sentence that each came from, or why there are none. */
export function usingRows(input: Input): { note: string; rows: UsingRow[] } {
  const { now, monitor, status, source } = input;
  const { cycle } = monitor;
  const heading = headingRow(monitor, now);
  const nothing = (note: string) => ({ note, rows: [...unknownRows(), heading] });
  if (source?.kind === 'signalk') return nothing(INSTRUMENTS.signalKUsingNote);
  if (!cycle) return nothing(INSTRUMENTS.noCycleYet);
  const age = duration(now - cycle.at);
  const { record, sample } = cycle;
  const isPast = hasStopped(cycle.at, now);
  // Also of an instrument that automatic mode doesn't use because of it.
  if (!isPast && (record.outcome === 'noFix' || !sample)) return nothing(refusalNote(record, age));
  if (status?.kind !== 'open') return nothing(INSTRUMENTS.notConnectedNoFix);
  if (isPast || !sample) return nothing(`No fix for ${age}. Nothing here is current.`);
  return { note: `Latest fix ${age} ago.`, rows: [...fixRows(record, sample), heading] };
}

/** Which field of which sentence says that there is no fix. */
function refusalNote({ refusedBy, refusal, rmc, gga }: FixCycleRecord, age: string): string {
  const by = refusedBy === 'RMC' ? (rmc ?? gga) : gga;
  const clause = `${refusingField(refusedBy, refusal)}, sent as ${talkersOf(by)}, ${age} ago.`;
  return refusal?.said
    ? `${upperFirst(SAID_WORDS[refusal.said])}: ${clause} ${INSTRUMENTS.notAFixNotUsed}`
    : `The receiver says it has no fix: ${clause}`;
}

function refusingField(by: 'RMC' | 'GGA' | null, refusal: FixCycleRecord['refusal']): string {
  if (refusal?.field === 'mode') return `RMC mode indicator ${refusal.stated}`;
  if (refusal?.field === 'quality') return `GGA fix-quality code ${refusal.stated}`;
  return refusal || by === 'RMC' ? 'RMC status V' : 'GGA fix-quality code 0';
}

function fixRows(record: FixCycleRecord, sample: FixSample): UsingRow[] {
  const { speed, course, lent } = record;
  const { rmc, vtg } = lent ?? record;
  const heard = { RMC: rmc, VTG: vtg };
  // As sent: worked back from the fix, a figure could differ from the sentence beside it.
  const knots = speed && heard[speed]?.fields.sogKnots;
  const degrees = course && heard[course]?.fields.cogDegreesTrue;
  const motionSource = (from: 'RMC' | 'VTG' | null, about: string) =>
    from ? `From ${from}, sent as ${talkersOf(heard[from])}. ${about}` : INSTRUMENTS.motionAbsent;
  return [
    {
      label: INSTRUMENTS.positionLabel,
      value: position(sample.latitude, sample.longitude),
      source: positionSource(record),
      tone: 'live',
    },
    {
      label: INSTRUMENTS.speedLabel,
      value: typeof knots === 'number' ? `${knots.toFixed(1)} kn` : INSTRUMENTS.notSent,
      source: motionSource(speed, INSTRUMENTS.motionIsRead),
      tone: speed ? 'live' : 'quiet',
    },
    {
      label: INSTRUMENTS.courseLabel,
      value: typeof degrees === 'number' ? `${angle(degrees)} T` : INSTRUMENTS.notSent,
      source: motionSource(course, INSTRUMENTS.courseIsNotHeading),
      tone: course ? 'live' : 'quiet',
    },
    accuracyRow(record, sample),
  ];
}

function positionSource({ position: from, rmc, gga }: FixCycleRecord): string {
  if (from === 'RMC+GGA')
    return `Latitude and longitude came from different sentences (RMC and GGA), sent as ${talkersOf(rmc, gga)}.`;
  return from === 'RMC'
    ? `From RMC, sent as ${talkersOf(rmc)}.`
    : `From GGA, sent as ${talkersOf(gga)}.`;
}

function accuracyRow({ accuracy, gga, gst }: FixCycleRecord, sample: FixSample): UsingRow {
  const label = INSTRUMENTS.accuracyLabel;
  const { accuracyM, unstated } = sample;
  if (accuracy === 'GST' && accuracyM !== null && gst) {
    const { latitudeSigmaM, longitudeSigmaM } = gst.fields;
    const [north, east] = [latitudeSigmaM ?? 0, longitudeSigmaM ?? 0].map(statedMetres);
    const source = `${INSTRUMENTS.accuracyDerived} GST, sent as ${talkersOf(gst)}, stated ${north} m north–south and ${east} m east–west (1σ).`;
    return { label, value: `±${statedMetres(accuracyM)} m`, source, tone: 'live' };
  }
  const value = INSTRUMENTS.noStatedAccuracy;
  if (!gga) {
    const source = sentences(INSTRUMENTS.accuracyUnstated, INSTRUMENTS.accuracyNoGeometry);
    return { label, value, source, tone: 'caution' };
  }
  const tier = unstated?.tier ?? 'degraded';
  const basis = basisPhrase(gga.fields.hdop, gga.fields.satellites);
  const source = sentences(
    INSTRUMENTS.accuracyUnstated,
    `What GGA, sent as ${talkersOf(gga)}, does report is ${basis}: a geometry figure and a count, neither of them a distance.`,
    gradeSentence(tier),
  );
  return { label, value, source, tone: tier === 'ordinary' ? 'quiet' : 'caution' };
}

function headingRow(monitor: InstrumentSnapshot, now: number): UsingRow {
  const heard = headingsHeard(monitor, now);
  const arriving =
    heard.length > 0 &&
    `${heard.join(', ')} ${heard.length === 1 ? 'is' : 'are'} arriving and not read.`;
  return {
    label: INSTRUMENTS.headingLabel,
    value: INSTRUMENTS.headingNotUsed,
    source: sentences(INSTRUMENTS.headingBody, arriving || null),
    tone: 'quiet',
  };
}

const talkersOf = (...heard: readonly (HeardReading<unknown> | null)[]): string =>
  [...new Set(heard.flatMap((reading) => reading?.talker || []))].join(' and ') || '?';
