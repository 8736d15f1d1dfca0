import { readOpenedFilesBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { createValueStore, type ReadStore } from '../../lib/value-store.ts';
import { decodeXml } from '../../lib/xml-text.ts';
import { takeDroppedFiles } from '../chart-frame/dropped-files.ts';
import { waypointRejectionText } from '../marks/marks-words.ts';
import { NOT_SAVED } from '../records/change-answer.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { loadAhead } from '../ui/loaded-later.tsx';
import type { GpxImport } from './gpx-files.ts';
import { GPX_FILE_WORDS as WORDS } from './routes-words.ts';

const loadFiles = () => import('./gpx-files.ts');
// The first file may come at sea.
loadAhead(loadFiles);

const GPX_FILE_TYPES = '.gpx,application/gpx+xml,application/xml,text/xml';

interface Taken {
  name: string;
  /** Null while it is read. */
  answer: readonly string[] | null;
}

interface GpxExchangeDeps {
  platform: HostPlatform;
  userId: string;
  /** Opens what the notice stands in, for files that come without being asked for. */
  showNotice(): void;
  onImported(what: GpxImport): void;
}

/**
 * Takes in GPX files, however they come, and writes them. Its value is what came of the last ones, line by
 * line.
 */
export class GpxExchange implements ReadStore<readonly string[]> {
  readonly #deps: GpxExchangeDeps;
  readonly #notice = createValueStore<readonly string[]>([]);
  #taken: readonly Taken[] = [];

  constructor(deps: GpxExchangeDeps) {
    this.#deps = deps;
  }

  readonly get = (): readonly string[] => this.#notice.get();
  readonly subscribe = (listener: () => void): (() => void) => this.#notice.subscribe(listener);

  /** Takes files that are let go over the chart or opened with the application. Returns the end of that. */
  start(): () => void {
    const { showNotice } = this.#deps;
    const endOpened = readOpenedFilesBridge()?.subscribe(({ name, text }) => {
      void this.#take(name, async () => text);
      showNotice();
    });
    const endDropped = takeDroppedFiles((file) => {
      if (/\.gpx$/i.test(file.name)) this.#takeFile(file);
      else this.#add({ name: file.name, answer: [WORDS.notGpx(file.name)] });
      showNotice();
    });
    return () => {
      endOpened?.();
      endDropped();
    };
  }

  /** Files that are still read keep their line. */
  readonly forgetNotice = (): void =>
    this.#set(this.#taken.filter(({ answer }) => answer === null));

  readonly choose = (): void => {
    const input = document.createElement('input');
    Object.assign(input, { type: 'file', accept: GPX_FILE_TYPES });
    input.addEventListener('change', () => {
      const [file] = input.files ?? [];
      if (file) this.#takeFile(file);
    });
    input.click();
  };

  readonly save = async (routeId: string): Promise<void> => {
    const say = (answer: string) => this.#set([{ name: '', answer: [answer] }]);
    try {
      const { exportGpx } = await loadFiles();
      const answer = await exportGpx(this.#deps.platform, this.#deps.userId, routeId);
      say(answer.ok ? answer.notice : answer.failure);
      if (answer.ok) download(answer);
    } catch {
      say(WORDS.unwritable);
    }
  };

  #takeFile(file: File): void {
    void this.#take(file.name, async () => decodeXml(new Uint8Array(await file.arrayBuffer())));
  }

  async #take(name: string, read: () => Promise<string>): Promise<void> {
    const file: Taken = { name, answer: null };
    this.#add(file);
    const answer = await this.#import(read);
    this.#set(this.#taken.map((one) => (one === file ? { name, answer } : one)));
  }

  async #import(read: () => Promise<string>): Promise<readonly string[]> {
    const { platform, userId, onImported } = this.#deps;
    let text: string | null = null;
    try {
      const { importGpx } = await loadFiles();
      text = await read();
      const what = await importGpx(platform, userId, text);
      onImported(what);
      return what.lines;
    } catch {
      return [text === null ? WORDS.unreadable : waypointRejectionText(NOT_SAVED)];
    }
  }

  /** Several files may come at once; what was said of earlier ones is over. */
  #add(file: Taken): void {
    const isBusy = this.#taken.some(({ answer }) => answer === null);
    this.#set([...(isBusy ? this.#taken : []), file]);
  }

  #set(taken: readonly Taken[]): void {
    this.#taken = taken;
    this.#notice.set(noticeOf(taken));
  }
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

/** Everything that a file can take of an account's marks and routes. */
export async function saveAllAsGpx(
  platform: HostPlatform,
  userId: string,
  title: string,
): Promise<void> {
  const { exportAllGpx } = await loadFiles();
  download(await exportAllGpx(platform, userId, title));
}

function download({ text, type, filename }: { text: string; type: string; filename: string }) {
  const address = URL.createObjectURL(new Blob([text], { type }));
  const link = document.createElement('a');
  Object.assign(link, { href: address, download: filename });
  link.click();
  // The browser reads the text after the click.
  setTimeout(() => URL.revokeObjectURL(address), 10_000);
}
