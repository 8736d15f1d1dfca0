import { bridge } from '../shell/bridge.ts';
import { invoke } from './bridge-invoke.ts';
import { INSTRUMENTS_CHANNELS, NMEA_CHANNELS } from './channels.ts';
import { asTexts } from './page-values.ts';

/** The Instruments window's bridge script. Its page only reads and listens. */
const zavoInstruments = {
  status: () => invoke(NMEA_CHANNELS.status),
  source: () => invoke(NMEA_CHANNELS.source),
  counters: () => invoke(INSTRUMENTS_CHANNELS.counters),
  chartUse: () => invoke(INSTRUMENTS_CHANNELS.chartUse),
  canInterfaces: () => invoke(NMEA_CHANNELS.canInterfaces),
  inventory: () => invoke(NMEA_CHANNELS.inventory),
  subscribe(handler: (event: unknown) => void) {
    const ends = [
      bridge.listen(NMEA_CHANNELS.changed, (status) => handler({ kind: 'status', status })),
      bridge.listen(NMEA_CHANNELS.sentences, (lines) =>
        handler({ kind: 'lines', lines: asTexts(lines) }),
      ),
      bridge.listen(INSTRUMENTS_CHANNELS.chartUseChanged, (use) =>
        handler({ kind: 'chartUse', use }),
      ),
      bridge.listen(NMEA_CHANNELS.inventoryChanged, (inventory) =>
        handler({ kind: 'inventory', inventory }),
      ),
    ];
    return () => {
      for (const end of ends) end();
    };
  },
};
export type ZavoInstruments = typeof zavoInstruments;

bridge.expose('zavoInstruments', zavoInstruments);
