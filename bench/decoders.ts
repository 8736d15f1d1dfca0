/*
 * Measures how fast the instrument readers take in lines, and how much memory they hold on to
 * after ten million. `passage` plays a scenario second by second into a list, which `rate` repeats
 * to a reader until about a million lines have gone in. `keptOfTenMillion` compares the heap
 * before and after a long run with garbled lines, under a clock moved by hand.
 */
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { everyReader } from '../desktop/src/instruments/every-reader.fixture.ts';
import { framerFor } from '../desktop/src/instruments/framing/feed-framer.ts';
import { garbledLines } from '../desktop/src/instruments/garbled-lines.fixture.ts';
import { SCENARIOS, type Scenario } from '../services/instruments/scenarios.ts';
import { createVdmReader } from '../src/instruments/ais/vdm-reader.ts';
import { createOwnShipReader } from '../src/instruments/feeds/n2k-readers.ts';
import { NmeaFixAssembler } from '../src/instruments/nmea/nmea-fix.ts';
import { type Figure, medianMs } from './measure.ts';

const LINES = 1_000_000;
const PASSAGE_SECONDS = 1200;

/** How many lines of instruments one core reads in a second, and what stays of ten million. */
export default async function (): Promise<Figure[]> {
  // Framing is done here, ahead of the timing, so the rate for the bus is that of the reader
  // alone.
  const bus = passage(SCENARIOS.bus).flatMap((line) => framerFor('ydraw').push(`${line}\n`));
  const ais = passage(SCENARIOS.traffic).filter((line) => line.startsWith('!'));
  return [
    await rate('nmea-0183-lines', passage(SCENARIOS.passage), () => new NmeaFixAssembler()),
    await rate('ais-lines', ais, createVdmReader),
    await rate('nmea-2000-frames', bus, createOwnShipReader),
    keptOfTenMillion(),
  ];
}

const passage = ({ heard }: Scenario): string[] =>
  Array.from({ length: PASSAGE_SECONDS }, (_, second) =>
    heard(second, new Date(second * 1000)),
  ).flat();

async function rate(
  name: string,
  lines: readonly string[],
  newReader: () => { accept(line: string): unknown },
): Promise<Figure> {
  // Whole rounds only: 300,000 lines are read 4 times. The rate uses the real total, so 1,200,000
  // lines in 600 ms are 2,000,000 a second.
  const rounds = Math.ceil(LINES / lines.length);
  const ms = await medianMs(() => {
    // A new reader for each timing, so none starts with what an earlier one has kept.
    const reader = newReader();
    for (let round = 0; round < rounds; round++) for (const line of lines) reader.accept(line);
  });
  return { name, value: (rounds * lines.length * 1000) / ms, unit: 'a second' };
}

/** Every tenth line is garbled in a way of its own. One that throws ends the bench. */
function keptOfTenMillion(): Figure {
  let now = 0;
  const { frame, read } = everyReader(() => now);
  const garbled = garbledLines(1);
  const known = Array.from({ length: 100_000 }, () => garbled.next().value);
  // The known lines are read once before the first measurement, so what the readers keep of them
  // isn't taken for growth.
  for (const line of known) read(line);
  const before = heapBytes();
  for (let count = 0; count < 10 * LINES; count++) {
    // Two milliseconds a line make 20,000 seconds in all, so anything kept by age has over five
    // hours to expire.
    now += 2;
    if (count % 10 > 0) read(known[count % known.length]!);
    else for (const line of frame(`${garbled.next().value}\n`)) read(line);
  }
  // The readers are still in use, or what they keep would be gone.
  read('');
  return { name: 'kept-of-ten-million-lines', value: (heapBytes() - before) / 1e6, unit: 'MB' };
}

function heapBytes(): number {
  // The collector is hidden by default. The flag affects contexts made after it is set, so `gc` is
  // fetched from a new one.
  setFlagsFromString('--expose-gc');
  runInNewContext('gc')();
  return process.memoryUsage().heapUsed;
}
