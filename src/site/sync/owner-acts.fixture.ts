/*
 * Plays the owner of several devices: each act changes one device's store through the app's own
 * actions and tells `truth` what the texts and figures should come to. An act draws its target by
 * dice from what the device holds, and does nothing when there is none. The truth is mostly told
 * before the change, while the old values are still at hand. actByChance picks among the acts by
 * weight; answerQuestions can also be called by itself.
 */
import type { Dice } from '../../lib/dice.fixture.ts';
import type { BoatParticulars } from '../boats/boat.ts';
import {
  createLocalBoat,
  deleteLocalBoat,
  listLocalBoats,
  setActiveBoat,
  updateLocalBoat,
} from '../boats/boat-actions.ts';
import { boatStore } from '../boats/boat-store.ts';
import { newPassage } from '../logbook/passage-model.ts';
import { passageStore } from '../logbook/passage-store.ts';
import {
  createLocalWaypoint,
  deleteLocalWaypoint,
  editLocalWaypoint,
  listLocalWaypoints,
} from '../marks/waypoint-actions.ts';
import { readPreference, writePreference } from '../preferences/preference-store.ts';
import {
  appendMarkToRoute,
  createLocalRoute,
  deleteLocalRoute,
  listLocalRoutes,
  renameLocalRoute,
} from '../routes/route-actions.ts';
import { mintRowId } from '../storage/uuid.ts';
import {
  type OwnerDevice,
  overText,
  SIZES,
  SLICES,
  sizeText,
  typedText,
} from './owner-device.fixture.ts';
import type { OwnerTruth } from './owner-truth.fixture.ts';
import { differingFigures } from './settings/boat-merge.ts';
import { resolveBoatReview } from './settings/review-actions.ts';
import { SettingsStore } from './settings/settings-store.ts';

/**
 * The answer is ignored, so an act may return whatever its action gives.
 */
type Act = (device: OwnerDevice, truth: OwnerTruth, dice: Dice) => Promise<unknown>;

/**
 * Null for an empty list, so that `dice.pick` is never asked to choose from nothing.
 */
const some = <Item>(dice: Dice, items: readonly Item[]): Item | null =>
  items.length > 0 ? dice.pick(items) : null;

const dropMark: Act = ({ platform, userId, now }, truth) => {
  const name = truth.text();
  truth.write([name]);
  return createLocalWaypoint(platform, userId, { name, lat: 1, lon: 2 }, now);
};

const editMark: Act = async (device, truth, dice) => {
  const { platform, userId, now } = device;
  const mark = some(dice, await listLocalWaypoints(platform, userId));
  if (!mark) return;
  // One member is changed at a time, so the other can be named to `truth` as it stands.
  const member = dice.pick(['name', 'note'] as const);
  const text = truth.text();
  // First the new text, then the one it replaces, taken from the mark as it was read before the
  // edit.
  truth.write([text], [mark[member]]);
  // Passes on the member that isn't being edited, together with what saidElsewhere gives for this
  // mark.
  truth.mean(member === 'name' ? mark.note : mark.name, ...(await device.saidElsewhere(mark.id)));
  await editLocalWaypoint(platform, userId, mark.id, { [member]: text }, now);
};

const removeMark: Act = async ({ platform, userId, now }, truth, dice) => {
  const mark = some(dice, await listLocalWaypoints(platform, userId));
  if (!mark) return;
  truth.remove([mark.name, mark.note, overText(mark.id)]);
  // Its routes lose it once the account has its deletion.
  await deleteLocalWaypoint(platform, userId, mark.id, now);
};

const drawRoute: Act = ({ platform, userId, now }, truth) => {
  const name = truth.text();
  truth.write([name]);
  return createLocalRoute(platform, userId, { name }, now);
};

const editRoute: Act = async (device, truth, dice) => {
  const { platform, userId, now } = device;
  const route = some(dice, await listLocalRoutes(platform, userId));
  const mark = some(dice, await listLocalWaypoints(platform, userId));
  if (!route) return;
  truth.mean(...(await device.saidElsewhere(route.id)));
  // With a mark at hand, half of the edits append it and half rename the route; without one it is
  // always a rename.
  if (mark && dice.hits(0.5)) {
    truth.write([overText(mark.id)]);
    truth.mean(route.name);
    await appendMarkToRoute(platform, userId, route.id, mark.id, now);
    return;
  }
  const name = truth.text();
  truth.write([name], [route.name]);
  await renameLocalRoute(platform, userId, route.id, name, now);
};

const removeRoute: Act = async ({ platform, userId, now }, truth, dice) => {
  const route = some(dice, await listLocalRoutes(platform, userId));
  if (!route) return;
  // A route takes along its name and one entry for each of its waypoint ids; the marks themselves
  // are not removed.
  truth.remove([route.name, ...route.waypointIds.map(overText)]);
  await deleteLocalRoute(platform, userId, route.id, now);
};

