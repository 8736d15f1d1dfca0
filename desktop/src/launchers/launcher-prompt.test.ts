/*
 * Runs the launcher offer against a temporary profile folder, a fake launcher service that keeps
 * its state in a closure, and a dialog that presses one fixed button. A call of launch stands for
 * one start of the application: its memory is fresh, while the answer file in the folder carries
 * over. So the tests can tell what the prompt remembers itself from what it reads back.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { LauncherState } from '../menu/app-menu.ts';
import type { Launchers } from './app-launchers.ts';
import { LaunchQuestions } from './launch-questions.ts';
import { LauncherPrompt, type LauncherPromptHost } from './launcher-prompt.ts';

let userData: string;
const file = () => join(userData, 'launcher-prompt.json');
const answered = () => JSON.parse(readFileSync(file(), 'utf8')).answer;

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'prompt-'));
  vi.spyOn(console, 'log').mockReturnValue();
});
afterEach(() => rmSync(userData, { recursive: true }));

/** A launch whose user presses this button. */
function launch(button: number, change: Partial<LauncherPromptHost> & { fails?: boolean } = {}) {
  let state: LauncherState = { kind: 'absent' };
  const launchers: Launchers = {
    read: async () => ({ applications: state, desktop: state }),
    async set() {
      if (!change.fails) state = { kind: 'added' };
      return { state, error: change.fails ? 'no room' : null };
    },
    repair: async () => {},
    listedElsewhere: async () => false,
  };
  // The same button answers any box, so in the failing case it also closes the notice about the
  // failure.
  const ask = vi.fn(async () => button);
  const prompt = new LauncherPrompt({
    launchers,
    harness: false,
    launch: new LaunchQuestions(),
    userData,
    ask,
    changed: async () => {},
    ...change,
  });
  return { prompt, ask };
}

it.each([
  { button: 0, kind: 'added', remembered: 'added', again: false },
  { button: 1, kind: 'later', remembered: 'later', again: true },
  { button: 2, kind: 'never', remembered: 'never', again: false },
])('remembers the answer $kind', async ({ button, kind, remembered, again }) => {
  const { prompt, ask } = launch(button);
  // Neither call waits for the other, so the second joins the open offer and the box is shown
  // once.
  const [first, second] = await Promise.all([prompt.offer(), prompt.offer()]);
  expect([first, second]).toEqual([{ kind }, { kind }]);
  expect((await prompt.offer()).kind).toBe('not-asked');
  expect(ask).toHaveBeenCalledOnce();
  expect(answered()).toBe(remembered);
  // The new launch starts from an absent entry, so after "added" only the file keeps it from
  // asking.
  const next = launch(button);
  await next.prompt.offer();
  expect(next.ask).toHaveBeenCalledTimes(again ? 1 : 0);
});

it('asks again at the next launch when adding failed, or another question had this one', async () => {
  const failing = launch(0, { fails: true });
  expect(await failing.prompt.offer()).toEqual({ kind: 'add-failed', error: 'no room' });
  expect(failing.ask).toHaveBeenLastCalledWith(
    expect.objectContaining({ message: 'DUDAriva could not add itself to Applications.' }),
  );
  const questions = new LaunchQuestions();
  questions.claim('survey');
  expect(await launch(0, { launch: questions }).prompt.offer()).toEqual({
    kind: 'not-asked',
    why: 'the survey question has this launch; asking at the next one',
  });
  // Neither path wrote an answer, which leaves the question open for the next launch.
  expect(existsSync(file())).toBe(false);
});

it('leaves alone whoever has taken it out of the menu, and knows no other answers', async () => {
  // An answer outside the known set counts as no answer, so the question is asked.
  writeFileSync(file(), '{"answer":"maybe","at":"x"}');
  const { prompt, ask } = launch(1);
  await prompt.offer();
  expect(ask).toHaveBeenCalledOnce();
  // The entry is still there, so this removal did not take and "later" stays on file.
  await prompt.recordMenuChange(false, { kind: 'added' });
  expect(answered()).toBe('later');
  await prompt.recordMenuChange(false, { kind: 'absent' });
  expect(await launch(0).prompt.offer()).toMatchObject({
    why: 'the reader removed it from the menu',
  });
});
