import { fileURLToPath } from 'node:url';
import { openShell } from '../shell/open.ts';
import type { Shell, ShellWindow } from '../shell/shell.ts';
import { wordsOf } from './bridge-result.ts';
import { createWindow } from './chart-window.ts';
import { CLIENT_PATH, ORIGIN, pageOf } from './client-surfaces.ts';
import { type BuildSettings, cspHosts, desktopCsp } from './csp.ts';
import { EmbeddedBasemap } from './embedded-basemap.ts';
import { basemapHandlers } from './file-requests.ts';
import { ChartUse } from './instruments/chart-use.ts';
import { feedHandlers } from './instruments/feed-handlers.ts';
import { InstrumentsWindow } from './instruments/instruments-window.ts';
import { startNmea } from './instruments/start-nmea.ts';
import { NOT_BUILT_YET } from './not-built-yet.ts';
import { pageFiles } from './page-files.ts';
import { answerPages } from './page-handlers.ts';
import { ProviderSignIn } from './sign-in.ts';
import { applySecurity, applySessionRules } from './window-rules.ts';

/** The folder of all files that the application ships: the world basemap lies there. */
const SHIPPED_DIR = fileURLToPath(new URL('../../', import.meta.url));

/** The desktop's own part of it: bridge scripts and desktop pages. */
const BUNDLE_DIR = fileURLToPath(new URL('../', import.meta.url));

/** What the pages come from, and the services they were built for. */
export interface Surroundings {
  /** The web client's build. */
  siteFolder: string;
  settings: BuildSettings;
}

export interface LaunchOptions {
  version: string;
  packaged: boolean;
  /** Asked only in the copy that is going to show a window. */
  surroundings(): Promise<Surroundings>;
}

/**
 * One launch of the application, from its first moment to its first page. Null when another copy
 * runs on the profile; this one then ends.
 */
export async function launch(options: LaunchOptions): Promise<Shell | null> {
  const { version, packaged } = options;
  const shell = openShell({ version, packaged, resources: BUNDLE_DIR });
  const { application } = shell;
  application.name = 'DUDAriva';
  process.on('uncaughtException', (error) => console.error('[main] uncaught exception:', error));
  process.on('unhandledRejection', (reason) =>
    console.error('[main] unhandled rejection:', reason),
  );

  const alone = await application.takeSingleInstanceLock().catch((error: unknown) => {
    const folder = application.folder('profile');
    console.error(`DUDAriva can't keep its data in ${folder}: ${wordsOf(error)}.`);
    return application.exit(1);
  });
  if (!alone) {
    // The copy that holds the profile has this launch's arguments.
    application.quit();
    return null;
  }
  application.on('second-launch', () => {
    console.log('[launch] a second launch handed this copy its arguments');
    const [window] = shell.windows;
    if (window?.minimised) window.restore();
    window?.focus();
  });
  application.on('every-window-closed', () => {
    if (process.platform !== 'darwin') application.quit();
  });

  try {
    await application.whenReady();
  } catch (error) {
    console.error(wordsOf(error));
    application.exit(1);
  }
  await startShell(shell, options).catch((error: unknown) => {
    console.error('[main] unhandled rejection:', error);
    // Without a window nobody could end this copy, and it would turn every later one away.
    if (shell.windows.length === 0) application.exit(1);
  });
  return shell;
}

async function startShell(shell: Shell, options: LaunchOptions): Promise<void> {
  const { application, power, session } = shell;
  const { siteFolder, settings } = await options.surroundings();
  const hosts = cspHosts(settings);
  const feeds = await startNmea(shell);
  const instruments = new InstrumentsWindow(shell, feeds.demand);
  const chartUse = new ChartUse(() => instruments.current);

  const signIn = new ProviderSignIn(shell);
  answerPages(shell.channels, {
    ...signIn.handlers,
    ...basemapHandlers(new EmbeddedBasemap(SHIPPED_DIR)),
    ...feedHandlers(feeds),
    ...chartUse.handlers,
    ...NOT_BUILT_YET,
  });

  const folders = {
    site: siteFolder,
    shell: fileURLToPath(new URL('../_desktop', import.meta.url)),
  };
  session.serve(pageFiles(folders, desktopCsp(hosts), options.packaged));
  applySessionRules(session, hosts, () => feeds.signalKServer);

  const openChartWindow = (): ShellWindow => {
    const window = createWindow(shell, feeds);
    applySecurity(window, shell, hosts, signIn);
    chartUse.follow(window);
    return window;
  };
  const chartWindow = openChartWindow();

  application.on('page-gone', ({ page, reason, exitCode }) =>
    console.error(
      `[recovery] a page is gone (${reason}, exit code ${exitCode}, on ${pageOf(page.address)})`,
    ),
  );
  power.on('suspend', () => console.log('[power] suspend'));
  power.on('resume', () => console.log('[power] resume'));
  application.on('activate', () => {
    if (shell.windows.length === 0) openChartWindow().page.load(ORIGIN + CLIENT_PATH);
  });

  await chartWindow.page.load(ORIGIN + CLIENT_PATH).catch((error: unknown) => {
    // Closed before its page was there: the user has changed his mind, or the shell has said why.
    if (!chartWindow.destroyed) throw error;
  });
}
