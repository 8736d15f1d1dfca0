import { fileURLToPath } from 'node:url';
import { bundle } from '../bundle.ts';
import { PAGE_ORIGIN, WINDOW_PATH } from './origin.ts';
import { SETTINGS, TO_WINDOW, type WindowSettings } from './page/names.ts';

const PAGE_FOLDER = fileURLToPath(new URL('./page/', import.meta.url));

/** The scripts of a window: one for the page's own world, one for the bridge's. */
export interface WindowScripts {
  pageWorld: string;
  bridgeWorld: string;
  /** Why the bridge script could not be built. */
  problem: string | null;
}

export async function windowScripts(
  settings: WindowSettings,
  bridge: string | undefined,
): Promise<WindowScripts> {
  const [pageWorld, own, given] = await Promise.all([
    bundled(`${PAGE_FOLDER}page-world.ts`),
    bundled(`${PAGE_FOLDER}window-script.ts`, 'dudarivaWindow'),
    bridge === undefined
      ? { code: '', problem: null }
      : bundled(bridge).then(
          (code) => ({ code, problem: null }),
          (error: unknown) => ({ code: '', problem: wordsOf(error) }),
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
dudarivaWindow.startWindowScript();
try {
${bridge}
} catch (error) {
${TO_WINDOW}(JSON.stringify({ kind: 'bridge-failed', message: String(error?.message ?? error) }));
}
}`;
}

const built = new Map<string, Promise<string>>();

/** One script from a module and all it imports. The shell's own are made once. */
function bundled(entry: string, globalName?: string): Promise<string> {
  const known = built.get(entry);
  if (known) return known;
  const making = bundle(entry, globalName);
  if (entry.startsWith(PAGE_FOLDER)) built.set(entry, making);
  return making;
}

function wordsOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
