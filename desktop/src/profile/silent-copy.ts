import { failureMessage } from '../../../src/lib/failure-message.ts';
import type { MessageBox, Shell, SilentCopy } from '../../shell/shell.ts';
import { type ProcessTable, processTable } from '../sessions/process-table.ts';

const END_WAIT_MS = 3_000;
const LOOK_MS = 100;

const NOT_NOW = 0;
const END_AND_START = 1;

const SILENT = 'DUDAriva is open already, but does not answer';

const OFFER = {
  type: 'warning',
  message: SILENT,
  detail: 'You can wait for it, or end it and start again. What you have saved stays.',
  buttons: ['Not Now', 'End It and Start'],
  defaultButton: NOT_NOW,
  cancelButton: NOT_NOW,
} as const satisfies MessageBox;

const CANNOT_END = {
  type: 'warning',
  message: SILENT,
  detail:
    'It may belong to another user of this computer. Close it there, or restart the computer, then start DUDAriva again.',
} as const satisfies MessageBox;

/**
 * Whether this copy has the profile. Where another one has it and is silent, the user decides which
 * of the two shall run.
 */
export async function takeProfile(
  { application, dialogs }: TakingShell,
  { hidden, processes = processTable }: { hidden: boolean; processes?: ProcessTable },
): Promise<boolean> {
  for (;;) {
    const answer = await application.takeSingleInstanceLock();
    if (answer.kind !== 'silent') return answer.kind === 'first';
    const { copy } = answer;
    console.error(`[launch] another copy has the profile and does not answer (pid ${copy.pid})`);
    if (hidden) return false;
    const choice = await askAbout(copy, dialogs);
    if (choice === 'gone') continue;
    if (choice !== END_AND_START) return false;
    if (copy.pid !== null && endsNow(copy.pid, processes)) continue;
    await dialogs.askApart(CANNOT_END).answer;
    return false;
  }
}

interface TakingShell {
  application: Pick<Shell['application'], 'takeSingleInstanceLock'>;
  dialogs: Pick<Shell['dialogs'], 'askApart'>;
}

/** The button pressed, unless the other copy wakes up or ends before that. */
async function askAbout(
  { pid, settles }: SilentCopy,
  dialogs: TakingShell['dialogs'],
): Promise<number | 'taken' | 'gone'> {
  const box = dialogs.askApart(pid === null ? CANNOT_END : OFFER);
  const answer = box.answer.catch((failure: unknown) => {
    console.error(failureMessage(failure));
    return NOT_NOW;
  });
  const choice = await Promise.race([answer, settles]);
  if (typeof choice === 'string') box.close();
  // The box is a program of its own; it is gone before anything else begins.
  await answer;
  return choice;
}

function endsNow(pid: number, processes: ProcessTable): boolean {
  for (const signal of ['SIGTERM', 'SIGKILL'] as const) {
    processes.signal(pid, signal);
    for (let waited = 0; waited < END_WAIT_MS; waited += LOOK_MS) {
      if (!processes.isAlive(pid)) return true;
      processes.sleep(LOOK_MS);
    }
  }
  return false;
}
