/*
 * Builds the wording for deleting an account, or only its data, as constants for the pages to
 * show. Its lists of what goes are not typed out by hand: they come from the same tables that
 * drive the deletion on the servers and the stores on the device, so a new table or store turns up
 * in the sentences by itself. The lists are joined and the host's wording applied once, when the
 * module loads. Most entries are finished strings; the two functions wait for the labels that one
 * particular run reports.
 */
import { hostWords, inHostWords } from '../../device/host-words.ts';
import { ACCOUNT_STORES, joinLabels, localOnlyStores } from '../account-stores.ts';
import { CLEARS_ALL_DATA, PRIVACY_EMAIL } from '../account-words.ts';
import type { AccountDeletionFailure } from './deletion-runs.ts';
import { CONSENT_DOMAINS, SERVER_DOMAINS } from './server-deletion.ts';

/** Deleted with the rest, but nothing that the user would call theirs. */
const UNNAMED = new Set(['crew statistics', 'passage crew', 'profile']);

/**
 * Consent domains come first and tables after them, in the order in which deleteServerData empties
 * them, so the sentence begins "waypoints, routes, settings, shared passages". The Set keeps the
 * first of two equal labels, should a table and a consent ever share one. UNNAMED is matched by
 * the exact text of the label: rename "crew statistics" in SERVER_DOMAINS alone and it appears in
 * the sentence. Of the fourteen labels there now, three are held back and eleven are named.
 */
const serverLabels = [
  ...new Set([...CONSENT_DOMAINS, ...SERVER_DOMAINS].map(({ label }) => label)),
].filter((label) => !UNNAMED.has(label));

/**
 * Only stores flagged userVisible are named to the user. A store without the flag is left out of
 * the sentence here, which says nothing about whether it is cleared.
 */
const visibleLabels = ACCOUNT_STORES.filter(({ userVisible }) => userVisible).map(
  ({ label }) => label,
);

/**
 * The literal types from "as const" keep each confirmWord an exact string. A confirmLabel spells
 * out its confirmWord, and under "account" the instruction does so too, so they must change
 * together: otherwise the user is told to type one thing while the constant holds another. The
 * lists in "deleted" and "keeps" are plain prose, unlike the joined labels, and have to be edited
 * by hand when SERVER_DOMAINS or CONSENT_DOMAINS changes.
 */
