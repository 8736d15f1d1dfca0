import {
  DEFAULT_NMEA_BAUD,
  type GatewayFormat,
  type NmeaSource,
  type NmeaSourceKind,
} from '../../instruments/feeds/feed-records.ts';
import type { SignalKServer } from '../../instruments/signalk/address.ts';

export type FeedKind = 'automatic' | NmeaSourceKind;

/** What stands in the fields, before it is a source. A change of kind keeps it. */
export interface FeedDraft {
  /** The id of the gateway model that was chosen to fill them. */
  preset: string;
  host: string;
  port: string;
  udpHost: string;
  udpPort: string;
  path: string;
  baud: number;
  interface: string;
  /** How a gateway writes; null for plain NMEA 0183. */
  format: GatewayFormat | null;
}

export const EMPTY_DRAFT: FeedDraft = {
  preset: '',
  host: '',
  port: '',
  udpHost: '',
  udpPort: '',
  path: '',
  interface: '',
  baud: DEFAULT_NMEA_BAUD,
  format: null,
};

/** The fields that a source fills. */
export function draftOf(source: NmeaSource): Partial<FeedDraft> {
  switch (source.kind) {
    case 'tcp':
      return { host: source.host, port: String(source.port), format: source.format ?? null };
    case 'udp':
      return { udpHost: source.host, udpPort: String(source.port), format: source.format ?? null };
    case 'serial':
      return { path: source.path, baud: source.baud, format: source.format ?? null };
    case 'can':
      return { interface: source.interface };
    case 'signalk':
      return {};
  }
}

/** The source that the fields name, right or wrong: the core process judges it. */
export function sourceOf(kind: Exclude<FeedKind, 'automatic' | 'signalk'>, draft: FeedDraft) {
  const format = draft.format ? { format: draft.format } : {};
  switch (kind) {
    case 'serial':
      return { kind, path: draft.path, baud: draft.baud, ...format };
    case 'can':
      return { kind, interface: draft.interface };
    case 'udp':
      return { kind, host: draft.udpHost, port: Number(draft.udpPort), ...format };
    case 'tcp':
      return { kind, host: draft.host, port: Number(draft.port), ...format };
  }
}

export const signalKServerOf = (source: NmeaSource | null): SignalKServer | null =>
  source?.kind === 'signalk' ? { host: source.host, port: source.port } : null;
