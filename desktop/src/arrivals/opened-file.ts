import { open } from 'node:fs/promises';
import { basename } from 'node:path';
import {
  OPEN_FILE_CHANNEL,
  OPEN_FILE_MAX_BYTES,
  type PushValue,
} from '../../../src/desktop-bridge/channels.ts';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { decodeXml } from '../../../src/lib/xml-text.ts';
import type { Dialogs, ShellWindow } from '../../shell/shell.ts';
import { pushTo } from '../channels/broadcast.ts';

type OpenedFile = PushValue<typeof OPEN_FILE_CHANNEL>;

/** What a file that isn't handed over is told to the user with. */
interface Refusal {
  message: string;
  detail: string;
}

/** Why a file is not taken, as a sentence, or null when it is. */
export function fileProblem(name: string, byteLength: number): string | null {
  if (!name.toLowerCase().endsWith('.gpx')) return `${name} is not a GPX file. DUDAriva reads GPX.`;
  if (byteLength === 0) return `${name} is empty — there are no bytes in it to read.`;
  if (byteLength <= OPEN_FILE_MAX_BYTES) return null;
  const megabytes = Math.round(byteLength / 1_000_000);
  return `${name} is ${megabytes} MB. DUDAriva reads GPX files up to ${OPEN_FILE_MAX_BYTES / 1_000_000} MB.`;
}

/** Hands a file to the chart page, or tells the user why not. */
export async function deliverFile(
  window: ShellWindow,
  dialogs: Pick<Dialogs, 'ask'>,
  path: string,
): Promise<void> {
  const file = await readOpenedFile(path);
  if (window.destroyed) return;
  if ('text' in file) pushTo(window.page, OPEN_FILE_CHANNEL, file);
  else await dialogs.ask(window, { type: 'warning', ...file }).answer;
}

async function readOpenedFile(path: string): Promise<OpenedFile | Refusal> {
  const name = basename(path);
  try {
    await using file = await open(path);
    // Judged before it is read: it may be larger than the memory.
    const problem = fileProblem(name, (await file.stat()).size);
    return problem === null
      ? { name, text: decodeXml(await file.readFile()) }
      : { message: 'That file was not imported.', detail: problem };
  } catch (failure) {
    return {
      message: 'That file could not be read.',
      detail: `${name} — ${failureMessage(failure)}`,
    };
  }
}
