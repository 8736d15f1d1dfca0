import { inHostWords } from '../device/host-words.ts';
import type { ClaimOutcome } from './crew-records.ts';
import { INVITE_TOKEN_LENGTH, type InviteKind } from './crew-token.ts';

/** What a page says to whoever was sent a crew invitation or a referral link. */

export const LANDING_WORDS = {
  brand: 'DUDAriva',
  title: 'Someone sent you a DUDAriva link',
  unchecked:
    'This page could look the code up and tell you. But then anybody with a guessed code could learn about anybody’s invitations, so it does not.',
  open: 'Open this link',
  opening: 'Opening…',
  openedFor: (account: string) => `This link opens for ${account}, who is signed in here.`,
  openNote:
    'A crew invitation goes onto your crew page, and nothing about you is recorded until you have read there what it means and said yes. A referral records nothing about you and connects you to nobody.',
  signIn: 'Sign in to open this link',
  signInNote:
    'Either kind needs an account: a crew connection is between two accounts, and a referral is recorded against the account that opens it. We will bring you back here.',
  inApp: 'Open in DUDAriva',
  inAppNote: inHostWords(
    'Only works if DUDAriva is already installed on this device — it opens the app, not a web page. Everything above works in this browser.',
  ),
  byHand: 'Or enter the code by hand',
  byHandNote: 'In DUDAriva, go to Crew and choose to enter a code.',
  copy: 'Copy',
  copied: 'Copied',
  noApp: 'Don’t have DUDAriva?',
  noAppNote:
    'It is a sailing app for iPhone and iPad, built on official charts. Install it, then open this link again — or open it here in the browser, without installing anything.',
  appStore: 'Get it on the App Store',
  about: 'What is DUDAriva?',
  rules:
    'A crew invitation can be used once, by one person, and lapses after two weeks. A referral link can be opened any number of times and does not lapse. Whoever sent it can cancel either. If this link was used, cancelled or has lapsed, opening it says so.',
  openCrew: 'Open your crew',
  again: 'Try again',
} as const;

export const BROKEN_LINK_WORDS = {
  title: 'That invitation link doesn’t look right',
  why: `A crew code is ${INVITE_TOKEN_LENGTH} characters, and this link is missing some of them. That usually means it was cut short between being sent and being opened, as mail and chat apps do to long links.`,
  whatToDo:
    'Ask whoever invited you to send it again, or to read you the code so you can type it into the app directly.',
} as const;

/** A link's own word for what it is. */
export function linkKindSentence(declared: InviteKind | null): string {
  switch (declared) {
    case 'crew':
      return 'The link says that it is an invitation to be recorded as crew in somebody’s logbook, rather than a referral, which would connect you to nobody. That is the link’s own word, and nobody has checked it: opening it settles which.';
    case 'referral':
      return 'The link says that it is a referral, which connects you to nobody and simply passes DUDAriva on, rather than an invitation to be recorded as crew. That is the link’s own word, and nobody has checked it: opening it settles which.';
    default:
      return 'It is one of two things, and the link itself cannot tell which: an invitation to be recorded as crew in somebody’s logbook, or a referral that connects you to nobody and passes DUDAriva on. Opening it says which.';
  }
}

interface OutcomeCopy {
  title: string;
  body: string;
  offersCrewPage: boolean;
}

export function crewClaimOutcomeCopy(outcome: ClaimOutcome): OutcomeCopy {
  const label = 'skipperLabel' in outcome ? outcome.skipperLabel : null;
  switch (outcome.kind) {
    case 'invitation_created':
      return {
        title: label ? `${label} has invited you` : 'The invitation is yours to answer',
        body: 'Nothing is recorded about you yet. Open your crew to read what saying yes would mean, and then decide — it is your answer to give.',
        offersCrewPage: true,
      };
    case 'already_connected':
      return {
        title: label ? `You are already connected to ${label}` : 'You are already connected',
        body: 'This link has already been opened by you. Your crew page has the connection, and whatever you decided about it.',
        offersCrewPage: true,
      };
    case 'own_invite':
      return {
        title: 'This is your own link',
        body: 'You cannot crew for yourself. Send it to whoever you meant it for — opening it yourself has not spent it.',
        offersCrewPage: true,
      };
    default:
      return { ...WITHOUT_CONNECTION[outcome.kind], offersCrewPage: false };
  }
}

const WITHOUT_CONNECTION: Readonly<
  Record<
    Exclude<ClaimOutcome['kind'], 'invitation_created' | 'already_connected' | 'own_invite'>,
    Pick<OutcomeCopy, 'title' | 'body'>
  >
> = {
  referral_recorded: {
    title: 'Thanks — that link was counted',
    body: "This was a referral link rather than a crew invitation, so nobody is asking to record you as crew and nothing about you is stored against anybody's passages.",
  },
  revoked: {
    title: 'That invitation was cancelled',
    body: 'Whoever sent it has withdrawn it. Ask them for a new one if you still want to connect.',
  },
  expired: {
    title: 'That invitation has expired',
    body: 'Crew invitations last two weeks. Ask whoever sent it for a new one — it takes them a moment.',
  },
  already_used: {
    title: 'That invitation has already been used',
    body: 'Each crew invitation works once, for one person. If it was meant for you, ask for a fresh one.',
  },
  unknown: {
    title: 'We could not find that invitation',
    body: 'The code may have been mistyped, or cut short somewhere between being sent and being opened. Ask whoever invited you to send it again, or to read you the code so you can type it in the app.',
  },
  unavailable: {
    title: 'Crew is not available here yet',
    body: 'This site cannot open crew invitations at the moment. Your invitation is unaffected — open it in DUDAriva, or enter the code there by hand.',
  },
  'signed-out': {
    title: 'Your sign-in has ended',
    body: 'Your invitation is unaffected. Sign in again, and you come back to it.',
  },
  unreadable: {
    title: 'We could not check that just now',
    body: 'This is not a statement about your invitation — the request did not get an answer. Your invitation may be perfectly fine. Try again in a moment.',
  },
};
