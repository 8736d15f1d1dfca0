import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import type { Dialogs, ShellWindow } from '../../shell/shell.ts';

const PROBE_FILE = 'room.tmp';
const PROBE_BYTES = 64 * 1024;

/** A folder that can't be made says only that it isn't there. */
const NOT_WRITABLE = ['EROFS', 'EACCES', 'EPERM', 'ENOENT'];
const FULL = ['ENOSPC', 'EDQUOT'];

/** Why the application's data can't be kept, as a sentence for the user. */
export function describeFolderFailure(folder: string, failure: unknown): string {
  const code = failure instanceof Error && 'code' in failure ? String(failure.code) : '';
  const cannot = `DUDAriva can't keep its data in ${folder}`;
  if (FULL.includes(code)) return `${cannot}: the disk is full. Free some room on it.`;
  return NOT_WRITABLE.includes(code)
    ? `${cannot}: the folder can't be written to. Allow it, or name another one with --user-data-dir.`
    : `${cannot}: ${failureMessage(failure)}.`;
}

/** A chart is worth having also when nothing new can be kept; whoever uses it must know. */
export async function warnOfFullDisk(
  folder: string,
  dialogs: Pick<Dialogs, 'ask'>,
  window: ShellWindow,
): Promise<void> {
  const probe = join(folder, PROBE_FILE);
  const failure = await writeFile(probe, new Uint8Array(PROBE_BYTES), { flush: true }).catch(
    (reason: unknown) => reason,
  );
  // A probe that can't be removed is overwritten by the next one.
  await rm(probe, { force: true }).catch(() => {});
  if (failure === undefined || window.destroyed) return;
  const sentence = describeFolderFailure(folder, failure);
  console.error(`[profile] ${sentence}`);
  const box = dialogs.ask(window, {
    type: 'warning',
    message: 'Nothing new can be kept',
    detail: `${sentence} Until then, what you add or change now may be lost when DUDAriva ends.`,
  });
  // The log has the sentence, too, where no box can be shown.
  await box.answer.catch(() => {});
}
