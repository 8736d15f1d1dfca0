import { readVdm, type VdmAssembler } from '../ais/ais-armour.ts';
import { decodeAisMessage } from '../ais/ais-messages.ts';
import type { AisReport } from '../ais/ais-report.ts';
import { AIS_FORMATTERS, HEADING_FORMATTERS } from '../feeds/instrument-kinds.ts';
import {
  type GgaReading,
  type GstReading,
  type NmeaSentence,
  type RmcReading,
  readGga,
  readGst,
  readRmc,
  readVtg,
  type SentenceRefusal,
  type VtgReading,
} from '../nmea/sentences.ts';

/** What is made of one line. */
export type SentenceReading =
  | { kind: 'RMC'; fields: RmcReading }
  | { kind: 'GGA'; fields: GgaReading }
  | { kind: 'GST'; fields: GstReading }
  | { kind: 'VTG'; fields: VtgReading }
  | { kind: 'heading' }
  | { kind: 'ais'; outcome: AisLineOutcome }
  | { kind: 'notRead'; family: 'proprietary' | 'ais' | 'other' }
  | { kind: 'refused'; reason: SentenceRefusal };

export type AisLineOutcome =
  | { kind: AisReport['kind'] }
  /** A part of a message of which more is to come. */
  | { kind: 'fragment' }
  | { kind: 'ownShip' }
  | { kind: 'unread'; messageType: number }
  | { kind: 'unusable' };

export const READING_VERDICTS = ['read', 'ais', 'heading', 'notRead', 'refused'] as const;
export type ReadingVerdict = (typeof READING_VERDICTS)[number];

export function verdictOf(reading: SentenceReading): ReadingVerdict {
  switch (reading.kind) {
    case 'heading':
    case 'notRead':
    case 'refused':
      return reading.kind;
    case 'ais':
      return ['ownShip', 'unread', 'unusable'].includes(reading.outcome.kind) ? 'notRead' : 'ais';
    default:
      return 'read';
  }
}

/** Makers' own sentences begin with P and the maker's three letters, whatever follows them. */
export const isProprietary = ({ talker }: Pick<NmeaSentence, 'talker'>): boolean =>
  talker.startsWith('P');

/** `messages` joins the parts of the AIS messages of the same feed. */
export function readingOf(
  sentence: NmeaSentence,
  line: string,
  messages: VdmAssembler,
): SentenceReading {
  if (isProprietary(sentence)) return { kind: 'notRead', family: 'proprietary' };
  if (isOneOf(AIS_FORMATTERS, sentence.formatter))
    return { kind: 'ais', outcome: aisOutcomeOf(sentence, messages) };
  if (isOneOf(HEADING_FORMATTERS, sentence.formatter)) return { kind: 'heading' };
  const rmc = readRmc(sentence);
  if (rmc) return { kind: 'RMC', fields: rmc };
  const gga = readGga(sentence);
  if (gga) return { kind: 'GGA', fields: gga };
  const gst = readGst(sentence);
  if (gst) return { kind: 'GST', fields: gst };
  const vtg = readVtg(sentence);
  if (vtg) return { kind: 'VTG', fields: vtg };
  return { kind: 'notRead', family: line.trimStart().startsWith('!') ? 'ais' : 'other' };
}

function aisOutcomeOf(sentence: NmeaSentence, messages: VdmAssembler): AisLineOutcome {
  const fragment = readVdm(sentence);
  if (!fragment) return { kind: 'unusable' };
  if (fragment.formatter === 'VDO') return { kind: 'ownShip' };
  const assembly = messages.accept(fragment);
  if (assembly.kind === 'pending') return { kind: 'fragment' };
  if (assembly.kind === 'dropped') return { kind: 'unusable' };
  const decoded = decodeAisMessage(assembly.bits);
  if (decoded.ok) return { kind: decoded.report.kind };
  return decoded.reason.kind === 'unread' ? decoded.reason : { kind: 'unusable' };
}

const isOneOf = (formatters: readonly string[], formatter: string): boolean =>
  formatters.includes(formatter);
