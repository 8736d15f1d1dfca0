/*
 * Gives the Instruments page its requests and a single subscription. The pushes of several
 * channels are wrapped as one tagged event type and leave through one emitter, so a listener tells
 * them apart by `kind` and ends them all with one call. Listening on the channels starts when the
 * script loads, before the page can subscribe.
 */
import {
  INSTRUMENTS_CHANNELS,
  type INSTRUMENTS_PUSHES,
  NMEA_CHANNELS,
  type PushValue,
} from '../../../src/desktop-bridge/channels.ts';
import { bridge } from '../../shell/bridge.ts';
import { Emitter } from '../../shell/events.ts';
import { ask, hear, operationsOf } from './bridge-invoke.ts';

export type InstrumentsEvent =
  | { kind: 'status'; status: unknown }
  | { kind: 'lines'; lines: string[] }
  | { kind: 'chartUse'; use: PushValue<typeof INSTRUMENTS_CHANNELS.chartUseChanged> }
  | { kind: 'inventory'; inventory: unknown };

const news = new Emitter<{ any: InstrumentsEvent }>();

hear<keyof typeof INSTRUMENTS_PUSHES>({
  [NMEA_CHANNELS.changed]: (status) => news.emit('any', { kind: 'status', status }),
  [NMEA_CHANNELS.sentences]: (lines) => news.emit('any', { kind: 'lines', lines }),
  [NMEA_CHANNELS.inventoryChanged]: (inventory) =>
    news.emit('any', { kind: 'inventory', inventory }),
  // `use` can be null, and is passed on as an event like the others.
  [INSTRUMENTS_CHANNELS.chartUseChanged]: (use) => news.emit('any', { kind: 'chartUse', use }),
});

/** The Instruments window's bridge. Its page only reads and listens. */
const zavoInstruments = {
  status: ask(NMEA_CHANNELS.status),
  source: ask(NMEA_CHANNELS.source),
  ...operationsOf(INSTRUMENTS_CHANNELS),
  canInterfaces: ask(NMEA_CHANNELS.canInterfaces),
  inventory: ask(NMEA_CHANNELS.inventory),
  subscribe: (handler: (event: InstrumentsEvent) => void) => news.on('any', handler),
};
/**
 * Derived from the object, so the page's type follows each change to it.
 */
export type ZavoInstruments = typeof zavoInstruments;

bridge.expose('zavoInstruments', zavoInstruments);
