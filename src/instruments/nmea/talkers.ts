/** What kind of device speaks under an NMEA 0183 talker. */
const TALKER_WORDS: Readonly<Record<string, string>> = {
  GP: 'GPS receiver',
  GN: 'GNSS receiver',
  GL: 'GLONASS receiver',
  GA: 'Galileo receiver',
  GB: 'BeiDou receiver',
  BD: 'BeiDou receiver',
  GQ: 'QZSS receiver',
  AI: 'AIS',
  SD: 'depth sounder',
  HC: 'magnetic compass',
  HE: 'gyrocompass',
  HN: 'gyrocompass',
  II: 'integrated instruments',
  IN: 'integrated navigation',
  WI: 'weather instrument',
  VW: 'speed log',
  YX: 'transducer',
  AG: 'autopilot',
  AP: 'autopilot',
  RA: 'radar',
  EC: 'electronic chart system',
};

export function talkerWords(talker: string): string {
  const letters = talker.toUpperCase();
  return Object.hasOwn(TALKER_WORDS, letters) ? TALKER_WORDS[letters]! : `talker ${letters}`;
}

const SATELLITE_TALKERS: ReadonlySet<string> = new Set([
  'GP',
  'GN',
  'GL',
  'GA',
  'GB',
  'BD',
  'GQ',
  'GI',
]);

/** One satellite receiver may speak under the talkers of all systems that it hears. */
export const receiverOfTalker = (talker: string): string =>
  SATELLITE_TALKERS.has(talker) ? 'GN' : talker;

/** The two letters that name a sentence's talker; proprietary sentences (P…) have none. */
export const talkerOfSentence = (line: string): string | null =>
  /^[$!]([A-OQ-Z][A-Z])/i.exec(line)?.[1]?.toUpperCase() ?? null;
