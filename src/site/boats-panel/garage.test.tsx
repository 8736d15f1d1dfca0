// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { createRoot, type Root } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { loadActiveBoat } from '../boats/active-boat.ts';
import {
  createLocalBoat,
  deleteLocalBoat,
  listLocalBoats,
  setActiveBoat,
  updateLocalBoat,
} from '../boats/boat-actions.ts';
import { readPreference, writePreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { hostPlatform as platform } from '../storage/host-platform.ts';
import { BoatGarage } from './BoatGarage.tsx';
import type { GarageSyncStatus } from './garage-sync-status.ts';
import { MaintenanceLog } from './maintenance/MaintenanceLog.tsx';
import {
  deleteLocalEntry,
  maintenanceStore,
  updateLocalEntry,
  visibleEntries,
} from './maintenance/maintenance-actions.ts';

let place: HTMLElement;
let root: Root;
/**
 * What performance.now answers, so a test decides how much time lies between two presses. It is
 * not set back between tests and only grows.
 */
let now = 0;
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  await platform.records.clear('boat');
  await platform.records.clear('kv');
  place = document.body.appendChild(document.createElement('div'));
  root = createRoot(place);
});
afterEach(() => {
  root.unmount();
  place.remove();
  vi.restoreAllMocks();
});

/**
 * Mounts the garage and hands out one status per sync check, in the order given; once they run
 * out, a check answers 'unavailable'. It returns when the panel is on screen, so the caller may
 * press at once.
 */
async function show(...statuses: GarageSyncStatus[]): Promise<void> {
  const checkSync = () => {
    const answer = Promise.resolve(statuses.shift() ?? { kind: 'unavailable' as const });
    return { first: answer, settled: answer };
  };
  root.render(
    <MemoryRouter>
      <BoatGarage signedIn userId="ann" checkSync={checkSync} />
    </MemoryRouter>,
  );
  await says('IN FORCE NOW');
}

const text = () => place.textContent ?? '';
const says = (sentence: string) => vi.waitFor(() => expect(text()).toContain(sentence));
/**
 * Takes the first button whose aria-label, or else whose text, starts with the name. If there is
 * none yet the result is undefined, the click in press throws, and waitFor tries again.
 */
const button = (name: string) =>
  [...place.querySelectorAll('button')].find((each) =>
    (each.getAttribute('aria-label') ?? each.textContent)?.startsWith(name),
  )!;
const press = (name: string) => vi.waitFor(() => button(name).click());
/**
 * The label has to match in full, unit included, so "Draught (m)" and "Draught (ft)" also tell
 * which unit is shown.
 */
const field = (name: string) => {
  const label = [...place.querySelectorAll('label')].find((each) => each.textContent === name)!;
  return document.getElementById(label.htmlFor) as HTMLInputElement;
};
const type = (name: string, typed: string) =>
  vi.waitFor(() => {
    const input = field(name);
    // React remembers the value last set on the element and ignores an input event that brings no
    // change. Calling the prototype's own setter goes round that memory, so the event counts as
    // typing.
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(input), 'value')!.set!.call(input, typed);
    input.dispatchEvent(new Event('input', { bubbles: true }));
  });
/**
 * Puts a boat in the store without the form, and throws when she is refused so that a test stops
 * at its setup.
 */
const add = async (fields: Parameters<typeof createLocalBoat>[2]) => {
  const answer = await createLocalBoat(platform, 'ann', fields, 1000);
  if (!answer.ok) throw new Error(answer.rejection.kind);
  return answer.record;
};

it('shows a new boat, not the end of the panel where the form was saved', async () => {
  place.style.overflowY = 'auto';
  await show();
  await press('Add a boat');
  await type('Name', 'Wren');
  place.scrollTop = 900;
  const form = place.querySelector('form')!;
  // happy-dom does no layout, so the form's place is made up: its top lies 900 above the view, in
  // keeping with the scrollTop of 900.
  form.getBoundingClientRect = () => ({ top: -900, bottom: 1100 }) as DOMRect;
  await press('Save');
  await says('Wren');
  // 900 scrolled with the form's top at -900 puts its start at 0, so a panel brought back there
  // ends at 0 or less.
  expect(place.scrollTop).toBeLessThanOrEqual(0);
});

