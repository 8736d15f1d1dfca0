// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type ChartScreen, ChartScreenProvider } from '../chart-frame/chart-screen.ts';
import { createOpenPanel } from '../chart-frame/panels/use-open-panel.ts';
import { fixedReading, trialPosition } from '../position/position-reading.fixture.ts';
import { BoatPositionProvider } from '../position/use-boat-position.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { LogbookPanel } from './LogbookPanel.tsx';
import { LogbookProvider } from './logbook-context.tsx';
import {
  deleteLocalPassage,
  editLocalPassage,
  recordLocalFix,
  startLocalPassage,
} from './passage-actions.ts';
import { newPassage } from './passage-model.ts';
import { passageStore } from './passage-store.ts';
import { RecordingBar } from './RecordingBar.tsx';

/**
 * In milliseconds, like the times from Date.now() it is subtracted from.
 */
const MINUTE = 60_000;
let root: Root;

beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
// The order matters: the tree comes down before the stores are emptied, and the mocks come off
// first too, so that clearing meets the real store even after a test that made writes fail. Both
// stores are emptied, so the next test starts with no passages.
afterEach(async () => {
  root.unmount();
  document.body.replaceChildren();
  vi.restoreAllMocks();
  await hostPlatform.records.clear('passage');
  await hostPlatform.records.clear('kv');
});

/**
 * Gives the panel and the recording bar one logbook context and a boat position that is fresh at
 * the time of the call. The screen is a partial object cast to the full type, so a component that
 * starts to use another field of it needs that field added here.
 */
function show(): void {
  const { position } = trialPosition(fixedReading({ at: Date.now() }));
  const screen: Partial<ChartScreen> = {
    userId: 'ann',
    isIdle: true,
    map: null,
    camera: { flyTo: () => {}, fitBounds: () => {}, middle: () => null },
    panels: createOpenPanel('logbook'),
  };
  root.render(
    <ChartScreenProvider value={screen as ChartScreen}>
      <BoatPositionProvider value={position}>
        <LogbookProvider>
          <LogbookPanel />
          <RecordingBar />
        </LogbookProvider>
      </BoatPositionProvider>
    </ChartScreenProvider>,
  );
}

/** A busy machine takes its time. */
const found = <Value,>(look: () => Value) => vi.waitFor(look, { timeout: 30_000 });
/**
 * Waits until the text appears anywhere on the page, since store reads and writes finish some time
 * after a press.
 */
const sees = (text: string) => found(() => expect(document.body.textContent).toContain(text));
/**
 * Takes the start of an aria-label or the whole of the visible text. 'Start recording' thus finds
 * the button labelled 'Start recording a passage. Kept in this browser only.', while 'STOP' does
 * not find 'Stop & save'.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(
    (pressable) =>
      !pressable.disabled &&
      (pressable.getAttribute('aria-label')?.startsWith(name) || pressable.textContent === name),
  );
/** A button that isn't ready yet takes no press. */
const ready = (name: string) => {
  // Throwing makes the wait around it try again; returning undefined would count as success and
  // end the wait.
  const pressable = button(name);
  return pressable && !pressable.disabled ? pressable : expect.fail(`no ${name}`);
};
const press = async (name: string): Promise<void> => (await found(() => ready(name))).click();
const titleField = () => document.querySelector<HTMLInputElement>('form input');
/**
 * Waits for the editor to open, then sets the value through the prototype so that React takes the
 * event for real typing.
 */
async function write(text: string): Promise<void> {
  const field = await found(() => titleField() ?? expect.fail('no editor'));
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text);
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

/**
 * Stores passage 'a', an hour long and already ended, so it shows up as a finished entry and not
 * as one being recorded.
 */
async function savePassage(): Promise<void> {
  const passage = { ...newPassage('a', Date.now() - 60 * MINUTE), endedAt: Date.now() };
  const metadata = { ...passage.metadata, name: 'To the islands' };
  await passageStore(hostPlatform).put('ann', { ...passage, metadata });
}

