import type { CourseInfo } from '../commands/hub-course.ts';
import type { RecordingView } from '../commands/hub-recording.ts';
import type { HubFix, HubFixReading, UnusableFix } from '../hub-fix.ts';
import { isoTime } from '../iso-time.ts';
import type { HubPositionSource } from '../position/hub-device-gps.ts';
import { SIGNALK_SPEC_VERSION } from './hub-protocol.ts';

/** What is told of the boat, as the values of Signal K. */

export interface PathValue {
  path: string;
  value: unknown;
}

export interface Update {
  source: string;
  at: number;
  values: readonly PathValue[];
}

/** The source name of what this computer says itself, apart from its instruments. */
export const HOST_OWN_SOURCE = 'zavo-hub.0';
export const TRACK_PATH = 'zavo.hub.track.appended';
const QUALITY = 'zavo.navigation.position';

/** A number for each source, the same for as long as the server runs. */
export class SourceNames {
  readonly #numbers = new Map<string, number>();

  nameOf(id: string): string {
    const number = this.#numbers.get(id) ?? this.#numbers.size + 1;
    this.#numbers.set(id, number);
    return `zavo-hub.${number}`;
  }
}

/** Null while there is nothing to tell: a position that can't be served is missing, never empty. */
export function positionUpdate(reading: HubFixReading, names: SourceNames): Update | null {
  if (!reading.fix) {
    const { none } = reading;
    if (none.why !== 'unusable') return null;
    const values = [{ path: `${QUALITY}.quality`, value: 'unusable' }, ...accuracyValues(none)];
    return { source: names.nameOf(none.source.id), at: none.at, values };
  }
  const { fix } = reading;
  const { latitude, longitude, courseOverGroundTrue, speedOverGround, quality, source } = fix;
  const values = [
    { path: 'navigation.position', value: { latitude, longitude } },
    ...known('navigation.courseOverGroundTrue', courseOverGroundTrue),
    ...known('navigation.speedOverGround', speedOverGround),
    { path: `${QUALITY}.quality`, value: quality },
    ...accuracyValues(fix),
    { path: `${QUALITY}.sourceTier`, value: source.tier },
    { path: `${QUALITY}.sourceLabel`, value: source.label },
  ];
  return { source: names.nameOf(source.id), at: fix.at, values };
}

function accuracyValues({
  accuracyM,
  accuracyBasis,
  reportedRadiusM,
  qualityBasis,
}: HubFix | UnusableFix): PathValue[] {
  const isUnstated =
    accuracyM === null && accuracyBasis === 'ios-unstated' && reportedRadiusM !== null;
  return [
    ...known(`${QUALITY}.accuracyM`, accuracyM),
    ...known(`${QUALITY}.accuracyBasis`, accuracyM !== null || isUnstated ? accuracyBasis : null),
    ...known(`${QUALITY}.reportedRadiusM`, isUnstated ? reportedRadiusM : null),
    ...known(`${QUALITY}.qualityBasis`, qualityBasis),
  ];
}

const known = (path: string, value: unknown): PathValue[] =>
  value === null ? [] : [{ path, value }];

export interface HostStateInputs {
  at: number;
  course: { info(): CourseInfo; rev(): string; restoring(): boolean };
  recording: { state(): RecordingView };
  isPickedGps: boolean;
  positionSource: HubPositionSource;
}

export function hostStateUpdate({
  at,
  course,
  recording,
  isPickedGps,
  positionSource,
}: HostStateInputs): Update {
  const values = [
    ...Object.entries(course.info()).map(([name, value]) => ({
      path: `navigation.course.${name}`,
      value,
    })),
    { path: 'zavo.hub.recording', value: recording.state() },
    { path: 'zavo.hub.course.rev', value: course.rev() },
    { path: 'zavo.hub.course.restoring', value: course.restoring() },
    { path: 'zavo.hub.gpsSource', value: { picked: isPickedGps } },
    { path: 'zavo.hub.positionSource', value: positionSource },
  ];
  return { source: HOST_OWN_SOURCE, at, values };
}

export const hello = (self: string, now: number) => ({
  name: 'DUDAriva',
  version: SIGNALK_SPEC_VERSION,
  timestamp: isoTime(now),
  self,
  roles: ['master', 'main'],
});

export const selfDelta = (self: string, { source, at, values }: Update) => ({
  context: self,
  updates: [{ $source: source, timestamp: isoTime(at), values }],
});
