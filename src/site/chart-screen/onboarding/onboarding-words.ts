/**
 * Holds the words of the three setup steps, one object for each, and every step imports its own
 * under the name `WORDS`. Most are only shown, but `unnamed` is also data: `newBoatFrom` stores it
 * as the boat's name when a draught was given and the name left blank. Changing it affects boats
 * saved from then on, and the test that expects `My boat`.
 */
export const BOAT_STEP_COPY = {
  eyebrow: 'STEP 1 OF 2',
  title: 'Your boat',
  subtitle:
    'Her draught is what every depth on the chart is measured against. The kind of boat she is only settles how she is driven.',
  kindLabel: 'Kind of boat',
  kindSail: 'Sailboat',
  kindMotor: 'Motorboat',
  kindWorkboat: 'Workboat',
  workboatPropulsionLabel: 'How she is driven',
  propulsionSail: 'Sail',
  propulsionPower: 'Power',
  draftLabel: 'Draught',
  draftHint: 'The deepest fixed point below the waterline.',
  marginLabel: 'Under-keel margin',
  marginHint:
    'The water you want to keep below her. With both figures, the chart shades what is too shallow for her.',
  airDraftLabel: 'Air draught',
  airDraftHint: 'The highest fixed point above the waterline. Optional.',
  nameLabel: 'Her name',
  unnamed: 'My boat',
  skipNote:
    'Without a draught, no depth shading is drawn — there is no number to measure the soundings against. You can add her later from BOATS.',
  skipAction: 'Skip for now',
  continueAction: 'Continue',
  failed: 'We could not save her just now. You can add her later from BOATS.',
} as const;

/**
 * The names and summaries of the levels aren't here; the step takes them from `COMPLEXITY_COPY`,
 * so `Simple` in `hazardFloor` repeats a name that is kept elsewhere.
 */
export const COMPLEXITY_STEP_COPY = {
  eyebrow: 'STEP 2 OF 2',
  title: 'How much on screen?',
  subtitle:
    'How much detail the chart draws. Every level draws every hazard; what changes is the context around them.',
  recommendedTag: 'RECOMMENDED',
  reversible: 'You can change this any time — ENC detail, on the Layers panel.',
  hazardFloor:
    'Hazards are drawn at every level, including Simple. A level changes the context around them, never the hazards themselves.',
  continueAction: 'Continue',
} as const;

/**
 * Only the frame of the offer. The sentences on what leaves the device and what stays come from
 * the settings consent words.
 */
export const SYNC_STEP_COPY = {
  eyebrow: 'STEP 3 OF 3',
  title: 'Keep your settings on every device',
  recommendedTag: 'RECOMMENDED',
  body: 'Turn this on and what you have just chosen follows your account, so the next device you sign in on opens the way this one does.',
  accept: 'Turn on settings sync',
  decline: 'Not now',
  declineNote: 'You can turn it on any time from your account.',
} as const;
