import {
  asRecord,
  isFilledText,
  listOf,
  membersOf,
  readEach,
  textOrNull,
} from '../../lib/unknown-values.ts';
import { parseVtec, type VtecEntry } from './vtec.ts';

/** Words that are shown as they were issued, with who issued them. */
export interface AttributedText {
  text: string;
  /** Empty when the message names no sender. */
  attributedTo: string;
}

/** One warning, watch or advisory as it was issued. */
export interface NwsHazard {
  id: string;
  event: AttributedText;
  headline: AttributedText | null;
  details: AttributedText | null;
  instruction: AttributedText | null;
  messageType: string | null;
  sent: number | null;
  onset: number | null;
  /** When the hazard ends. */
  ends: number | null;
  /** Until when the message counts; one that still holds is sent anew before that. */
  expires: number | null;
  code: VtecEntry | null;
  /** Whether the warning tells where a storm is heading. */
  hasMotion: boolean;
}

export interface AlertsAnswer {
  hazards: readonly NwsHazard[];
  /** When the service last looked through its alerts. */
  updated: number | null;
}

/** An answer without a list holds no alerts. */
export const parseNwsAlerts = (answer: unknown): AlertsAnswer => ({
  hazards: readEach(membersOf(answer).features, readHazard),
  updated: timeOf(membersOf(answer).updated),
});

/** Only what is meant in earnest: tests and exercises are left out. */
function readHazard(feature: unknown): NwsHazard | null {
  const alert = asRecord(membersOf(feature).properties);
  const status = textOrNull(alert?.status);
  if (!alert || (status !== null && status.toLowerCase() !== 'actual')) return null;
  const attributedTo = isFilledText(alert.senderName) ? alert.senderName : '';
  const quote = (value: unknown): AttributedText | null =>
    isFilledText(value) ? { text: value, attributedTo } : null;
  const event = quote(alert.event);
  if (!event) return null;
  const { VTEC, eventMotionDescription } = membersOf(alert.parameters);
  return {
    id: textOrNull(alert.id) ?? textOrNull(membersOf(feature).id) ?? `${event.text}${alert.sent}`,
    event,
    headline: quote(alert.headline),
    details: quote(alert.description),
    instruction: quote(alert.instruction),
    messageType: textOrNull(alert.messageType),
    sent: timeOf(alert.sent),
    onset: timeOf(alert.onset) ?? timeOf(alert.effective),
    ends: timeOf(alert.ends),
    expires: timeOf(alert.expires),
    code: standingCode(parseVtec(listOf(VTEC).join('\n'))),
    hasMotion: listOf(eventMotionDescription).some(isFilledText),
  };
}

export const isWithdrawing = ({ action }: VtecEntry): boolean =>
  action === 'CAN' || action === 'UPG';

/** A message that ends one event and begins another is about the one that stands. */
const standingCode = (codes: readonly VtecEntry[]): VtecEntry | null =>
  codes.find((code) => !isWithdrawing(code) && code.action !== 'EXP') ?? codes[0] ?? null;

function timeOf(value: unknown): number | null {
  const time = Date.parse(textOrNull(value) ?? '');
  return Number.isNaN(time) ? null : time;
}
