import type { AisReport } from '../../../src/instruments/ais/ais-report.ts';
import { createVdmReader } from '../../../src/instruments/ais/vdm-reader.ts';
import { NMEA_GATEWAY_FORMATS } from '../../../src/instruments/feeds/feed-records.ts';
import {
  createAisReader,
  createOwnShipReader,
} from '../../../src/instruments/feeds/n2k-readers.ts';
import { NmeaFixAssembler } from '../../../src/instruments/nmea/nmea-fix.ts';
import type { FixSample } from '../../../src/instruments/position-fix/fix-sample.ts';
import { CanBusMonitor } from '../../../src/instruments/window/bus-monitor.ts';
import { InstrumentMonitor } from '../../../src/instruments/window/instrument-monitor.ts';
import { framerFor } from './framing/feed-framer.ts';

/** Everything that reads lines of instruments, reading the same ones. */
export function everyReader(now: () => number) {
  const framers = [undefined, ...NMEA_GATEWAY_FORMATS].map((format) => framerFor(format, now));
  const positions = [new NmeaFixAssembler({ now }), createOwnShipReader({ now })];
  const targets = [createVdmReader({ now }), createAisReader({ now })];
  const monitors = [new InstrumentMonitor({ now }), new CanBusMonitor({ now })];
  return {
    /** The lines that the feeds of every kind make of the text. */
    frame: (text: string): string[] => framers.flatMap((framer) => framer.push(text)),
    /** The fixes and reports that a line gives. */
    read(line: string): (FixSample | AisReport)[] {
      for (const monitor of monitors) monitor.accept([line]);
      const fixes = positions.map((reader) => reader.accept(line));
      const reports = targets.map((reader) => reader.accept(line));
      return [
        ...fixes.flatMap((outcome) => (outcome.kind === 'fix' ? outcome.sample : [])),
        ...reports.flatMap((outcome) => (outcome?.kind === 'report' ? outcome.report : [])),
      ];
    },
    snapshots: () => monitors.map((monitor) => monitor.snapshot()),
  };
}
