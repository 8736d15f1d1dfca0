/*
 * Holds the sentences of the account pages. Those about where data is kept are built from the rows
 * of ACCOUNT_STORES: the rows are sorted into local, recoverable and synced ones, their labels are
 * joined, and the results pass through paragraphs, which drops empty ones and puts them into the
 * host's words. A store added to that table therefore changes these texts by itself. Texts that
 * depend only on the host are fixed once, when the module loads.
 */
import { counted } from '../../lib/counted.ts';
import { SITE_DOMAIN } from '../addresses/site-links.ts';
import { BUILD_SETTINGS } from '../build-settings.ts';
import { hostWords, inHostWords, registryClient } from '../device/host-words.ts';
import {
  ACCOUNT_STORES,
  type AccountStoreRow,
  joinLabels,
  localOnlyStores,
  recoverableStores,
  travellingLabels,
} from './account-stores.ts';

export const PRIVACY_EMAIL = BUILD_SETTINGS.privacyEmail;

type Stores = readonly AccountStoreRow[];

/**
 * Gives an empty string for no stores, which the callers use to leave a whole sentence out.
 */
const labelsOf = (stores: Stores): string => joinLabels(stores.map(({ label }) => label));

/** Leaves out paragraphs that are empty. */
const paragraphs = (...given: (string | string[])[]): string[] =>
  given.flat().filter(Boolean).map(inHostWords);

/**
 * One sentence for each sync, in the order in which the syncs first appear in the table. Stores
 * that share a sync share its sentence, so no two of these are alike, and the pages can use the
 * texts as React keys.
 */
const forEachSync = (stores: Stores, say: (sync: string, labels: string) => string): string[] =>
  [...travellingLabels(stores)].map(([sync, labels]) => say(sync, joinLabels(labels)));

/** Where this account's data is, and what leaving takes away. */
export const ACCOUNT_DATA_WORDS = {
  heading: "Where this account's data is kept",
  // With the default table this gives five paragraphs: one for "maintenance entries and passages",
  // one for "crew and invitations", and one each for waypoint, settings and route sync. The first
  // is said unconditionally, so the table needs at least one store that is local only. Chart
  // settings and other stores that aren't visible to the user are not named.
  headline(stores: Stores = ACCOUNT_STORES): string[] {
    const recoverable = labelsOf(recoverableStores(stores));
    return paragraphs(
      `Most of what you keep here never leaves this browser. Your ${labelsOf(localOnlyStores(stores))} are held on this machine only — they are not on your DUDAriva account, they are not in the DUDAriva app, and ZAVO has no copy of them.`,
      recoverable &&
        `Your ${recoverable} are the exception: they follow your account to your other devices.`,
      forEachSync(
        stores,
        (sync, labels) =>
          `Your ${labels} are kept here and, with ${sync} on, can follow your account too — the ${sync} card says whether this browser's do.`,
      ),
    );
  },
  durability:
    registryClient === 'web'
      ? `Browser storage is not a backup. This browser may discard it if the machine runs short of space, it is not included in any device backup, and clearing site data for ${SITE_DOMAIN} removes it with no warning. A private window keeps none of it after the window closes.`
      : `What the app keeps here is not a backup. ${hostWords.ClearsLocalData} removes it with no warning.`,
  // Sorts the stores exactly as headline does, so the warning at the sign-out agrees with what the
  // page says about the same records. The recoverable sentence is left out when there are no such
  // stores.
  signOutWarning(stores: Stores = ACCOUNT_STORES): string[] {
    const recoverable = labelsOf(recoverableStores(stores));
    return paragraphs(
      `Signing out removes your ${labelsOf(localOnlyStores(stores))} from this browser. There is no copy on your account to bring them back.`,
      recoverable && `Your ${recoverable} return the next time you sign in here.`,
      forEachSync(
        stores,
        (sync, labels) =>
          `Signing out removes your ${labels} from this browser too; they come back only if ${sync} has already sent them to your account.`,
      ),
    );
  },
  signOutGoogleNote:
    'Signing out of DUDAriva does not sign you out of Google in your web browser. On a shared computer, sign out of Google there too.',
  signOutLosesAnswer:
    'Your last answer on the crew page has not reached the servers yet, and is lost if you sign out now: nobody hears of it, and whoever records you as crew goes on doing so. Stay signed in until there is a connection.',
  // Names only the kinds that have something to lose: 2 and 0 speak of waypoints alone, 2 and 1
  // join both with "and". At least one count has to be above zero, or the sentence ends with
  // nothing after its colon.
  signOutLosesRecords: (waypoints: number, routes: number) =>
    `Not on your account yet, and lost if you sign out now: ${joinLabels([
      ...(waypoints > 0 ? [counted(waypoints, 'waypoint')] : []),
      ...(routes > 0 ? [counted(routes, 'route')] : []),
    ])}.`,
  // Boats are called by name, so "Tern" and "Gull" read "Tern and Gull". An empty list would leave
  // the sentence without its object, so there has to be at least one name.
  signOutLosesBoats: (names: readonly string[]) =>
    `Not on your account yet, and lost if you sign out now: the latest figures of ${joinLabels(names)}.`,
  // Makes the sentence for whatever count it gets, zero included; whether it is shown is for the
  // caller to decide.
  signOutLosesReports: (count: number) =>
    `Not sent yet, and lost if you sign out now: ${counted(count, 'report')} to ZAVO.`,
  signOutLosesRecording:
    'A passage is being recorded. If you sign out now, the recording ends and is removed with your other passages.',
  signOutLosesCharts:
    'Your downloaded charts are removed, and no chart opens here until somebody signs in again. That takes a connection: without one, stay signed in.',
  signOutConfirm: 'Sign out and remove local data',
  signOutCancel: 'Stay signed in',
  deletionLocalNote: inHostWords(
    "Deleting your account removes your profile and everything you have synced. Deleting it from this browser removes this browser's copy too. Records that are held only on another device — an iPhone, or another browser — stay there until you sign out or delete the app on it.",
  ),
} as const;