export const DELETION_WORDS = {
  title: 'Delete your DUDAriva account',
  introduction:
    'You can delete your account and the data held with it. This page explains what deleting does, what it does not reach, and how to ask for it. You need neither the app nor a sign-in to read it.',
  finality: 'This cannot be undone.',
  deleted: {
    heading: 'What is deleted',
    items: [
      'Your profile, your sign-in, and the record that the account existed.',
      'Your waypoints, routes, passages, recorded tracks and cruises.',
      'Your boats and their maintenance records, with any photographs attached to them. The photographs are deleted from storage explicitly, because nothing removes them automatically.',
      'Your crew connections, and the invitations you sent or accepted. An invitation that you claimed is revoked first, so that its link stops working rather than staying usable by whoever holds it.',
      'Your settings, consent records and support messages.',
    ],
  },
  unreached: {
    heading: 'What deleting does not reach',
    items: [
      'Data held only on a device. The DUDAriva app keeps the logbook, tracks and other records on your phone or tablet. Deleting the account does not reach them; deleting the app removes them from that device.',
    ],
  },
  browser: {
    heading: inHostWords('What this browser holds'),
    text: inHostWords(
      `Deleting from this page also removes your ${joinLabels(visibleLabels)} from this browser, and signs you out. Other browsers and other devices keep their own copies until you sign out or delete the app there.`,
    ),
  },
  some: {
    heading: 'If you only want to delete some data',
    items: [
      'Turning waypoint sync off in your account deletes the copies on the servers and leaves the waypoints on your devices.',
      inHostWords("Signing out removes this browser's copy of the records held only here."),
      'Boats, maintenance entries, passages and routes are each deleted from their own screen.',
      '“Delete my data” below deletes everything held on the servers and leaves your account and your sign-in untouched.',
    ],
  },
  data: {
    heading: 'Delete my data',
    introduction:
      'This removes everything held for you on the servers. It leaves your account and your sign-in exactly as they are, and it cannot be undone.',
    what: `Your ${joinLabels(serverLabels)}, and the photographs attached to your maintenance records, are deleted from ZAVO's servers.`,
    keepsHeading: 'What this deliberately keeps',
    keeps: [
      'Your account, its sign-in and your profile. That is the point of this rather than deleting the account.',
      'The record that consent was given and withdrawn. The terms keep it, because it shows that an upload was authorised when it happened.',
      'Your support messages, so that a conversation under way does not vanish.',
      'Counters used to apply rate limits.',
    ],
    devices: inHostWords(
      `This browser's copy goes as well, and with it your ${joinLabels(localOnlyStores().map(({ label }) => label))}, which are kept nowhere else. Your other devices keep their copies. Waypoint, route and settings syncing are switched off by this, so those do not come back. Records made in the app — passages, tracks, maintenance — stay on that device and may be uploaded again if it syncs them, so delete them there too.`,
    ),
    done: {
      title: 'Your data has been deleted.',
      text: inHostWords(
        "Everything held for you on the servers has been deleted and this browser's copy has been removed. Your account is unchanged and you are still signed in.",
      ),
    },
    partial: {
      title: 'Some of your data was not deleted.',
      // Needs at least one label, since the sentence ends in the list: ["routes", "cruises"] gives
      // "did not finish: routes and cruises". It also says that most of the data went, so it does
      // not fit a run that emptied nothing.
      text: (failed: readonly string[]) =>
        `Most of your data was deleted, but this did not finish: ${joinLabels(failed)}. Your account is unchanged and it is safe to try again. If it keeps failing, write to ${PRIVACY_EMAIL}.`,
    },
    failed: {
      title: 'Your data has not been deleted.',
      text: `Nothing was deleted and nothing was changed. This is safe to retry. If it keeps failing, write to ${PRIVACY_EMAIL}.`,
      // For a run that emptied nothing but may have ended a consent. The labels are of the kind
      // that deleteServerData reports in its "ending": a withdrawal was begun there and its answer
      // never came, so it stays latched to be finished later. The plain text above would be untrue
      // then, because it promises that nothing was changed. With an empty list that plain text is
      // the right one.
      ending: (labels: readonly string[]) =>
        `The line broke while the syncing of your ${joinLabels(labels)} was being switched off. That is finished as soon as there is a line: the copies on the servers then go, and what your devices hold stays. Nothing else was changed. This is safe to retry.`,
    },
    confirmLabel: 'Type DELETE MY DATA to confirm',
    confirmWord: 'DELETE MY DATA',
    act: 'Delete my data permanently',
    working: 'Deleting your data…',
  },
  account: {
    deletedTitle: 'Your account has been deleted',
    deleted: inHostWords(
      "Your DUDAriva account and the data held with it have been deleted, and this browser's copy has been removed. You have been signed out. There is nothing to undo and nothing to recover.",
    ),
    deletedButNotHere: `Your account has been deleted. ${hostWords.ThisHost} could not remove its own copy of your records. ${CLEARS_ALL_DATA} removes it.`,
    failedTitle: 'Your account has not been deleted',
    unknownTitle: 'Your account may have been deleted',
    again: 'Try again',
    howTitle: 'How to delete your account',
    how: 'Sign in first. Deletion cannot be undone, and proving that the account is yours is the only thing between it and somebody who knows your email address.',
    signIn: 'Sign in to delete your account',
    heading: 'Delete this account',
    instruction: 'Type DELETE to confirm.',
    confirmLabel: 'Type DELETE to confirm',
    confirmWord: 'DELETE',
    act: 'Delete my account permanently',
    working: 'Deleting…',
    keep: 'Keep my account',
  },
  cannotSignIn: {
    heading: 'If you cannot sign in',
    text: 'Write to us from the email address on the account. We verify that the account is yours before anything is deleted, which may mean asking for something that only its holder would know. This is slower than signing in, and it is the only way that does not require it.',
  },
} as const;

/**
 * Gives each way in which a deletion can fail its own text. The Record type makes the compiler
 * refuse a new AccountDeletionFailure that has no text. Every text but "unknown" promises that
 * nothing was deleted, so a failure may be sorted under those only when that is certain. A request
 * that was sent and whose answer got lost belongs under "unknown", not "unreachable": the account
 * may be gone already, and trying again is how the user finds out.
 */
export const DELETION_FAILURES: Readonly<Record<AccountDeletionFailure, string>> = {
  unauthenticated:
    'We could not confirm your sign-in, so nothing was deleted. Your account is unchanged. Sign in again and retry.',
  server: `The deletion did not go through, and nothing was changed — your account and all of its data are intact. This is safe to retry. If it keeps failing, write to ${PRIVACY_EMAIL}.`,
  unreachable:
    'We could not reach the server, so nothing was deleted and your account is unchanged. Check your connection and retry.',
  unconfigured: `Account deletion is not available on this deployment. Nothing was deleted. Write to ${PRIVACY_EMAIL} and we will do it for you.`,
  unknown: `The connection broke before we heard whether the deletion went through. Check it and retry: a second try does no harm, and finds out. This browser's copy of your records is still here.`,
};
