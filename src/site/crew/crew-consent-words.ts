/** What somebody agrees to who answers a crew request. New wording takes a new version. */

export const CONSENT_WIRE_NAME = 'crew_link';
export const CONSENT_TEXT_VERSION = 'crew-link/2 terms-2026-08-03 addendum-0.2-draft';

export const UNNAMED = 'A ZAVO user';

/** Nobody has checked the name that somebody gives: it must not pass for a part of this page. */
export const givenNameLine = 'Name they gave, not checked:';

export const inviteEyebrow = 'SOMEONE WANTS TO RECORD YOU AS CREW';

export const inviteTitle = (label: string): string => `${label || UNNAMED} sails with you`;

export const statsParagraph =
  '**The totals are five numbers: how many passages, how far, how long, fastest and average speed.** Not when, not which passages, never where. No dates and no positions are shared, ever.';

export const cannotSeeParagraph =
  '**Beyond those totals they cannot see your passages, your tracklines, your notes or your position.** You cannot see theirs either. Where, when and what they wrote stays theirs.';

/** Pairs of "**" set off what must not be missed. */
export const inviteBodyParagraphs = (label: string): string[] => [
  `${label || 'This person'} keeps a logbook of the passages they sail. They want to record that you were aboard some of them.`,
  '**Saying yes lets them store your name and your ZAVO account against those passages**, and shows the two of you each other’s sailing totals.',
  statsParagraph,
  cannotSeeParagraph,
  'You can take your answer back at any time. Every record naming you is then deleted from the servers, your totals stop being shown, and they keep only what they typed in their own logbook.',
];

export const ANSWER_WORDS = {
  accept: 'YES, RECORD ME AS CREW',
  decline: 'NO',
  declineTitle: 'Say no to this?',
  declineText:
    'They will not be able to record you as crew. Nothing about you is stored against their passages. You can be asked again with a new invitation.',
  declineConfirm: 'Say no',
  declineCancel: 'Go back',
} as const;
