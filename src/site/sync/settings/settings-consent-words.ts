/*
 * Holds the words the user agrees to before settings travel, and reads from a stored consent
 * version what those words covered. The copy is built once, when the module loads, and the storage
 * caveat is picked then by the kind of client. The version string is what ties the two halves
 * together: it is recorded with a consent, and later its number decides whether boats or values
 * per kind of device were part of what the user was told. Changed words without a new number would
 * therefore stretch old consents to things they never mentioned.
 */
import { hostWords, registryClient, tableInHostWords } from '../../device/host-words.ts';

/** New words take a new version: each consent says which ones the user was shown. */
export const SETTINGS_CONSENT_TEXT_VERSION =
  'settings-sync-web/5 terms-2026-08-30 addendum-0.1-draft';

/**
 * The account's consent events carry this as their kind, so it has to stay the same while the
 * words change. Which words were shown is told by the version that is recorded beside it.
 */
export const SETTINGS_CONSENT_KIND = 'settings_sync';

/** What the user is told about settings that follow the account. */
export const SettingsConsentCopy = tableInHostWords({
  eyebrow: 'SETTINGS SYNC',
  switchTitle: 'Settings sync',
  switchSubtitle: 'Keep your chart settings with your DUDAriva account',
  explanation: 'Off unless you turn it on. Nothing is uploaded before you do.',
  whatLeaves:
    'When it is on, the settings that leave this browser are whether depths are read in metres or feet, which chart palette and which symbol set is used, how much chart detail is drawn, and whether depth shading is on. That is the whole list of settings; boats travel too (see below).',
  whatStays:
    'Red night mode, whether ZEREvore and its relief are drawn, and whether the WEATHER row is shown stay on this browser. A basemap is a bandwidth choice as much as a display one, and putting a screen away here says nothing about your phone.',
  boatsTravel:
    'Boats travel too. For each boat what leaves this browser is her name, make and model, length overall, beam and draught, your chosen under-keel margin, her air draught, what kind of boat she is and whether she is driven by sail or power, an identifier so that she is recognised as the same boat on each device, and the times she was created and last changed. A boat added in the DUDAriva app may also carry performance particulars, the catalogue entry she was created from and whether her safety figures were confirmed; this browser does not change those and sends them back as they arrived. A deleted boat leaves a record of the deletion so that she does not reappear. Which boat is in force on this browser is not uploaded.',
  safetyPromise:
    'Depth shading is held rather than applied: if another device has it set differently, you are shown both and you choose. Nothing changes what the chart shades without you. The same holds for the boat in force: if her draught, under-keel margin or air draught changed on another device, you are shown both and you choose.',
  whereItGoes:
    "It is stored with your DUDAriva account on ZAVO's servers. Your other signed-in devices, the DUDAriva phone app included, use these settings, and changes made there arrive here.",
  browserStorageCaveat:
    registryClient === 'web'
      ? "With it off, these settings live only in this browser's storage, which a browser can clear on its own, for space or when site data is cleared."
      : `With it off, these settings live only in this browser's storage. ${hostWords.ClearsLocalData} removes them.`,
  boatsNotIncluded:
    'Settings sync was turned on before boats could travel from this browser, so boats you add here are not uploaded yet. Boats from your other devices still arrive here.',
  includeBoats: "Include this browser's boats",
  garageTooLarge:
    'Your boats take more room than one account setting can hold, so they are not travelling. They are all still on this browser. Deleting a boat you no longer use lets them travel again.',
  withdrawTitle: 'Turn settings sync off',
  withdrawBody:
    'Turning it off stops further upload and deletes the copies on our servers. The settings on this browser are untouched: what stops is the travelling, not your choices. A setting changed on another device that has not yet reached this one will not arrive. The record of your consent and the record of its withdrawal are kept.',
  withdrawConfirm: 'Turn off and delete server copies',
  withdrawCancel: 'Keep syncing',
  signedOut: 'Sign in to choose whether your chart settings follow your account.',
  statusUnreadable:
    'We could not check whether settings sync is on for this account. Nothing has changed. Try again in a moment.',
  offSummary:
    'Settings sync is off. Your chart settings stay on this browser and are not uploaded.',
  onSummary: 'Settings sync is on. Your chart settings follow your DUDAriva account.',
  pendingSummary:
    'Settings sync is on, but the record of your decision has not reached our servers yet. This client will keep trying.',
  turnOn: 'Turn settings sync on',
  turnOff: 'Turn settings sync off',
  reviewTitle: 'One safety setting is waiting for you',
  reviewBody:
    "Another device has a different value for this. It has not been applied here, and this device's value has not been sent over it. You choose which one is right.",
  reviewThisDevice: 'On this browser',
  reviewTheAccount: 'On your account',
  reviewKeepThisDevice: "Keep this browser's",
  reviewTakeAccount: "Use the account's",
  reviewDepthShading: 'Depth shading',
  reviewFromDevice: 'From device',
  reviewNotUsable:
    "This build cannot represent the account's value, so nothing was changed. The question stays until a build that can, or until you keep this browser's value.",
  boatReviewTitle: 'The figures of the boat in force changed on another device',
  boatReviewBody:
    "These are the numbers this browser's chart uses. They have not been changed here, and this browser's figures have not been sent over the other device's. You choose which figures are right.",
  boatReviewDraft: 'Draught',
  boatReviewMargin: 'Under-keel margin',
  boatReviewAirDraft: 'Air draught',
  boatReviewNotRecorded: 'Not recorded',
  boatReviewKeep: "Keep this browser's figures",
  boatReviewTake: "Use the other device's figures",
  unavailable: 'Settings sync is not available on this deployment.',
  withdrawIncomplete:
    'We could not complete that. Nothing has been changed — try again in a moment.',
});

/**
 * The lowest version whose words speak of boats. A consent to version 4 is still good for
 * settings, but boats made in this browser stay here, and the user can be offered to include them.
 * Later versions count as covering boats too, so words that left them out again would need more
 * than this lower bound.
 */
const BOATS_TRAVEL_FROM_VERSION = 5;
/**
 * The lowest version that covers separate values for kinds of devices. A consent to version 5 lies
 * between the two bounds: it covers boats and not this.
 */
const DEVICE_GROUPS_FROM_VERSION = 6;

/** Whether whoever agreed to these words was told that boats travel. */
export const settingsWordsCoverBrowserBoats = (version: string | null): boolean =>
  textVersionNumber(version) >= BOATS_TRAVEL_FROM_VERSION;

/**
 * Asks about the words that were agreed to, not the ones shown today, so a user who consented
 * earlier gets false until there is a consent to version 6 or later. No consent at all, given as
 * null, is false as well.
 */
export const settingsWordsCoverDeviceGroups = (version: string | null): boolean =>
  textVersionNumber(version) >= DEVICE_GROUPS_FROM_VERSION;

/**
 * 'settings-sync-web/5 terms-…' gives 5. The number must be followed by a space or the end, so
 * '/5x' gives 0 and not 5, and so do null, another prefix and a missing number. As 0 is below both
 * bounds, a version that can't be read covers nothing extra. The result is a number because
 * versions are compared by size: as text, '10' would come before '5'.
 */
const textVersionNumber = (version: string | null): number =>
  Number(/^settings-sync-web\/(\d+)(?= |$)/.exec(version ?? '')?.[1] ?? 0);