/**
 * Fixed texts, some used twice: signOut labels the button and heads its question, and crewLink is
 * both the title of the card and its link. The sentence for people who cannot sign in is in two
 * halves, because the mail link stands between them.
 */
export const ACCOUNT_WORDS = {
  title: 'Your account',
  openCharts: 'Open charts',
  crewNote:
    'Your crew page holds the people you go to sea with, the invitations between you and the link that invites somebody new. Recording someone as crew is a note in the logbook, which they agree to first and which either side can end.',
  crewLink: 'Your crew',
  signOut: 'Sign out',
  deletingTitle: 'Deleting your account',
  deletingNote:
    'You can delete your account here, or from the DUDAriva app at the bottom of the account section. Deleting is permanent.',
  deletingLink: 'Delete your account',
  cannotSignIn: {
    before: 'Cannot sign in? Write to',
    after:
      'from the address on the account. We verify that the account is yours before deleting anything.',
  },
} as const;

/** What removes everything that is kept here, as the subject of a sentence. */
export const CLEARS_ALL_DATA =
  registryClient === 'web'
    ? `Clearing site data for ${SITE_DOMAIN} in your browser settings`
    : hostWords.ClearsLocalDataShort;

/** Of accounts whose sign-in has ended without a sign-out; only their own people may see what is there. */
export const LEFT_RECORDS = {
  // The argument has to be a plural, such as "waypoints and routes", since the sentence ends by
  // speaking of "them".
  note: (what: string) =>
    `${hostWords.ThisHost} still has ${what} of an account that was signed in here. Sign in to that account to go on with them.`,
  remove: 'Remove them',
  question: 'Remove these records?',
  questionNote: 'What has not reached that account is lost for good.',
  keep: 'Keep them',
  confirm: 'Remove',
  failed: `${hostWords.ThisHost} could not remove everything. It is tried again each time this page opens.`,
} as const;

export const DELETED_ELSEWHERE = {
  title: 'This account was deleted',
  // Needs a plural for the same reason as the note above. Nobody can sign in to a deleted account,
  // so this one offers a file where the other offers a sign-in.
  note: (what: string) =>
    `It was deleted on another device. ${hostWords.ThisHost} still has its ${what}, and nobody can sign in to them any more. A file keeps the waypoints and routes.`,
  save: 'Save to a file',
  saved: 'The file is among your downloads.',
  failed: 'The file could not be written.',
  remove: LEFT_RECORDS.remove,
  /** It may lie over the chart of a boat under way. */
  close: 'Close',
  fileTitle: 'Waypoints and routes',
} as const;

/** Said to whoever comes next, when the device still refuses to give something up. */
export const LEFT_BEHIND = {
  title: 'Some data of the last account is still here',
  text: `${hostWords.ThisHost} could not remove everything that the last account kept in it. It is tried again each time this page opens. ${CLEARS_ALL_DATA} removes it at once.`,
  close: 'Close',
} as const;
