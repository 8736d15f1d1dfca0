import { execFile } from 'node:child_process';

const QUICKEST_READER_MS = 1_000;

/** What shows a text on a Linux desktop without a browser: first its own boxes, then a passing notice. */
const TELLERS = (title: string, text: string): [program: string, ...words: string[]][] => [
  ['zenity', '--error', '--no-markup', `--title=${title}`, `--text=${text}`],
  ['kdialog', '--title', title, '--error', text],
  ['yad', '--image=dialog-error', `--title=${title}`, `--text=${text}`, '--button=OK'],
  // It breaks no lines by itself.
  ['xmessage', '-center', '-title', title, text.replaceAll('. ', '.\n')],
  ['notify-send', '--urgency=critical', title, text],
  [
    ...(['gdbus', 'call', '--session', '--dest', 'org.freedesktop.Notifications'] as const),
    ...['--object-path', '/org/freedesktop/Notifications'],
    ...['--method', 'org.freedesktop.Notifications.Notify'],
    ...[title, '0', 'dialog-error', title, text, '[]', "{'urgency': <byte 2>}", '0'],
  ],
];

/** Tells the user something where no window of the application can. Settles when he has read it, or nobody can tell him. */
export async function tellBySystem(title: string, text: string): Promise<void> {
  if (process.platform !== 'linux') return;
  for (const [program, ...words] of TELLERS(title, text)) if (await ran(program, words)) return;
}

/** Whether it has shown something: a box that was closed by its frame ends as if it had failed, only later. */
const ran = (program: string, words: readonly string[]): Promise<boolean> =>
  new Promise((resolve) => {
    const start = performance.now();
    execFile(program, words, (failure) =>
      resolve(failure === null || performance.now() - start > QUICKEST_READER_MS),
    );
  });
