import {
  type NmeaBridge,
  offersAutomatic,
  offersNmea2000,
  offersSignalK,
  readNmeaBridge,
} from '../../../desktop-bridge/desktop-bridge.ts';
import type { NmeaSource } from '../../../instruments/feeds/feed-records.ts';
import { NMEA_FIX_QUALITY_TUNING, NMEA_TICK_MS } from '../../../instruments/nmea/nmea-tuning.ts';
import {
  FIX_QUALITY_TUNING,
  type FixQualityTuning,
} from '../../../instruments/position-fix/fix-quality.ts';
import type { PositionSource } from '../../../instruments/position-fix/position-state.ts';
import type { SignalKServer } from '../../../instruments/signalk/address.ts';
import { hostClass, type PermissionAnswer } from '../../../instruments/signalk/reach.ts';
import { readPreference } from '../../preferences/preference-store.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { browserVoice } from '../words/browser-voice.ts';
import { signalKVoice } from '../words/signalk-voice.ts';
import { fetchedSource } from './fetched-source.ts';
import { followedFeed, isFeedAutomatic } from './followed-feed.ts';
import { GeolocationSource, queryGeolocationPermission } from './geolocation-source.ts';
import { askLocalNetwork } from './page-permission.ts';
import { type SourceWatch, steadySource } from './source-in-force.ts';

/** When the position starts without a press. */
export type PositionLaunch =
  /** Always; the user can't switch it off. */
  | { kind: 'feed' }
  /** At once, if it was on when the chart was last open. */
  | { kind: 'remembered' }
  /** When the browser has the user's consent already, and the user has not switched it off. */
  | { kind: 'permission'; query(): Promise<PermissionAnswer> }
  /** Only when the user presses the button. */
  | { kind: 'press' };

/** Where the chart's position comes from, and all that depends on it. */
export interface PositionSourceDescriptor {
  kind: 'instrument' | 'signalk' | 'browser';
  source: PositionSource;
  /** The Signal K server that the page asks by itself. */
  server?: SignalKServer;
  tuning: FixQualityTuning;
  /** How often the reading is judged anew. */
  tickMs: number;
  /** Which instrument it is now, and how that is spoken of. */
  inForce: SourceWatch;
  /** Keeps that up to date; returns the end of it. */
  follow?(): () => void;
  launch: PositionLaunch;
  /** What gives the position while no instrument is there. */
  standIn?: PositionSourceDescriptor;
}

interface Options {
  bridge?: NmeaBridge | null;
  /** The source that the user chose on this device. */
  source?: NmeaSource | null;
  /** The user leaves the choice to the application. */
  automatic: boolean;
}

/** The choice that holds for as long as the chart's screen does. */
export function readPositionSource(bridge = readNmeaBridge()): PositionSourceDescriptor {
  const source = readPreference(PREFERENCES.positionFeed);
  return positionSourceFor({ bridge, source, automatic: isFeedAutomatic(bridge) });
}

export function positionSourceFor({
  bridge = readNmeaBridge(),
  source = null,
  automatic,
}: Options): PositionSourceDescriptor {
  const inDesktop = bridge !== null;
  if (source?.kind === 'signalk') {
    if (inDesktop && !offersSignalK(bridge)) return browserSourceDescriptor(inDesktop);
    return signalKSourceDescriptor(source, inDesktop);
  }
  if (!bridge) return browserSourceDescriptor(false);
  if (!source)
    return automatic && offersAutomatic(bridge)
      ? instrumentDescriptor(bridge, null)
      : browserSourceDescriptor(true);
  if (source.kind === 'can' && !offersNmea2000(bridge)) return browserSourceDescriptor(true);
  return instrumentDescriptor(bridge, source);
}

function instrumentDescriptor(
  bridge: NmeaBridge,
  chosen: NmeaSource | null,
): PositionSourceDescriptor {
  const feed = followedFeed(bridge, { chosen, isAutomatic: chosen === null });
  return {
    kind: 'instrument',
    source: fetchedSource(async () => {
      const { DesktopFeedSource } = await import('./desktop-feed-source.ts');
      return new DesktopFeedSource({ bridge, inForce: feed, logFailure: console.error });
    }),
    tuning: NMEA_FIX_QUALITY_TUNING,
    tickMs: NMEA_TICK_MS,
    inForce: feed,
    follow: feed.follow,
    launch: { kind: 'feed' },
    standIn: browserSourceDescriptor(true),
  };
}

export const signalKSourceDescriptor = (
  { host, port }: SignalKServer,
  inDesktop: boolean,
): PositionSourceDescriptor => ({
  kind: 'signalk',
  source: fetchedSource(async () => {
    const { createPageSignalKClient } = await import('./page-signalk.ts');
    return createPageSignalKClient({ host, port }, inDesktop);
  }),
  server: { host, port },
  tuning: NMEA_FIX_QUALITY_TUNING,
  tickMs: NMEA_TICK_MS,
  inForce: steadySource(signalKVoice, { kind: 'signalk', host, port }),
  launch: signalKLaunch(host, inDesktop),
});

/** In a browser an address that may be anywhere is only asked for by a press. */
function signalKLaunch(host: string, inDesktop: boolean): PositionLaunch {
  if (inDesktop) return { kind: 'feed' };
  const reached = hostClass(host);
  return reached === 'other'
    ? { kind: 'press' }
    : { kind: 'permission', query: () => askLocalNetwork(reached) };
}

export const browserSourceDescriptor = (remembered = false): PositionSourceDescriptor => ({
  kind: 'browser',
  source: new GeolocationSource(),
  tuning: FIX_QUALITY_TUNING,
  tickMs: 5000,
  inForce: steadySource(browserVoice),
  launch: remembered
    ? { kind: 'remembered' }
    : { kind: 'permission', query: queryGeolocationPermission },
});
