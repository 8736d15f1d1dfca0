import type { HostCourse } from './hub-course.ts';
import type { HostPositionFeed } from './hub-device-gps.ts';
import type { HubIdentity } from './hub-identity.ts';
import type { HubPairing } from './hub-pairing.ts';
import type { HostRecording } from './hub-recording.ts';

/** What the boat's server has to offer. */
export interface HubServed {
  identity: HubIdentity;
  feed: HostPositionFeed;
  pairing: HubPairing;
  course: HostCourse;
  recording: HostRecording;
  /** The version of the application. */
  hubVersion: string;
}
