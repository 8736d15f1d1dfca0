import type { AisReport } from '../../../src/site/veverer/ais/ais-report.ts';
import { createVdmReader } from '../../../src/site/veverer/ais/vdm-reader.ts';
import { NMEA_GATEWAY_FORMATS } from '../../../src/site/veverer/instruments/feed-records.ts';
import type { FixSample } from '../../../src/site/veverer/position/fix-sample.ts';
import { CanBusMonitor } from '../../../src/site/veverer/position/n2k/bus-monitor.ts';
import {
  createAisReader,
  createOwnShipReader,
} from '../../../src/site/veverer/position/n2k/runtime.ts';
import { InstrumentMonitor } from '../../../src/site/veverer/position/nmea/instrument-monitor.ts';
import { NmeaFixAssembler } from '../../../src/site/veverer/position/nmea/nmea-fix.ts';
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