it('shows the depth that would change, and changes it only on a second, deliberate press', async () => {
  const dinghy = await add({ name: 'Dinghy', draftMeters: 0.3, underKeelMarginMeters: 0 });
  const tern = await add({ name: 'Tern', draftMeters: 1.8, underKeelMarginMeters: 0.5 });
  await setActiveBoat(platform, 'ann', dinghy.id);
  await show();
  // 0.3 + 0.0 = 0.3 m lies below the smallest depth allowed, so 0.5 m is in force and the note
  // below says why.
  await says('Safety depth 0.5 m');
  await says('From DINGHY: 0.3 m draught + 0.0 m margin.');
  await says('Held to the range this setting allows (0.5 m–20.0 m).');
  await press('Tern');
  await says('USE TERNSafety depth 0.5 m → 2.3 m1.8 m draught + 0.5 m margin');
  // A wet finger hits twice.
  await press('Use these numbers');
  // The clock has not moved since Tern was opened, so that press does not count and Dinghy stays
  // in force.
  expect(await loadActiveBoat(platform, 'ann')).toEqual(dinghy);
  now += 1000;
  await press('Use these numbers');
  await says('From TERN');
  expect(await loadActiveBoat(platform, 'ann')).toEqual(tern);
  await press('Feet');
  // 2.3 m is 7.546 ft, shown as 7.5.
  await says('Safety depth 7.5 ft');
  writePreference(PREFERENCES.safetyDepthWash, false);
  await says('shading is switched off');
  // Taking the garage down and mounting it anew shows that the choice of feet outlives the
  // component.
  root.render(null);
  await vi.waitFor(() => expect(text()).toBe(''));
  await show();
  await says('Safety depth 7.5 ft');
});

it('shades what is too shallow for the first boat, once she has a draught, and never against a choice', async () => {
  // The test before this one wrote the preference, and a stored value counts as a choice. Without
  // the key, nobody has chosen yet.
  window.localStorage.removeItem('zavo.chart.safetyDepthWash');
  await add({ name: 'Tern', underKeelMarginMeters: 0.5 });
  await show();
  await press('Tern');
  now += 1000;
  await press('Use these numbers');
  await says('This boat has no draught');
  // Without a draught there is no depth to shade by, so putting her in force leaves the shading
  // off.
  expect(readPreference(PREFERENCES.safetyDepthWash)).toBe(false);
  await press('Edit Tern');
  await type('Draught (m)', '1.8');
  await press('Save');
  await says('From TERN');
  // The draught completes the basis and turns the shading on. "From TERN" appears only with a
  // basis, so by now the warning would be there if the shading were still off.
  expect(text()).not.toContain('switched off');
  // This false is a choice. The next draught moves the depth to 2 + 0.5 = 2.5 m but must not turn
  // the shading on again.
  writePreference(PREFERENCES.safetyDepthWash, false);
  await press('Edit Tern');
  await type('Draught (m)', '2');
  await press('Save');
  await says('Safety depth 2.5 m');
  await says('shading is switched off');
});

