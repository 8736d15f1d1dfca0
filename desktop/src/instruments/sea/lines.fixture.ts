import {
  classAPosition,
  classBPosition,
  type Report,
  type Station,
} from '../../../../services/instruments/ais-sentences.ts';
import { packetWords } from '../../../../services/instruments/bus-lines.ts';
import { n2kMessage } from '../../../../src/instruments/n2k/n2k-message.fixture.ts';
import type { Dice } from '../../../../src/lib/dice.fixture.ts';
import type { ReadableSource } from '../feeds/feed-for.ts';
import {
  busReceiver,
  onBattery,
  placeOnBus,
  type Receiver,
  sentenceReceivers,
  wayOnBus,
} from './receivers.fixture.ts';
import {
  isBeacon,
  isDark,
  STEP_SECONDS,
  type Vessel,
  VOYAGE_SECONDS,
  type World,
} from './world.fixture.ts';

/** Something plugged into the computer, or into the boat's network. */
export interface Line {
  source: ReadableSource;
  receivers: readonly Receiver[];
  hearsAis: boolean;
  /** The boat's own; "echo" passes on what it sends as if it had heard it, too. */
  transponder: 'none' | 'own' | 'echo';
  isPlugged(second: number): boolean;
  /** Whether the computer notices that it is pulled: a gateway that has lost power says no farewell. */
  saysFarewell: boolean;
  /** What comes over it in the step that begins now. */
  says(second: number, utc: Date): string;
}

/** The reports that other vessels have sent, by MMSI, and when. */
export type Reports = ReadonlyMap<number, readonly number[]>;

interface Outfit {
  lines: Line[];
  reports: Reports;
  /** The user has chosen the one that is read. */
  isPinned: boolean;
}

/** The boat's instruments, and the reports that reach her aerial. */
export function fitOut(dice: Dice, world: World): Outfit {
  const reports = new Map(
    world.vessels.map((vessel) => [
      vessel.station.mmsi,
      heardOf(dice, vessel).filter((at) => !isDark(world, at)),
    ]),
  );
  const count = dice.whole(1, 3);
  const aisAt = dice.whole(0, count - 1);
  const lines = Array.from({ length: count }, (_, index) => {
    const hearsAis = index === aisAt || dice.hits(0.2);
    return lineOf(dice, index, hearsAis, world, reports);
  });
  // The boat's own transponder says where she is also when its aerial hears nobody.
  const deaf = lines.filter((line) => !line.hearsAis);
  const bearer = dice.pick(deaf.length > 0 ? deaf : lines);
  bearer.transponder = dice.pick(['none', 'own', 'own', 'echo']);
  const isPinned = dice.hits(0.2);
  return { lines: isPinned ? [dice.pick(lines)] : lines, reports, isPinned };
}

/** When reports of a vessel arrive: class B seldom sends, and in a busy port many are lost. */
function heardOf(dice: Dice, vessel: Vessel): number[] {
  const { vesselClass, track } = vessel;
  const lost = dice.hits(0.5) ? 0 : dice.between(0.1, 0.5);
  const heard: number[] = [];
  let at = Math.floor(dice.between(0, 10) / STEP_SECONDS) * STEP_SECONDS;
  while (at < VOYAGE_SECONDS) {
    if (!dice.hits(lost)) heard.push(at);
    const { knots } = track(at);
    if (isBeacon(vessel)) at += 60;
    else at += vesselClass === 'B' ? (knots > 2 ? 30 : 180) : knots < 3 ? 180 : knots < 14 ? 10 : 6;
  }
  return heard;
}

function lineOf(
  dice: Dice,
  index: number,
  hearsAis: boolean,
  world: World,
  reports: Reports,
): Line {
  const source = dice.pick<ReadableSource>([
    { kind: 'serial', path: `/dev/ttyUSB${index}`, baud: 38_400 },
    { kind: 'serial', path: `/dev/ttyUSB${index}`, baud: 38_400 },
    { kind: 'tcp', host: '10.0.0.5', port: 10_110 + index },
    { kind: 'tcp', host: '10.0.0.5', port: 10_110 + index, format: 'ydraw' },
    { kind: 'can', interface: `can${index}` },
  ]);
  const count = dice.whole(1, 3);
  const isBus = source.kind === 'can' || ('format' in source && source.format === 'ydraw');
  const made = isBus
    ? Array.from({ length: count }, (_, device) => busReceiver(dice, device + 3))
    : sentenceReceivers(dice, count);
  const receivers = made.map((receiver) => onBattery(world, receiver));
  const reporting = (second: number) =>
    hearsAis
      ? world.vessels.filter(({ station }) => reports.get(station.mmsi)!.includes(second))
      : [];
  return {
    source,
    receivers,
    hearsAis,
    transponder: 'none',
    isPlugged: pluggedIn(dice),
    saysFarewell: source.kind !== 'tcp' || dice.hits(0.5),
    says(second, utc) {
      const own = world.own(second);
      const said = receivers.flatMap((receiver) => receiver.says(second, own, utc));
      const heard = reporting(second).flatMap(({ vesselClass, track, station }) => {
        const report = { station, motion: track(second), second: utc.getUTCSeconds() };
        if (isBus) return busReport(vesselClass, report);
        return vesselClass === 'A' ? classAPosition(report) : classBPosition(report);
      });
      if (this.transponder !== 'none' && second % 30 === 0) {
        const report = { station: OWN_STATION, motion: own, second: utc.getUTCSeconds() };
        for (const isOwn of this.transponder === 'echo' ? [true, false] : [true])
          heard.push(...(isBus ? busReport('B', report, isOwn) : classBPosition(report, isOwn)));
      }
      return [...said, ...heard].map((line) => asWritten(source, line, utc)).join('');
    },
  };
}

export const OWN_STATION: Station = { mmsi: 338_123_456, name: 'OWN BOAT' };

/** A plug is loose, or somebody trips over the cable. */
export function pluggedIn(dice: Dice): Line['isPlugged'] {
  if (dice.hits(0.6)) return () => true;
  const from = dice.between(0, VOYAGE_SECONDS);
  const until = from + dice.between(1, 60);
  return (second) => second < from || second >= until;
}

function busReport(
  vesselClass: 'A' | 'B',
  { station, motion, second }: Report,
  isOwn = false,
): string[] {
  const told = {
    userId: station.mmsi,
    ...placeOnBus(motion.at),
    ...wayOnBus(motion),
    aisTransceiverInformation: isOwn ? 2 : 0,
  };
  const message =
    vesselClass === 'A'
      ? n2kMessage(129038, { ...told, navStatus: station.status ?? 0 }, { source: 43, bytes: 28 })
      : n2kMessage(129039, told, { source: 43, bytes: 27 });
  return packetWords(message, station.mmsi + second);
}

/** As the gateway, the interface or the receiver itself writes it. */
function asWritten(source: ReadableSource, line: string, utc: Date): string {
  if (source.kind === 'can') return `${line.replace(' ', '#').replaceAll(' ', '')}\n`;
  if ('format' in source && source.format)
    return `${utc.toISOString().slice(11, 23)} R ${line}\r\n`;
  return `${line}\r\n`;
}