const launchBoat: Act = async ({ platform, userId, now }, truth) => {
  const made = await createLocalBoat(platform, userId, { name: truth.text() }, now);
  // The id exists only once the boat has been made, so this is told afterwards, and only on
  // success.
  if (made.ok) truth.launch(made.record.id);
};

/**
 * Members that take a text; those in BOAT_LENGTHS take a number. editBoat tells them apart by
 * name, so a new text member has to be added to its condition too.
 */
const BOAT_TEXTS = ['name', 'type'] as const;
const BOAT_LENGTHS = [
  'draftMeters',
  'underKeelMarginMeters',
  'airDraftMeters',
  'beamMeters',
] as const;

const editBoat: Act = async ({ platform, userId, now }, truth, dice) => {
  const boat = some(dice, await listLocalBoats(platform, userId));
  if (!boat) return;
  const member = dice.pick([...BOAT_TEXTS, ...BOAT_LENGTHS]);
  const value = member === 'name' || member === 'type' ? truth.text() : truth.length();
  truth.tell(`  ${member} of ${boat.id}`);
  // Both are turned into text, so an unset member is compared as 'null' or 'undefined'.
  truth.choose(String(value), String(boat[member]));
  const change: Partial<BoatParticulars> = { [member]: value };
  await updateLocalBoat(platform, userId, boat.id, change, now);
};

const scrapBoat: Act = async ({ platform, userId, now }, truth, dice) => {
  const boat = some(dice, await listLocalBoats(platform, userId));
  if (!boat) return;
  // Gathers the texts from all values of the boat before she is deleted.
  truth.scrap(boat.id, Object.values(boat).flatMap(typedText));
  await deleteLocalBoat(platform, userId, boat.id, now);
};

const useBoat: Act = async ({ platform, userId }, _truth, dice) => {
  const boat = some(dice, await listLocalBoats(platform, userId));
  // Four times in five a boat is put in force; otherwise, or when there is none, null leaves no
  // boat in force.
  await setActiveBoat(platform, userId, boat && dice.hits(0.8) ? boat.id : null);
};

const chooseSize: Act = async ({ now }, truth, dice) => {
  const name = dice.pick(Object.keys(SIZES) as (keyof typeof SIZES)[]);
  // Has to be read before writePreference below replaces it.
  const before = readPreference(SIZES[name]);
  const percent = truth.percent();
  truth.choose(sizeText(name, percent), sizeText(name, before));
  writePreference(SIZES[name], percent, now);
};

const recordPassage: Act = async ({ platform, userId, now, passages }) => {
  const id = mintRowId();
  passages.add(id);
  // Ends one millisecond after `now`, so the passage is stored as a finished one.
  await passageStore(platform).put(userId, { ...newPassage(id, now), endedAt: now + 1 });
};

const turnSwitch: Act = async (device, truth, dice) => {
  const [slice, isOn] = [dice.pick(SLICES), dice.hits(0.6)];
  // The line is told after the switch has been turned, because it includes the answer of `turn`.
  truth.tell(`${slice.table} ${isOn ? 'on' : 'off'}: ${await device.turn(slice, isOn)}`);
};

/** What only the user can decide about the figures of the boat in force. */
export const answerQuestions: Act = async ({ platform, userId, now }, truth, dice) => {
  // `heldBoats` are the account's versions that wait for the user's decision.
  const { heldBoats } = await new SettingsStore(platform).readFacts(userId);
  for (const theirs of heldBoats) {
    const ours = await boatStore(platform).get(userId, theirs.id);
    // A boat that is no longer on this device leaves nothing to compare, and her question stays
    // unanswered.
    if (!ours) continue;
    const answer = dice.pick(['takeAccount', 'keepThisDevice'] as const);
    // Puts the chosen version first. With 'keepThisDevice', a draught of 2 here and 3 in the
    // account is told as 2 chosen over 3.
    const [taken, left] = answer === 'takeAccount' ? [theirs, ours] : [ours, theirs];
    for (const figure of differingFigures(theirs, ours))
      truth.choose(String(taken[figure]), String(left[figure]));
    await resolveBoatReview(platform, userId, theirs, answer, now);
  }
};

/** How often each is done. */
const ACTS: readonly [number, Act][] = [
  [4, dropMark],
  [6, editMark],
  [2, removeMark],
  [2, drawRoute],
  [4, editRoute],
  [1, removeRoute],
  [2, launchBoat],
  [8, editBoat],
  [1, scrapBoat],
  [2, useBoat],
  [4, chooseSize],
  [1, recordPassage],
  [1, turnSwitch],
  [1, answerQuestions],
];
/**
 * Repeats each act as often as its weight, so that an even pick follows the weights. They add up
 * to 39, which gives editBoat 8 chances in 39 and scrapBoat 1.
 */
const ALL = ACTS.flatMap(([often, act]) => Array.from({ length: often }, () => act));

export const actByChance: Act = (device, truth, dice) => {
  const act = dice.pick(ALL);
  // `name` is that of the constant the function was assigned to, such as 'editMark'. It is told
  // first, so the record shows the act even if it fails.
  truth.tell(act.name);
  return act(device, truth, dice);
};