it('keeps what was not typed, takes a decimal comma, and says what is missing', async () => {
  const tern = await add({ name: 'Tern', draftMeters: 2.3456, underKeelMarginMeters: 1 });
  await show();
  await press('Feet');
  await press('Edit Tern');
  // 2.3456 m is 7.6955 ft and reads 7.7. Reading that text back would give about 2.347 m, so an
  // untouched field must not be saved from what it shows.
  await vi.waitFor(() => expect(field('Draught (ft)').value).toBe('7.7'));
  await press('Save');
  await says('IN FORCE NOW');
  // The whole record is compared, updatedAt included: a save without a change leaves no trace.
  expect(await listLocalBoats(platform, 'ann')).toEqual([tern]);

  await press('Edit Tern');
  await says('TERN');
  // Another tab knows better meanwhile.
  await updateLocalBoat(platform, 'ann', tern.id, { beamMeters: 3 });
  await type('Under-keel margin (ft)', '2');
  await says('2.0 ft margin');
  await press('Metres');
  await vi.waitFor(() => expect(field('Draught (m)').value).toBe('2.3'));
  await type('Draught (m)', '2,5');
  await type('Under-keel margin (m)', '');
  await says('This boat has no under-keel margin');
  // 25 m is more than a margin may be, so it counts as 10 m, and 2.5 + 10 = 12.5 m.
  await type('Under-keel margin (m)', '25');
  await says('2.5 m draught + 10.0 m margin = 12.5 m');
  await type('Name', ' ');
  await press('Save');
  await says('Give her a name to save her.');
  await type('Name', 'Tern');
  // Only one write fails. The form has to keep its values, for the second Save goes to the real
  // store without anything typed again.
  vi.spyOn(platform.records, 'changeMany').mockRejectedValueOnce(new Error('disk'));
  await press('Save');
  await says('could not save that');
  await press('Save');
  await says('IN FORCE NOW');
  // The beam of 3 m was written elsewhere while the form was open, and has to survive this save.
  expect(await listLocalBoats(platform, 'ann')).toMatchObject([
    { draftMeters: 2.5, underKeelMarginMeters: 10, beamMeters: 3 },
  ]);
  await press('Edit Tern');
  await press('Remove');
  await says('Remove this boat?');
  await press('Remove');
  await says('No boats on');
});

it('takes a length in the unit that was typed, and saves none that is half read', async () => {
  await add({ name: 'Tern', draftMeters: 1.8, underKeelMarginMeters: 1 });
  const drafts = async () =>
    (await listLocalBoats(platform, 'ann')).map(({ draftMeters }) => draftMeters);
  // React's onBlur listens for focusout, which bubbles up to the root. With no relatedTarget it
  // counts as leaving for something other than a button, so the warning may show.
  const leave = () =>
    field('Draught (ft)').dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  await show();
  await press('Feet');
  await press('Edit Tern');
  // "1.7 me" is no length yet, so the preview stays at the stored 1.8 m, which is 5.9 ft, and no
  // warning shows before the field is left.
  await type('Draught (ft)', '1.7 me');
  await says('5.9 ft draught');
  expect(text()).not.toContain('needs a number');
  leave();
  await says('needs a number');
  // A text that cannot be read is not converted either; it stands unchanged under the new unit.
  await press('Metres');
  await vi.waitFor(() => expect(field('Draught (m)').value).toBe('1.7 me'));
  await press('Feet');
  await type('Draught (ft)', '5 1/2');
  await vi.waitFor(() => expect(text()).not.toContain('needs a number'));
  await press('Save');
  await says('needs a number');
  expect(await drafts()).toEqual([1.8]);
  await type('Draught (ft)', '1.7 m');
  leave();
  // The unit typed wins over the unit of the field: 1.7 m is shown as 5.6 ft on leaving, and
  // exactly 1.7 is saved.
  await vi.waitFor(() => expect(field('Draught (ft)').value).toBe('5.6'));
  await press('Save');
  await says('IN FORCE NOW');
  expect(await drafts()).toEqual([1.7]);
});

// Each row gives a status, what the panel must say and what it must not. The last row sets several
// flags at once, so their notices have to stand side by side.
it.each<[GarageSyncStatus, string[], string[]]>([
  [{ kind: 'unavailable' }, ['cannot be checked', 'No boats on', 'They live in'], ['just now']],
  [{ kind: 'offline' }, ['no network connection', 'Try again'], ['Open settings sync']],
  [
    { kind: 'current', awaitingConsent: true, tooLarge: true, isAsking: true, isRemoved: true },
    [
      'just now',
      'not reaching your account',
      'more room',
      'removed on another device',
      'Open settings sync',
      'No boats on your',
    ],
    ['They live in'],
  ],
])('says how the boats travel: %j', async (status, said, unsaid) => {
  await show(status);
  for (const sentence of said) await says(sentence);
  // Looked at only after the expected sentences have come, since an empty panel would pass this at
  // once.
  for (const sentence of unsaid) expect(text()).not.toContain(sentence);
});

