/*
 * Holds the texts of the crew page and picks those that depend on a record's state. describeLink
 * turns a connection into a status and a note, drawing on the roster words of the viewer's side.
 * inviteStanding does the same for an invitation at a moment the caller passes in. Both rely on
 * shortDate, which yields null for a time it cannot read, so each has wording that works without a
 * date.
 */
import { parseServerTimestamp } from '../sync/consent-acts.ts';
import {
  type CrewConnection,
  type CrewInviteRecord,
  type CrewSide,
  inviteIsLive,
  linkStatus,
} from './crew-records.ts';
import { INVITE_TOKEN_LENGTH, type InviteKind } from './crew-token.ts';

/** What the crew page says. */

export const SURFACE_WORDS = {
  loading: 'Checking your crew…',
  stale: 'Showing what this device already had — we could not check for changes just now.',
  connectionsUnreadable:
    'We could not check your crew just now. This is not an empty list — it is a list we could not read. Try again in a moment.',
  invitesUnreadable:
    'We could not check your invitations just now. Any you have made are still live; this page simply could not read them.',
  unconfigured: 'Crew is not available on this deployment yet.',
  signedOut: 'You are signed out. Sign in to see your crew.',
  again: 'Try again',
} as const;

/**
 * Keyed by the side the user holds in the link, not by whom the list shows: 'skipper' heads the
 * people this user records, 'crew' the skippers who record this user. The nested Record makes the
 * compiler ask for the full set of words on both sides.
 */
export const ROSTER_WORDS: Readonly<
  Record<
    CrewSide,
    Record<
      | 'heading'
      | 'note'
      | 'empty'
      | 'waiting'
      | 'remove'
      | 'endTitle'
      | 'endText'
      | 'endConfirm'
      | 'endCancel',
      string
    >
  >
> = {
  skipper: {
    heading: 'MY CREW',
    note: 'People you record as crew in your own logbook. They agree first, and they can take it back whenever they like.',
    empty:
      'Nobody yet. Show somebody your code, or send an invitation — they appear here once they agree.',
    waiting: 'WAITING ON THEM',
    remove: 'Remove',
    endTitle: 'Stop recording this person as crew?',
    endText:
      'Every record naming them is deleted from the servers. Their name stays in your own logbook as a plain name, your note of who was aboard. To link them again you need a new invitation.',
    endConfirm: 'Remove and delete records',
    endCancel: 'Keep',
  },
  crew: {
    heading: "CREWS I'M IN",
    note: 'Skippers who record you as crew. You can remove yourself from any of them, which deletes the records naming you.',
    empty:
      "Nobody is recording you as crew. Scan somebody's code, or enter one they sent you, to answer their invitation.",
    waiting: 'WAITING ON YOU',
    remove: 'Remove me',
    endTitle: 'Remove yourself from their logbook?',
    endText:
      'Every record naming you is deleted from the servers, and they cannot record you again without a new invitation. They keep what they typed in their own logbook, on their device.',
    endConfirm: 'Remove me and delete the records',
    endCancel: 'Stay',
  },
};

/**
 * The length comes from the token constant, so the sentence says 16 for as long as tokens have 16
 * symbols.
 */
export const CODE_ENTRY_WORDS = {
  label: 'Enter a code',
  open: 'Open',
  notWhole: `A crew code has ${INVITE_TOKEN_LENGTH} letters and digits. Check it against the one you were sent.`,
} as const;

export const CREW_SIGHT_WORDS = {
  heading: 'WHAT CREW CAN SEE',
  text: 'Recording someone is a note in your logbook, not a way to share it. A crew member cannot see your passages, trackline, position, notes or chart images. They see your name, that you recorded them, how many times and when. They can remove themselves, which deletes those records.',
  totalsGap:
    'VEVErer does not show sailing totals yet, neither theirs nor yours to them. Nothing about your passages has been shared with them, whatever you agreed to. It works in the app.',
} as const;

/**
 * Shown while an acceptance exists only on this device. It has to make plain that answering again
 * is needless and that the inviter sees nothing yet.
 */
const ACCEPTED_HERE_NOTE =
  'You answered on this device, and the server has not been reached yet. Your answer is saved here and will be recorded as soon as there is a connection, so there is no need to answer again. Until then, whoever invited you cannot see it.';

