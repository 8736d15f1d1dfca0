/*
 * Decides whether to offer an entry in the system's menu, shows the question and carries out the
 * answer. An offer gathers facts from the launchers, the answer file and its own memory, and a
 * pure function turns them into a reason for silence or null. Only with null does it claim the
 * launch's single question and open the dialog. Answers go to a JSON file in the profile folder,
 * which the next launch reads; a failed attempt to add is not recorded, so it leads to another
 * offer.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import * as v from 'valibot';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { readerOf, record } from '../../../src/lib/schema.ts';
import { parseJson } from '../../../src/lib/unknown-values.ts';
import type { MessageBox } from '../../shell/shell.ts';
import { LAUNCHER_LABELS, type LauncherState } from '../menu/app-menu.ts';
import { type Launchers, launcherNotice } from './app-launchers.ts';
import type { LaunchQuestions } from './launch-questions.ts';

/** The file in the profile folder that keeps the user's answer. */
export const LAUNCHER_PROMPT_FILE = 'launcher-prompt.json';

const launcherRecord = record({
  answer: v.picklist(['added', 'later', 'never', 'removed']),
  at: v.string(),
});
type LauncherRecord = v.InferOutput<typeof launcherRecord>;
type Answer = LauncherRecord['answer'];

const LAUNCHER_PROMPT_BUTTONS = ['Add', 'Not now', "Don't ask again"];
/**
 * These are positions in the button list above and must move with it. Index 1 has no name because
 * whatever is neither ADD nor NEVER counts as "later".
 */
const [ADD, , NEVER] = [0, 1, 2];

export const LAUNCHER_PROMPT = {
  type: 'question',
  title: 'DUDAriva',
  message: 'Add DUDAriva to Applications?',
  detail: `Then you can open DUDAriva from your applications menu, with its own icon, instead of finding the file you downloaded. When DUDAriva updates itself, the entry follows it.\n\nYou can change this later with File › ${LAUNCHER_LABELS.applications.add}.`,
  buttons: LAUNCHER_PROMPT_BUTTONS,
  defaultButton: 0,
  cancelButton: 1,
} satisfies MessageBox;

export interface LauncherPromptFacts {
  /** Null where the system has no launchers. */
  applications: LauncherState | null;
  listedElsewhere: boolean;
  record: LauncherRecord | null;
  askedThisLaunch: boolean;
  harness: boolean;
}

/** Why the question is not asked, or null when it is. */
export function decideLauncherPrompt(facts: LauncherPromptFacts): string | null {
  const { applications, listedElsewhere, record, askedThisLaunch, harness } = facts;
  // The first check that applies gives the reason. The state of the system comes before the stored
  // answer, so an entry that exists is reported as such whatever the file says.
  if (harness) return 'a harness run asks nothing';
  if (!applications) return 'this system installs apps into its own menu';
  if (applications.kind === 'unavailable') return applications.why;
  if (applications.kind === 'added') return 'DUDAriva is in Applications already';
  if (listedElsewhere) return 'another menu entry already opens this copy';
  if (askedThisLaunch) return 'asked once this launch already';
  // Typed by Answer, so a new answer does not compile until it has a line here. Null lets the
  // question come again: "later" holds for one launch only.
  const answered: Record<Answer, string | null> = {
    never: "the reader said don't ask again",
    removed: 'the reader removed it from the menu',
    added: 'the reader added it once; the menu item is how they change it',
    later: null,
  };
  return record && answered[record.answer];
}

const readRecord = readerOf(launcherRecord);

/**
 * Null text, as from a file that could not be read, ends as null just like an unknown answer:
 * nobody has answered yet.
 */
export const parseLauncherRecord = (text: string | null): LauncherRecord | null =>
  readRecord(parseJson(text));

export type LauncherPromptOutcome =
  | { kind: 'not-asked'; why: string }
  | { kind: 'later' | 'never' | 'added' }
  | { kind: 'add-failed'; error: string | null };

export interface LauncherPromptHost {
  launchers: Launchers | null;
  /** Whether this is a self-check run. */
  harness: boolean;
  launch: LaunchQuestions;
  /** The profile folder. */
  userData: string;
  /** Answers the index of the button pressed. */
  ask(box: MessageBox): Promise<number>;
  /** To be told after the launchers have changed. */
  changed(): Promise<void>;
}