it('asks the account again once the network is back', async () => {
  await show(
    { kind: 'offline' },
    { kind: 'current', awaitingConsent: false, tooLarge: false, isAsking: false, isRemoved: false },
  );
  await says('no network connection');
  // The second status is handed out only to a new check, so "just now" proves that the event
  // caused one.
  window.dispatchEvent(new Event('online'));
  await says('just now');
});

it('keeps what was typed about a boat that was removed elsewhere, and takes her in again', async () => {
  const tern = await add({ name: 'Tern', draftMeters: 1.8, vesselType: 'workboat' });
  await show();
  await press('Edit Tern');
  await type('Make and model', 'Pilot 30');
  await deleteLocalBoat(platform, 'ann', tern.id);
  await press('Save');
  await says('This boat was removed meanwhile');
  // The refused save stores nothing and leaves the typed model in the form; it is the next press
  // that takes her in.
  expect([field('Make and model').value, await listLocalBoats(platform, 'ann')]).toEqual([
    'Pilot 30',
    [],
  ]);
  await press('Save');
  await says('IN FORCE NOW');
  // She comes back as a new record, so her id and times are left out. The rest, such as the vessel
  // type, has to be as before.
  const { id, createdAt, updatedAt, ...particulars } = tern;
  expect(await listLocalBoats(platform, 'ann')).toMatchObject([
    { ...particulars, type: 'Pilot 30' },
  ]);
});

it('loses nothing of an entry that is written here and elsewhere, nor with its boat or itself gone', async () => {
  const tern = await add({ name: 'Tern' });
  const kept = async () => visibleEntries(await maintenanceStore(platform).list('ann'));
  root.render(<MaintenanceLog signedIn userId="ann" />);
  await press('Add an entry');
  await type('WHAT YOU FOUND', 'Chafed halyard');
  // The boat goes while the form is open, yet the entry must keep her id and name.
  await deleteLocalBoat(platform, 'ann', tern.id);
  await says('Add a boat first.');
  await press('Save');
  await says('1 ENTRY');
  const [entry] = await kept();
  expect(entry).toMatchObject({ boatId: tern.id, boatName: 'Tern', notes: 'Chafed halyard' });

  await press('Edit');
  await press('Rig');
  // The tag is chosen here and the notes change elsewhere. As only changed fields are saved, both
  // end up in the entry.
  await updateLocalEntry(platform, 'ann', entry!.id, { notes: 'Halyard replaced' });
  await press('Save');
  await says('Halyard replacedRig');

  await press('Edit');
  await type('WHAT YOU FOUND', 'Halyard and block replaced');
  await deleteLocalEntry(platform, 'ann', entry!.id);
  // Waits until the list has dropped the entry, so the open form is shown to outlast it.
  await says('0 ENTRIES');
  await press('Save');
  await says('This entry was removed meanwhile');
  await press('Save');
  await says('1 ENTRY');
  const written = { boatName: 'Tern', notes: 'Halyard and block replaced', tags: ['Rig'] };
  expect(await kept()).toMatchObject([written]);
  // The next test expects an empty log, and beforeEach clears only the 'boat' and 'kv' records.
  await deleteLocalEntry(platform, 'ann', (await kept())[0]!.id);
});

it('keeps a log of what was found on a boat', async () => {
  root.render(<MaintenanceLog signedIn userId="ann" />);
  await says('Add a boat first.');
  expect(button('Add an entry')).toBeUndefined();
  await add({ name: 'Tern' });
  await says('No entries yet.');
  await press('Add an entry');
  await press('Save');
  await says('Write what you found, or pick a kind, before saving.');
  await type('WHAT YOU FOUND', 'Weeping stern gland');
  await press('Engine');
  await press('Save');
  // textContent puts no space between elements, hence the words that run together.
  await says('1 ENTRYTern NOTED');
  await says('Weeping stern glandEngine');
  await press('Edit');
  await type('WHAT YOU FOUND', 'Stern gland repacked');
  vi.spyOn(platform.records, 'changeMany').mockRejectedValueOnce(new Error('disk'));
  await press('Save');
  await says('could not save that');
  await press('Save');
  await says('Stern gland repackedEngine');
  await press('Remove');
  await says('Remove this entry?');
  await press('Remove');
  await says('0 ENTRIESNo entries yet.');
});
