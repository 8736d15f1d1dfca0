import { join } from 'node:path';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { compiledPlace } from '../compiled-script.ts';
import { ownPlace, readOwnFile } from '../own-files.ts';
import { PAGE_ORIGIN, WINDOW_PATH } from './origin.ts';
import { SETTINGS, TO_WINDOW, type WindowSettings } from './page/names.ts';

const PAGE_FOLDER = ownPlace('desktop/shell/chromium/page');

/** The scripts of a window: one for the page's own world, one for the bridge's. */
export interface WindowScripts {
  pageWorld: string;
  bridgeWorld: string;
  /** Why there is no bridge script. */
  problem: string | null;
}

export async function windowScripts(
  settings: WindowSettings,
  bridge: string | undefined,
): Promise<WindowScripts> {
  const [pageWorld, own, given] = await Promise.all([
    compiled(join(PAGE_FOLDER, 'page-world.ts')),
    compiled(join(PAGE_FOLDER, 'window-script.ts')),
    bridge === undefined
      ? { code: '', problem: null }
      : compiled(bridge).then(
          (code) => ({ code, problem: null }),
          (error: unknown) => ({ code: '', problem: failureMessage(error) }),
        ),
  ]);
  return { pageWorld, bridgeWorld: bridgeWorld(settings, own, given.code), problem: given.problem };
}

function bridgeWorld(settings: WindowSettings, own: string, bridge: string): string {
  // Frames have the world too, but only the top document of the application gets the script.
  const place = `location.origin === '${PAGE_ORIGIN}' && !location.pathname.startsWith('${WINDOW_PATH}')`;
  return `if (window === window.top && ${place}) {
globalThis.${SETTINGS} = ${JSON.stringify(settings)};
${own}
try {
${bridge}
} catch (error) {
${TO_WINDOW}(JSON.stringify({ kind: 'bridge-failed', message: String(error?.message ?? error) }));
}
}`;
}

async function compiled(module: string): Promise<string> {
  const place = compiledPlace(module);
  const code = await readOwnFile(place);
  if (code === null) throw new Error(`there is no ${place}`);
  return code.toString();
}
