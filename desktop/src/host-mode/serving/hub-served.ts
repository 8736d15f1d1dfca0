import type { HostCourse } from '../commands/hub-course.ts';
import type { HostRecording } from '../commands/hub-recording.ts';
import type { HubIdentity } from '../hub-identity.ts';
import type { HubPairing } from '../pairing/hub-pairing.ts';
import type { HostPositionFeed } from '../position/hub-device-gps.ts';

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
