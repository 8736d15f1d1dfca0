import { SWITCH_REASONS, type SwitchReason } from '../../../instruments/feeds/feed-records.ts';
import { oneOf } from '../../../lib/unknown-values.ts';

/** What the chart says when the instrument that gives the position changes, stops or is doubted. */
export const AUTOMATIC_SWITCH_WORDS = {
  inUse: (label: string) => `IN USE: ${label.toUpperCase()} — CHOSEN BY DUDARIVA`,
  switchedRow: 'POSITION SOURCE CHANGED',
  switchedSaid: (label: string, fromLabel: string, why: string) =>
    `Position now from the ${label}. The ${fromLabel} ${switchReason(why)}.`,
  lostRow: 'POSITION SOURCE STOPPED — NO OTHER INSTRUMENT IS SENDING A POSITION',
  lostSaid: (fromLabel: string, why: string) =>
    `The ${fromLabel} ${switchReason(why)}, and no other instrument is sending a position.`,
  /** The loss of a feed that the user chose himself. */
  chosenLostRow: 'POSITION SOURCE STOPPED — THE FEED YOU CHOSE IS NOT SENDING',
  chosenLostSaid: (fromLabel: string) =>
    `The ${fromLabel} you chose stopped sending. DUDAriva reads only that feed, and keeps trying it.`,
  /** A phone gives the position because the chart's own source doesn't. */
  replacedRow: (phone: string) => `NO POSITION FROM THE FEED · SHOWING ${phone.toUpperCase()}`,
  replacedSaid: (phone: string) =>
    `The boat's own feed gives no position that can be used. The one on the chart comes from ${phone}.`,
  /** `distance` comes in capitals. */
  disagreeRow: (distance: string) => `TWO POSITION SOURCES DISAGREE BY ${distance}`,
  disagreeSaid: (distance: string, label: string, otherLabel: string) =>
    `Two position sources disagree by ${distance}. The one in use is the ${label}; the other is the ${otherLabel}. ZAVO cannot tell which is right — check which is yours.`,
} as const;

/** The computer among the instruments. */
export const COMPUTER_LABEL = "computer's own location";

const SWITCH_REASON_WORDS: Readonly<Record<SwitchReason, string>> = {
  stopped: 'stopped sending a position',
  noFix: 'said it has no position of its own',
  held: 'sent a position too far from its last one to be believed',
  unusable: 'sent a position too coarse to use',
  better: 'was put aside for an instrument plugged into this computer, or one stating a better fix',
};

function switchReason(why: string): string {
  const known = oneOf(SWITCH_REASONS, why);
  return known ? SWITCH_REASON_WORDS[known] : 'stopped being used';
}