/** How a link stands, and what that means. */
export function describeLink(connection: CrewConnection): { status: string; note: string | null } {
  const { side, acceptedAt } = connection;
  switch (linkStatus(connection)) {
    case 'accepted': {
      // An accepted link without a readable date still counts as accepted and reads plain 'CREW'.
      // With one, upper-casing the whole text also covers the month name that the locale supplies.
      const date = shortDate(acceptedAt);
      return {
        status: date ? `CREW SINCE ${date}`.toUpperCase() : 'CREW',
        note: 'SAILING TOTALS — Your totals are not shown. They are not sharing their totals.',
      };
    }
    // Kept apart from 'accepted' so that the page doesn't claim a crew link the server has not
    // recorded.
    case 'accepted-unconfirmed':
      return { status: 'ACCEPTED HERE — NOT YET RECORDED', note: ACCEPTED_HERE_NOTE };
    // A status without a case of its own ends up here and reads as waiting, so a new one needs its
    // own case if that would be untrue.
    default:
      // Only the skipper gets a note, because the answer lies with the other person; on the crew
      // side the status itself says that it is the user's turn.
      return {
        status: ROSTER_WORDS[side].waiting,
        note:
          side === 'skipper'
            ? 'They have opened your invitation and not answered. Nothing is stored against your passages for them until they do.'
            : null,
      };
  }
}

/**
 * The satisfies clause demands an entry for each invite kind, while as const keeps the exact texts
 * as types. A kind added to INVITE_KINDS therefore fails to compile until it has words here. The
 * two weeks in the crew notes are plain text and must change together with the lifetime that
 * invitations are given.
 */
export const TOKEN_WORDS = {
  crew: {
    heading: 'INVITE SOMEONE',
    notes: [
      'Make a link, then send it however you like. DUDAriva never sends anything for you and never reads your contacts — you pick the app and you press send.',
      'One invitation, for one person, good for two weeks. Whoever opens it decides whether you may record them as crew. Sent it to the wrong person? Cancel it here.',
      'Copy the link and send it however you like. Nothing is sent from here — DUDAriva never messages anybody for you and never reads your contacts.',
    ],
    make: 'MAKE AN INVITATION',
    cancel: 'Cancel this invitation',
  },
  referral: {
    heading: 'SHARE DUDARIVA',
    notes: [
      'A referral link is not an invitation: it connects you to nobody and names nobody. Whoever opens it is not asked to be your crew, is not recorded against your passages and does not show on this page. All it records is that somebody arrived through you.',
      'One link, any number of people, and it does not expire. Unlike a crew invitation it will not lapse on its own — wherever you paste it, it keeps working until you cancel it here.',
      'It earns nothing today — no discount, no free month, no credit. If that changes, it will be said here first.',
    ],
    make: 'MAKE A REFERRAL LINK',
    cancel: 'Cancel this link',
  },
} as const satisfies Record<InviteKind, unknown>;

export const INVITE_WORDS = {
  link: 'COPY LINK',
  code: 'COPY CODE',
  copied: 'COPIED',
  opened: 'OPENED AT LEAST ONCE',
  noReferral: 'No referral link yet. Make one and it stays live until you cancel it.',
} as const;

/** What an invitation or a referral link still does. */
export function inviteStanding(invite: CrewInviteRecord, now: Date): string {
  // The order of these checks decides the answer. Cancelling outranks everything, so an invitation
  // opened and then cancelled reads 'CANCELLED'.
  if (invite.revokedAt !== null) return 'CANCELLED';
  // Comes before the check for opening, since a referral link goes on working after somebody has
  // used it.
  if (invite.kind === 'referral') return 'LIVE — DOES NOT EXPIRE';
  // Comes before the check for expiry: an invitation opened in time keeps reading 'OPENED' after
  // its last day.
  if (invite.claimedAt !== null) return 'OPENED';
  if (!inviteIsLive(invite, now)) return 'EXPIRED';
  // Should the date be unreadable, the trim leaves a bare 'EXPIRES' without a trailing space.
  return `Expires ${shortDate(invite.expiresAt) ?? ''}`.trim().toUpperCase();
}

function shortDate(time: string | null): string | null {
  const ms = parseServerTimestamp(time);
  // Compared with null and not by truthiness, because 0 is a valid time, the start of 1970.
  if (ms === null) return null;
  const parts = { day: 'numeric', month: 'short', year: 'numeric' } as const;
  // An undefined locale means the reader's own, and the day follows the reader's time zone:
  // 2026-05-09T00:00Z is still 8 May west of Greenwich.
  return new Date(ms).toLocaleDateString(undefined, parts);
}

/** Why an action was refused. */
export const REFUSALS = {
  'not-found': 'That connection is not on this device. Reload and try again.',
  'not-yours': 'Only the person being asked can answer an invitation.',
  'already-ended': 'That connection has already ended. A new invitation is a new answer.',
  crewNotMade: 'That invitation was not created. Please try again.',
  referralNotMade: 'That referral link was not created. Please try again.',
  notCancelled: 'That link was not cancelled. Please try again.',
  unconfigured: 'Crew is not available on this deployment yet.',
  'signed-out': 'You are signed out. Sign in and try again.',
  notSaved: 'That did not save. Please try again.',
} as const;
