import { hostWords as host } from '../../device/host-words.ts';
import { SAVE_AS_NEW } from '../../records/edited-meanwhile.ts';

export const MAINTENANCE_WORDS = {
  eyebrow: 'MAINTENANCE',
  title: 'Maintenance log',
  subtitle: 'What broke, on which boat, and how you would describe it',
  standingNote:
    'Your record of what you found, in your own words. DUDAriva does not inspect anything, does not check what you write here, and forms no opinion about your boat from it.',
  severityOwnership: "How you would describe it. This is your classification, not DUDAriva's.",
  localOnly: `Entries you write stay in ${host.thisHost}. Nothing about them is uploaded to your DUDAriva account, and nothing here is shared with anyone.`,
  localStorageCaveat: `They live in ${host.thisHostPossessive} storage. ${host.ClearsLocalData} removes them — and there is no copy on your account to restore them from.`,
  noPhotos: `Photographs cannot be attached here yet. ${host.AHost} cannot promise to keep a file the way the phone app can — ${host.clearsLocalDataLower} removes it, and it is in no backup. The DUDAriva app takes them and keeps them on your device.`,
  empty: 'No entries yet.',
  needsBoat:
    'Add a boat first. Every entry is recorded against one, with her name as it is at the time.',
  addEntry: 'Add an entry',
  editEntry: 'Edit',
  deleteEntry: 'Remove',
  save: 'Save',
  cancel: 'Cancel',
  vesselLabel: 'VESSEL',
  notesLabel: 'WHAT YOU FOUND',
  notesPlaceholder: 'What it is, where it is, what it is doing',
  tagsLabel: 'KIND',
  tagsHint: 'Pick as many as fit, or type your own. Nothing here is required.',
  tagsCustomPlaceholder: 'Something else',
  addTag: 'Add',
  severityHeading: 'HOW BAD',
  rejectedEmpty: 'Write what you found, or pick a kind, before saving.',
  rejectedNoBoat: 'Choose which boat this is about.',
  removeTitle: 'Remove this entry?',
  removeBody: `It is removed from ${host.thisHost}. There is no copy on your account, so it cannot be restored.`,
  removeConfirm: 'Remove',
  signedOut: 'Sign in to keep a maintenance log.',
  readFailed: `Could not read ${host.thisHostPossessive} storage.`,
  notSaved: `${host.ThisHost} could not save that. Nothing has changed; try again.`,
  count: (entries: number) => (entries === 1 ? '1 ENTRY' : `${entries} ENTRIES`),
} as const;

const REJECTIONS: Readonly<Record<string, string>> = {
  'not-saved': MAINTENANCE_WORDS.notSaved,
  'no-boat': MAINTENANCE_WORDS.rejectedNoBoat,
  'not-found': `This entry was removed meanwhile, in another window. ${SAVE_AS_NEW}`,
};

export const entryRejectionText = (kind: string): string =>
  REJECTIONS[kind] ?? MAINTENANCE_WORDS.rejectedEmpty;
