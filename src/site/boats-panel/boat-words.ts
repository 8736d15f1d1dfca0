/*
 * Keeps the wording of the boats' screens in one table, and turns rejection kinds and vessel types
 * into entries of it. Phrases that name the device come from hostWords and are filled in once, as
 * the module loads. Some entries are whole sentences, while others are fragments that
 * boat-texts.ts joins with figures, such as "From", "draught" and "margin", so their case and
 * their lack of a full stop are part of the finished line. The tests look for many of these words
 * literally, so a change of wording may need a change there too.
 */
import type { BoatVesselType } from '../boats/boat.ts';
import { SAFETY_DEPTH_WORDS } from '../boats/safety-depth-words.ts';
import { hostWords as host } from '../device/host-words.ts';
import { SAVE_AS_NEW } from '../records/edited-meanwhile.ts';

/** Everything that the boats' screens say. */
export const BOAT_WORDS = {
  eyebrow: 'YOUR BOATS',
  title: 'Boats',
  subtitle: "Her particulars, and which one's numbers are in force",
  panelTitle: 'BOATS',
  standingNote:
    'The boat whose numbers are in force supplies the safety depth. Choosing a boat never changes that on its own — you are shown what would change, and you put her numbers in force.',
  syncNote: `Boats follow your DUDAriva account when settings sync is on, so a new device already has them. Which boat's numbers are in force is ${host.thisHostPossessive} own choice and stays here.`,
  localStorageCaveat: `They live in ${host.thisHostPossessive} storage. ${host.ClearsLocalData} removes them.`,
  signedOut: 'Sign in to keep your boats.',
  readFailed: `The boats stored in ${host.thisHost} could not be read.`,
  notSaved: `${host.ThisHost} could not save that. Nothing has changed; try again.`,

  syncChecking: 'Checking your DUDAriva account for boats…',
  syncCurrent: 'Checked against your DUDAriva account just now.',
  syncOff: `Settings sync is off, so boats saved on your other devices — the DUDAriva app on your phone included — are not on ${host.thisHost}. Boats travel with settings sync. Turning it on is your choice, and it is on your account page.`,
  syncOpen: 'Open settings sync',
  syncOffline: `${host.ThisHost} has no network connection, so it cannot check your DUDAriva account for boats from your other devices. The boats below are the ones already on ${host.thisHost}.`,
  syncUnreachable: `Your DUDAriva account could not be reached, so boats from your other devices may be missing here, and changes made on ${host.thisHost} may not have reached it yet.`,
  syncRetry: 'Try again',
  syncStopping: `Settings sync is being turned off, so boats are not travelling. The boats on ${host.thisHost} stay here.`,
  syncUnavailable: `Boats from your DUDAriva account cannot be checked from ${host.thisHost}.`,
  syncAwaitingConsent: `Boats added on ${host.thisHost} are not reaching your account yet: settings sync was turned on before boats could travel from here. You can include them under settings sync on your account page.`,
  syncAsking: `The draught, under-keel margin or air draught of the boat in force was changed on another device. The chart on ${host.thisHost} still goes by the figures below; which ones are right is your choice, under settings sync on your account page.`,
  syncRemoved: `The boat in force was removed on another device. The chart on ${host.thisHost} still goes by her numbers, so she stays here until you stop using them.`,
  syncTooLarge: `Your boats take up more room than one account setting can hold, so changes made on ${host.thisHost} are not travelling. Removing a boat you no longer use will let them travel again.`,

  emptyCurrent: 'No boats on your DUDAriva account yet.',
  emptyHere: `No boats on ${host.thisHost}.`,
  emptyOffline: `No boats on ${host.thisHost} yet.`,
  emptyInvitation: 'Add a boat to keep her draught, air draught and dimensions in one place.',

  addBoat: 'Add a boat',
  editBoat: 'Edit',
  summaryLoa: 'LOA',
  kindSail: 'SAILBOAT',
  kindMotor: 'MOTORBOAT',
  kindWorkboat: 'WORKBOAT',
  kindUnset: 'KIND NOT SET',
  unitsLabel: 'Units',
  unitsMeters: 'Metres',
  unitsFeet: 'Feet',
  unitsOfChart: "For boats only. The chart's own switch is in its settings, under units.",
  suffixMeters: 'm',
  suffixFeet: 'ft',
  notSet: 'Not set',
  inForce: 'Numbers in force',
  putInForce: 'Use these numbers',
  takeOutOfForce: 'Stop using these numbers',
  useHeading: 'USE',
  stopHeading: 'STOP USING',
  inForceNow: 'IN FORCE NOW',
  fromBoat: 'From',
  derivationLabel: SAFETY_DEPTH_WORDS.label,
  derivationEyebrow: 'SAFETY DEPTH FROM THIS BOAT',
  derivationDraft: 'draught',
  derivationMargin: 'margin',
  tintIsOff:
    "Safety depth shading is switched off, so no water is tinted. It is in the chart's settings, under safety depth shading.",
  heldToRange: 'Held to the range this setting allows',

  newBoat: 'NEW BOAT',
  fieldName: 'Name',
  fieldType: 'Make and model',
  fieldKind: 'Kind of boat',
  fieldDraft: 'Draught',
  fieldMargin: 'Under-keel margin',
  fieldAirDraft: 'Air draught',
  fieldLoa: 'Length overall',
  fieldBeam: 'Beam',
  helpDraft: 'The deepest fixed point below the waterline.',
  helpMargin:
    'The water you want under the keel before the chart marks something as shallower than you want. It is your judgement, not a calculation — the sea state, the bottom, the tide you trust and how much you mind all go into it. Zero is a valid answer: the chart then marks only water shallower than her draught.',
  helpAirDraft: 'The highest fixed point above the waterline.',
  noMeasure: 'This needs a number, such as 1.9.',
  nameRequired: 'Give her a name to save her.',
  save: 'Save',
  cancel: 'Cancel',
  deleteBoat: 'Remove',
  removeTitle: 'Remove this boat?',
  removeBody: `She is removed from ${host.thisHost} — and, while settings sync is on, from your account and your other devices. If her numbers are in force they stop being used, and no depth is tinted until you put another boat's numbers in force.`,
  removeConfirm: 'Remove',
  removeCancel: 'Keep',
} as const;

/**
 * The keys are plain strings, so the compiler does not compare them with the kinds that are really
 * given out. A kind renamed at its source has to be renamed here as well, or its own sentence
 * gives way to the general one. The 'not-found' text ends in SAVE_AS_NEW because the form stays
 * open with what was typed, and the next save takes the boat in as a new record.
 */
const REJECTIONS: Readonly<Record<string, string>> = {
  'empty-name': BOAT_WORDS.nameRequired,
  'not-found': `This boat was removed meanwhile, in another window or on another device. ${SAVE_AS_NEW}`,
};
/**
 * A kind without an entry falls back to notSaved: 'empty-name' asks for a name, while an unlisted
 * kind reads as a failed save. That fallback tells the user that nothing has changed, so it suits
 * only refusals that left the stored boats as they were.
 */
export const boatRejectionText = (kind: string): string => REJECTIONS[kind] ?? BOAT_WORDS.notSaved;

/**
 * Being a Record over BoatVesselType, this has to hold a word for each vessel type, and a type
 * added there fails the type check until it gets one here. A boat without a kind has no key in it;
 * kindUnset in the table above is worded for that case.
 */
export const KIND_WORDS: Readonly<Record<BoatVesselType, string>> = {
  sail: BOAT_WORDS.kindSail,
  motor: BOAT_WORDS.kindMotor,
  workboat: BOAT_WORDS.kindWorkboat,
};
