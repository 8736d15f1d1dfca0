import { useCallback, useEffect, useMemo, useState } from 'react';
import { readOpenedFilesBridge } from '../sync/desktop-bridge.ts';
import { hostPlatform } from '../sync/host-platform.ts';
import { GPX_FILE_WORDS as WORDS } from './routes-words.ts';

const GPX_FILE_TYPES = '.gpx,application/gpx+xml,application/xml,text/xml';
const GPX_MIME = 'application/gpx+xml';

export interface GpxFiles {
  /** What came of the last file, line by line. */
  notice: readonly string[];
  choose(): void;
  save(routeId: string): Promise<void>;
}

/** Takes in GPX files, however they come, and writes them. Its code comes with the first file. */
export function useGpxFiles(userId: string | null): GpxFiles {
  const [notice, setNotice] = useState<readonly string[]>([]);
  const importText = useCallback(
    async (read: () => Promise<string>) => {
      if (!userId) return setNotice([WORDS.signedOut]);
      try {
        const { importGpx } = await import('./gpx-files.ts');
        setNotice(await importGpx(hostPlatform, userId, await read()));
      } catch {
        setNotice([WORDS.unreadable]);
      }
    },
    [userId],
  );
  useEffect(
    () => readOpenedFilesBridge()?.subscribe(({ text }) => void importText(async () => text)),
    [importText],
  );
  const take = useCallback((file: File) => importText(() => file.text()), [importText]);
  const takeDropped = useCallback(
    (file: File) => {
      if (/\.gpx$/i.test(file.name)) void take(file);
      else setNotice([WORDS.notGpx(file.name)]);
    },
    [take],
  );
  useFileDrop(takeDropped);
  return useMemo(
    () => ({
      notice,
      choose() {
        const input = document.createElement('input');
        Object.assign(input, { type: 'file', accept: GPX_FILE_TYPES });
        input.addEventListener('change', () => {
          const [file] = input.files ?? [];
          if (file) void take(file);
        });
        input.click();
      },
      async save(routeId) {
        if (!userId) return setNotice([WORDS.signedOut]);
        try {
          const { exportGpx } = await import('./gpx-files.ts');
          const answer = await exportGpx(hostPlatform, userId, routeId);
          setNotice(answer.ok ? [] : [answer.failure]);
          if (answer.ok) download(answer.text, answer.filename);
        } catch {
          setNotice([WORDS.unwritable]);
        }
      },
    }),
    [notice, userId, take],
  );
}

function download(text: string, filename: string): void {
  const address = URL.createObjectURL(new Blob([text], { type: GPX_MIME }));
  const link = document.createElement('a');
  Object.assign(link, { href: address, download: filename });
  link.click();
  // The browser reads the text after the click.
  setTimeout(() => URL.revokeObjectURL(address), 10_000);
}

/** A file may be let go anywhere on the page of the chart. */
function useFileDrop(take: (file: File) => void): void {
  useEffect(() => {
    const allow = (event: DragEvent) => {
      if (!event.dataTransfer?.types.includes('Files')) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'copy';
    };
    const drop = (event: DragEvent) => {
      const [file] = event.dataTransfer?.files ?? [];
      if (!file || event.defaultPrevented) return;
      event.preventDefault();
      take(file);
    };
    window.addEventListener('dragover', allow);
    window.addEventListener('drop', drop);
    return () => {
      window.removeEventListener('dragover', allow);
      window.removeEventListener('drop', drop);
    };
  }, [take]);
}
