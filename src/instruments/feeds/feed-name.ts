import type { NmeaSource } from './feed-records.ts';
import { GATEWAY_FORMAT_SHORT } from './nmea-words.ts';

/** A source in one line. */
export function feedName(source: NmeaSource): string {
  switch (source.kind) {
    case 'serial':
      return `${source.path} · ${source.baud} baud${gatewayPart(source)}`;
    case 'can':
      return `NMEA 2000 · ${source.interface}`;
    case 'udp':
      return `${source.host} : ${source.port} · UDP${gatewayPart(source)}`;
    case 'tcp':
      return `${source.host} : ${source.port}${gatewayPart(source)}`;
    case 'signalk':
      return `${source.host} : ${source.port}`;
  }
}

export const gatewayPart = ({
  format,
}: Pick<Extract<NmeaSource, { kind: 'tcp' }>, 'format'>): string =>
  format ? ` · NMEA 2000 · ${GATEWAY_FORMAT_SHORT[format]}` : '';