/** Asks once whether the application shall have a place in the system's menu, and remembers the answer. */
export class LauncherPrompt {
  readonly #host: LauncherPromptHost;
  /**
   * The offer now open, or null between offers.
   */
  #offering: Promise<LauncherPromptOutcome> | null = null;
  #asked = false;

  constructor(host: LauncherPromptHost) {
    this.#host = host;
  }

  /** Makes the offer. While one is open, further callers get the same outcome. */
  offer(): Promise<LauncherPromptOutcome> {
    // The assignment happens before anything is awaited, so two calls in a row share one promise.
    // It is cleared on success and failure alike, and a later call decides anew.
    this.#offering ??= this.#offer().finally(() => {
      this.#offering = null;
    });
    return this.#offering;
  }

  /** The user has changed the menu entry by hand. */
  async recordMenuChange(added: boolean, state: LauncherState): Promise<void> {
    // Writes only when the state bears out the wish. A removal that leaves the entry "added"
    // compares false with true and keeps the old answer.
    if (added === (state.kind === 'added')) await this.#write(added ? 'added' : 'removed');
  }

  async #offer(): Promise<LauncherPromptOutcome> {
    const { launchers, harness, launch, ask } = this.#host;
    // The claim stands behind ??, so it is made only when nothing else speaks against asking. Made
    // earlier, it would use up the launch's question for an offer that stays silent.
    const why =
      decideLauncherPrompt({
        applications: (await launchers?.read())?.applications ?? null,
        listedElsewhere: (await launchers?.listedElsewhere()) ?? false,
        record: await this.#read(),
        askedThisLaunch: this.#asked,
        harness,
      }) ??
      (launch.claim('applications')
        ? null
        : `the ${launch.holder ?? 'other'} question has this launch; asking at the next one`);
    if (why !== null || !launchers) {
      console.log(`[launcher-prompt] not asking: ${why}`);
      return { kind: 'not-asked', why: why ?? '' };
    }
    // Set before the dialog opens, so one that fails to show is not tried again in this launch.
    this.#asked = true;
    console.log(`[launcher-prompt] asking: ${LAUNCHER_PROMPT.message}`);
    let button: number;
    try {
      button = await ask(LAUNCHER_PROMPT);
    } catch (failure) {
      console.log(`[launcher-prompt] the dialog failed: ${failureMessage(failure)}`);
      return { kind: 'not-asked', why: 'the dialog could not be shown' };
    }
    const answer = button === ADD ? 'add' : button === NEVER ? 'never' : 'later';
    console.log(`[launcher-prompt] answered ${answer} (button ${button})`);
    // Adding writes its own record, and only once the entry is there.
    if (answer === 'add') return this.#add(launchers);
    await this.#write(answer);
    return { kind: answer };
  }

  async #add(launchers: Launchers): Promise<LauncherPromptOutcome> {
    const result = await launchers.set('applications', true);
    await this.#host.changed();
    // The state read after the attempt decides, not the error text.
    if (result.state.kind === 'added') {
      await this.#write('added');
      return { kind: 'added' };
    }
    const notice = launcherNotice('applications', true, result);
    const unseen = () =>
      console.error(`[launcher] not added, and no box to say so: ${result.error}`);
    // A notice that cannot be shown is only logged; the caller still gets the failure as its
    // outcome.
    if (notice) await this.#host.ask(notice).catch(unseen);
    return { kind: 'add-failed', error: result.error };
  }

  get #file(): string {
    return join(this.#host.userData, LAUNCHER_PROMPT_FILE);
  }

  async #read(): Promise<LauncherRecord | null> {
    return parseLauncherRecord(await readFile(this.#file, 'utf8').catch(() => null));
  }

  async #write(answer: Answer): Promise<void> {
    const record = { answer, at: new Date().toISOString() } satisfies LauncherRecord;
    // A failed write does not change the outcome; it costs only the memory of the answer.
    await writeFile(this.#file, `${JSON.stringify(record)}\n`).catch((failure: unknown) =>
      console.log(`[launcher-prompt] could not remember "${answer}": ${failureMessage(failure)}`),
    );
  }
}