// Two ways to lose typed text are tried in turn: leaving the editor, and a save that fails. In
// both the title field has to hold 'Home again' afterwards.
it('keeps what was typed until it is stored or given up', async () => {
  await savePassage();
  show();
  await press('Edit To the islands');
  await write('Home again');
  await press('Back to the logbook');
  await sees('Discard changes?');
  // Focus starts on the harmless answer, so pressing Enter by reflex does not throw the text away.
  await found(() => expect(document.activeElement?.textContent).toBe('Keep editing'));
  await press('Keep editing');
  expect(titleField()?.value).toBe('Home again');

  // Each batch write fails until mockRestore, which makes the first SAVE fail and the same press
  // succeed later.
  const full = vi
    .spyOn(hostPlatform.records, 'changeMany')
    .mockRejectedValue(new Error('disk full'));
  await press('SAVE');
  await sees('what you typed is still here');
  expect(titleField()?.value).toBe('Home again');
  full.mockRestore();
  await press('SAVE');
  await sees('TIMELINE');
  expect(document.querySelector('article h3')?.textContent).toBe('Home again');
});

// The other tab is played by calling the store actions directly while the editor is open, past the
// editor's own state.
it('keeps what another tab wrote meanwhile, and what was typed here when it deleted the passage', async () => {
  await savePassage();
  show();
  await press('Edit To the islands');
  await write('Home again');
  // Changes the notes while the title is being edited. A save that wrote back the whole passage as
  // it was opened would lose 'Fog at noon'.
  await editLocalPassage(hostPlatform, 'ann', 'a', { generalNotes: 'Fog at noon' }, Date.now());
  await press('SAVE');
  await sees('Fog at noon');
  await press('Edit Home again');
  await write('Home, late');
  // With the passage gone there is nothing to save to, yet the editor stays open, so the text can
  // still be copied out before it is given up.
  await deleteLocalPassage(hostPlatform, 'ann', 'a', Date.now());
  await press('SAVE');
  await sees('This passage was deleted meanwhile');
  expect(titleField()?.value).toBe('Home, late');
  await press('CANCEL');
  await press('Discard changes');
  await sees('NO PASSAGES YET');
});

// A refused write must leave no half-begun recording: the same button is there for the second try,
// and it works once writes go through.
it('says why a passage does not begin, and begins it once there is room', async () => {
  show();
  const refusal = vi.spyOn(hostPlatform.records, 'changeMany').mockRejectedValue(new Error('full'));
  await press('Start recording');
  await sees('no passage can be recorded');
  refusal.mockRestore();
  await press('Start recording');
  await press('STOP');
  await press('Stop & discard');
  await sees('START PASSAGE');
});

// Recording resumes from the store, as after a reload, while an older passage is open in the
// editor. Ending it must not push unsaved text aside without asking.
it('goes on with a passage after a while, and offers it for a name once it has ended', async () => {
  await savePassage();
  await startLocalPassage(hostPlatform, 'ann', Date.now() - 10 * MINUTE);
  // One fix, nine minutes old in a passage begun ten minutes ago. The gap is counted from the fix
  // and not from the start, hence '9m'.
  const point = { latitude: 0, longitude: 0, at: Date.now() - 9 * MINUTE };
  const figures = { accuracyM: 5, sogKnots: null, cogDegreesTrue: null };
  await recordLocalFix(hostPlatform, 'ann', { ...point, ...figures });
  show();
  await sees('stopped receiving fixes for 9m');
  await press('Edit To the islands');
  await write('Home again');
  await press('STOP');
  await press('Stop & save');
  await sees('PASSAGE SAVED');
  // Opening the new passage would replace the editor for the old one, so the question about
  // unsaved changes comes first.
  await press('REVIEW — NAME IT, NOTES');
  await sees('Discard changes?');
  expect(titleField()?.value).toBe('Home again');
  await press('Discard changes');
  await press('REVIEW — NAME IT, NOTES');
  // An empty title shows that the editor has moved to the new, unnamed passage; the old one would
  // read 'To the islands'.
  await found(() => expect(titleField()?.value).toBe(''));
  expect(document.body.textContent).not.toContain('PASSAGE SAVED');
});

// The passage is stopped right after it begins, so the warning has to come before the choice and
// the outcome has to be stated after it.
it('says before and after that a passage was too short to keep', async () => {
  show();
  await press('Start recording a passage. Kept in this browser only.');
  await press('STOP');
  await sees('Stop — this is too short to save');
  await press('Stop & discard');
  await sees('PASSAGE DISCARDED');
  // Nothing was kept, so there must be no button that leads to a passage which does not exist.
  expect(button('REVIEW — NAME IT, NOTES')).toBeUndefined();
});
