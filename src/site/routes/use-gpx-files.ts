import { useCallback, useEffect, useMemo, useState } from 'react';
import { readOpenedFilesBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { decodeXml } from '../../lib/xml-text.ts';
import { takeDroppedFiles } from '../chart-frame/dropped-files.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { GPX_FILE_WORDS as WORDS } from './routes-words.ts';

const GPX_FILE_TYPES = '.gpx,application/gpx+xml,application/xml,text/xml';
const GPX_MIME = 'application/gpx+xml';

export interface GpxFiles {
  /** The result of the last import or export, line by line. */
  notice: readonly string[];
  /** Files that are still read keep their line. */
  forgetNotice(): void;
  choose(): void;
  save(routeId: string): Promise<void>;
}

interface Taken {
  name: string;
  /** Null while it is read. */
  answer: readonly string[] | null;
}

/**
 * Takes in GPX files, however they come, and writes them. Its code comes with the first file. `showNotice`
 * opens what the notice stands in, for files that come without being asked for.
 */
export function useGpxFiles(userId: string, showNotice: () => void): GpxFiles {
  const [taken, setTaken] = useState<readonly Taken[]>([]);
  const add = useCallback((file: Taken) => {
    // Several files may come at once; what was said of earlier ones is over.
    const isBusy = (files: readonly Taken[]) => files.some(({ answer }) => answer === null);
    setTaken((before) => [...(isBusy(before) ? before : []), file]);
  }, []);
  const take = useCallback(
    async (name: string, read: () => Promise<string>) => {
      const file: Taken = { name, answer: null };
      add(file);
      const answer = await importText(userId, read);
      setTaken((before) => before.map((one) => (one === file ? { name, answer } : one)));
    },
    [userId, add],
  );
  const takeFile = useCallback(
    (file: File) =>
      void take(file.name, async () => decodeXml(new Uint8Array(await file.arrayBuffer()))),
    [take],
  );
  useEffect(
    () =>
      readOpenedFilesBridge()?.subscribe(({ name, text }) => {
        void take(name, async () => text);
        showNotice();
      }),
    [take, showNotice],
  );
  useEffect(
    () =>
      takeDroppedFiles((file) => {
        if (/\.gpx$/i.test(file.name)) takeFile(file);
        else add({ name: file.name, answer: [WORDS.notGpx(file.name)] });
        showNotice();
      }),
    [takeFile, add, showNotice],
  );
  const forgetNotice = useCallback(
    () => setTaken((files) => files.filter(({ answer }) => answer === null)),
    [],
  );
  return useMemo(
    () => ({
      notice: noticeOf(taken),
      forgetNotice,
      choose() {
        const input = document.createElement('input');
        Object.assign(input, { type: 'file', accept: GPX_FILE_TYPES });
        input.addEventListener('change', () => {
          const [file] = input.files ?? [];
          if (file) takeFile(file);
        });
        input.click();
      },
      async save(routeId) {
        const say = (answer: string[]) => setTaken([{ name: '', answer }]);
        try {
          const { exportGpx } = await import('./gpx-files.ts');
          const answer = await exportGpx(hostPlatform, userId, routeId);
          say([answer.ok ? answer.notice : answer.failure]);
          if (answer.ok) download(answer.text, answer.filename);
        } catch {
          say([WORDS.unwritable]);
        }
      },
    }),
    [taken, userId, takeFile, forgetNotice],
  );
}

/** Several files are told apart; what is said of all of them is said once. */
function noticeOf(taken: readonly Taken[]): string[] {
  const lines = taken.flatMap(({ name, answer }) => {
    const [first = WORDS.reading(name), ...others] = answer ?? [];
    if (answer?.length === 0) return [];
    const isNamed = taken.length === 1 || first.includes(name);
    return [isNamed ? first : `${name}: ${first}`, ...others];
  });
  return [...new Set(lines)];
}

async function importText(userId: string, read: () => Promise<string>): Promise<string[]> {
  try {
    const { importGpx } = await import('./gpx-files.ts');
    return await importGpx(hostPlatform, userId, await read());
  } catch {
    return [WORDS.unreadable];
  }
}

function download(text: string, filename: string): void {
  const address = URL.createObjectURL(new Blob([text], { type: GPX_MIME }));
  const link = document.createElement('a');
  Object.assign(link, { href: address, download: filename });
  link.click();
  // The browser reads the text after the click.
  setTimeout(() => URL.revokeObjectURL(address), 10_000);
}
