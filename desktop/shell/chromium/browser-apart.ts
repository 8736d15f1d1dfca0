import { accessSync, constants, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { findBrowser } from '../../../src/node/find-browser.ts';
import { Browser } from './browser.ts';
import { snapFolderOf } from './data-place.ts';
import { displayProblem } from './display.ts';
import { PageServer } from './page-server.ts';

/**
 * A browser on a folder that goes away with it, for a message box while the application has no
 * profile. It says in one sentence why it can't run.
 */
export async function startBrowserApart(
  serveBox: PageServer['serveBox'],
): Promise<{ browser: Browser; end(): Promise<void> }> {
  const problem = displayProblem();
  if (problem !== null) throw new Error(problem);
  const program = findBrowser();
  const server = new PageServer();
  server.serveBox = serveBox;
  const folder = snapFolderOf(program) ?? writableFolder();
  mkdirSync(folder, { recursive: true });
  const dataFolder = mkdtempSync(path.join(folder, 'dudariva-box-'));
  const port = await server.open();
  const browser = new Browser();
  browser.prepare(program, {
    dataFolder,
    crashFolder: null,
    hidden: false,
    engineSwitches: [],
    // A box opens no sockets that a gate would have to judge.
    pagePort: port,
    gatePort: port,
    root: process.getuid?.() === 0,
  });
  return {
    browser,
    async end() {
      await browser.close();
      server.close();
      rmSync(dataFolder, { recursive: true, force: true, maxRetries: 10 });
    },
  };
}

/** After a bad power cut the whole disk may be read-only; some folders lie in memory. */
function writableFolder(): string {
  const folders = [tmpdir(), process.env.XDG_RUNTIME_DIR ?? '', '/dev/shm'];
  return folders.find((folder) => folder !== '' && canWrite(folder)) ?? tmpdir();
}

function canWrite(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}
