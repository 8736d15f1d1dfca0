import {
  type DesktopPlatform,
  readDesktopPlatform,
} from '../../../desktop-bridge/desktop-bridge.ts';
import type { AccountUser } from '../../auth/session-reach.ts';
import { registryClient } from '../../device/host-words.ts';
import type { ProviderError } from './provider-error.ts';
import type { AddressCode } from './use-address-code.ts';

export const nameOfAccount = ({ email, id }: AccountUser): string => email || id;

export const AUTH_WORDS = {
  chooserTitle: 'Do you have an account?',
  haveAccount: 'Yes — sign in',
  needAccount: 'No — create an account',
  createdTitle: 'Account created',
  createdBody: (address: string) =>
    `We sent a confirmation link to ${address || 'the address you entered'}. Open it to confirm the address, then sign in here with the password you just chose.`,
  createdSpamNote: 'Nothing arrives in a minute or two? Look in the junk or spam folder.',
  createdAct: 'Go to sign in',
  createdWrongAddress: 'I used the wrong email — start again',
  /** Shown to everybody, so that the page never tells who has an account. */
  knownAddress: {
    before: 'An address that already has an account gets no letter: ',
    signIn: 'sign in',
    between: ' or ',
    reset: 'reset the password',
    after: '.',
  },
  sendLinkAgain: 'Send the link again',
  linkSentAgain: (address: string) =>
    `We sent a new link to ${address}. Open it to confirm the address.`,
  revealPassword: 'Show password',
  hidePassword: 'Hide password',
} as const;

export const PROVIDER_FAILURES: Readonly<Record<ProviderError['code'], string>> = {
  access_denied: 'The sign-in was cancelled.',
  otp_expired: 'That link has expired. Each link works once: sign in, or ask for a new one there.',
  user_banned: 'This account is closed to sign-ins.',
  provider_email_needs_verification:
    'The provider has not confirmed your e-mail address yet. Look for its letter, then sign in again.',
  signup_disabled: 'Sign-ups are not open yet.',
  other: 'The provider did not return a sign-in.',
};

/** Why the link of a reset letter leads to no new password. */
export const RESET_FAILURES: Readonly<Record<Exclude<AddressCode, 'checking' | 'none'>, string>> = {
  foreign: 'This reset link works only in the browser that asked for it.',
  /** The backend's client gives up its half of the link with the first try. */
  unanswered:
    'Ask for a new link once there is a connection: this one could not be checked, and cannot be used again.',
  refused: 'This reset link is invalid or has expired.',
};

export const CONFIRMED_ELSEWHERE = {
  title: 'Email confirmed',
  before: 'Your address is confirmed. ',
  act: 'Sign in here',
  after: ', or go on where you signed up.',
  /** Whoever comes from a provider a second time brings such a code, too. */
  signedInTitle: 'You are signed in',
  signedIn: (account: string) =>
    `Here, ${account} is signed in. If a letter brought you here, its address is confirmed: go on where you signed up.`,
} as const;

/** Asked before an e-mail's link is redeemed: it may come from anybody, for any account. */
export const EMAIL_LINK_WORDS = {
  title: 'Sign in with this link?',
  text: 'It signs you in on this device, to the account that the e-mail was sent to. Go on only if you asked for that e-mail yourself.',
  act: 'Sign in',
  refuse: 'I did not ask for it',
  signedInTitle: 'Use this link?',
  signedInAs: (account: string) => `You are signed in as ${account}.`,
  signedInText:
    'This link may belong to another account. If you use it, this device goes over to that account, and what you save from then on is kept there. Use it only if you asked for the e-mail yourself.',
  stay: 'Stay signed in',
  useAnyway: 'Use the link',
} as const;

/** A browser may ask for the camera on the provider's page, which worries people who only sign in. */
export const GOOGLE_CAMERA_NOTES: Partial<Record<DesktopPlatform, string>> = {
  linux:
    'Google sign-in opens in your browser, and this computer may then ask whether an app can use the camera. Sign-in does not need it — Deny is fine.',
};

export interface HostAuthFlags {
  /** Signing in begins with the question whether there is an account. */
  opensOnChooser: boolean;
  /** A created account gets a panel of its own. */
  createdScreen: boolean;
  revealPassword: boolean;
  googleNote?: string;
}

/** What differs between the web site and the desktop application, fixed for the life of the page. */
export const HOST_AUTH_FLAGS: HostAuthFlags =
  registryClient === 'desktop'
    ? {
        opensOnChooser: true,
        createdScreen: true,
        revealPassword: true,
        googleNote: GOOGLE_CAMERA_NOTES[readDesktopPlatform()],
      }
    : { opensOnChooser: false, createdScreen: false, revealPassword: false };
