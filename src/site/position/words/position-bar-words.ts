/*
 * Holds the fixed words of the position bar and turns a feed's settings into the short label of
 * what the bar waits for.
 */
import type { NmeaSource } from '../../../instruments/feeds/feed-records.ts';
import { POSITION_NOT_UPDATING } from './silent-gps-words.ts';

export const POSITION_BAR_WORDS = {
  off: 'POSITION OFF',
  turnOn: 'TURN ON',
  /** The name of that action for those who hear it. */
  turnOnName: 'Turn on position',
  waitingFor: 'WAITING FOR',
  signalK: 'SIGNAL K',
  nmea2000: 'NMEA 2000',
  stale: POSITION_NOT_UPDATING,
} as const;

/** What the bar is waiting for. */
export function feedSourceLabel(source: NmeaSource): string {
  switch (source.kind) {
    case 'tcp':
      return `${source.host}:${source.port}`;
    case 'udp':
      return `${source.host}:${source.port} UDP`;
    case 'serial':
      // Takes what follows the last slash or backslash: '/dev/ttyUSB0' gives 'ttyUSB0', and 'COM4'
      // stays whole. A path that ends in a separator matches nothing and is shown in full.
      return /[^/\\]+$/.exec(source.path)?.[0] ?? source.path;
    case 'signalk':
      return `${POSITION_BAR_WORDS.signalK} ${source.host}:${source.port}`;
    case 'can':
      return `${POSITION_BAR_WORDS.nmea2000} · ${source.interface}`;
  }
}
