import type { CanInterfaceInfo } from '../feeds/feed-records.ts';
import { INSTRUMENTS_N2K } from './bus-words.ts';
import type { ViewLine, ViewTone } from './view-records.ts';

/** Bits a second on every NMEA 2000 network. */
export const NMEA2000_BITRATE = 250_000;

/** As the computer has it set up; null when it has none of that name, "unknown" when not read. */
export type ReportedInterface = CanInterfaceInfo | null | 'unknown';

/** What is known of the interface that the network is read through. */
export function interfaceLines(name: string, reported: ReportedInterface): ViewLine[] {
  const info = reported === 'unknown' ? null : reported;
  return [
    {
      label: INSTRUMENTS_N2K.interfaceLabel,
      text: info?.virtual ? `${name} · ${INSTRUMENTS_N2K.virtual}` : name,
      tone: 'live',
    },
    { label: INSTRUMENTS_N2K.linkLabel, ...setTo(info) },
    ...(info && !info.virtual && (info.state || info.errors)
      ? [{ label: INSTRUMENTS_N2K.controllerLabel, ...controller(info) }]
      : []),
  ];
}

function setTo(info: CanInterfaceInfo | null): Omit<ViewLine, 'label'> {
  if (!info) return { text: INSTRUMENTS_N2K.interfaceUnknown, tone: 'quiet' };
  const state = info.up ? INSTRUMENTS_N2K.up : INSTRUMENTS_N2K.down;
  if (info.virtual) return { text: state, tone: info.up ? 'quiet' : 'alarm' };
  const { bitrate, mode } = info;
  const isWrong = !info.up || (bitrate !== null && bitrate !== NMEA2000_BITRATE);
  const modeWord = mode ? INSTRUMENTS_N2K[mode] : INSTRUMENTS_N2K.modeUnreadable;
  return {
    text: [state, bitrateText(bitrate), modeWord].join(' · '),
    tone: isWrong ? 'alarm' : 'quiet',
  };
}

function bitrateText(bitrate: number | null): string {
  if (bitrate === null) return INSTRUMENTS_N2K.bitrateUnreadable;
  return bitrate === NMEA2000_BITRATE
    ? '250 000 BIT/S'
    : `${bitrate} BIT/S · ${INSTRUMENTS_N2K.notNmea2000Rate}`;
}

const CONTROLLER_TONES: ReadonlyMap<string | null, ViewTone> = new Map([
  ['BUS-OFF', 'alarm'],
  ['ERROR-PASSIVE', 'alarm'],
  ['ERROR-WARNING', 'caution'],
]);

const controller = ({ state, errors }: CanInterfaceInfo): Omit<ViewLine, 'label'> => ({
  text: [
    state ?? INSTRUMENTS_N2K.interfaceUnknown,
    ...(errors ? [`ERRORS TX ${errors.tx} · RX ${errors.rx}`] : []),
  ].join(' · '),
  tone: CONTROLLER_TONES.get(state) ?? 'quiet',
});
