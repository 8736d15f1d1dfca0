import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { FILES_DIRNAME } from '../../src/desktop-bridge/channels.ts';
import { goneMeanwhile } from '../../src/lib/dropped-failures.ts';
import { failureMessage } from '../../src/lib/failure-message.ts';
import { openShell } from '../shell/open.ts';
import { ownPlace } from '../shell/own-files.ts';
import { OWN_PAGES } from '../shell/own-pages.ts';
import type { Application, Engine, Shell, ShellOptions, ShellWindow } from '../shell/shell.ts';
import { Arrivals } from './arrivals/arrivals.ts';
import { claimLinkScheme } from './arrivals/scheme-claim.ts';
import { answerPages } from './channels/page-handlers.ts';
import { EmbeddedBasemap } from './chart-store/embedded-basemap.ts';
import { basemapHandlers, fileHandlers, keepPartsOf } from './chart-store/file-requests.ts';
import { DesktopFiles } from './chart-store/files.ts';
import { purgePackCopies } from './chart-store/pack-cache-purge.ts';
import { awakeHandlers } from './chart-window/awake-for-watch.ts';
import { createWindow, NO_FEEDS } from './chart-window/chart-window.ts';
import { displayHandlers, logDisplays } from './chart-window/eink-displays.ts';
import { FullScreens } from './chart-window/full-screen.ts';
import { navLightsHandlers } from './chart-window/nav-lights-notice.ts';
import { PageVisibilities } from './chart-window/page-visibility.ts';
import { waylandSwitches } from './chart-window/wayland-switches.ts';
import { applySecurity, applySessionRules } from './chart-window/window-rules.ts';
import { startHost } from './host-mode/start-host.ts';
import { ChartUse } from './instruments/chart-use.ts';
import { feedHandlers, HARNESS_FEED_HANDLERS } from './instruments/feed-handlers.ts';
import { instrumentsWindow } from './instruments/instruments-window.ts';
import { startNmea } from './instruments/start-nmea.ts';
import { launchersFor } from './launchers/app-launchers.ts';
import { LaunchQuestions } from './launchers/launch-questions.ts';
import { LauncherPrompt } from './launchers/launcher-prompt.ts';
import { loginItemFor } from './launchers/open-at-login.ts';
import { runProgram } from './launchers/run-helper.ts';
import { terminalAnswer } from './launchers/terminal-answer.ts';
import { AppLog, LOG_DIRNAME, teeConsole } from './log/app-log.ts';
import { ConsoleDigest, digestConsole } from './log/console-digest.ts';
import { ApplicationMenu } from './menu/application-menu.ts';
import { HARNESS_OVERNIGHT, startOvernight } from './overnight/start-overnight.ts';
import { CLIENT_PATH, ORIGIN, pageOf } from './pages/client-surfaces.ts';
import { type BuildSettings, cspHosts, desktopCsp, hostsIn, siteOrigins } from './pages/csp.ts';
import { pageFiles } from './pages/page-files.ts';
import { hasSeenWelcome, WELCOME_PATH, welcomeHandlers } from './pages/welcome.ts';
import { describeFolderFailure, warnOfFullDisk } from './profile/data-folder.ts';
import type { ProfileInUse } from './profile/profile-check.ts';
import { settleProfileFolder } from './profile/profile-folder.ts';
import { takeProfile } from './profile/silent-copy.ts';
import { StateFile } from './profile/state-file.ts';
import { ChartRevivals } from './recovery/chart-revival.ts';
import { watchChildProcesses } from './recovery/child-processes.ts';
import { databaseHandlers } from './recovery/database-copy.ts';
import { LastNavigation } from './recovery/last-navigation.ts';
import { refusalOf, runSelfCheck, type SelfCheck, selfCheckIn } from './self-check/self-check.ts';
import { startVerifyR2 } from './self-check/verify-r2.ts';
import { startCrashReports } from './sessions/crash-dumps.ts';
import { recordLaunch, recordQuitPaths } from './sessions/launch-record.ts';
import { PRESENCE_MARKER, Presence } from './sign-in/presence.ts';
import { ProviderSignIn } from './sign-in/sign-in.ts';
import { createUpdater, type ReleaseSettings } from './updates/create-updater.ts';

/** The slowest computers need some ten seconds for the first page. */
const LONGEST_LOAD_MS = 40_000;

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
  /** Where to look for updates; present in builds that can be updated. */
  release?: ReleaseSettings;
  /** What tests put in the place of a person, of the system and of the application's own folder. */
  shell?: Partial<Pick<ShellOptions, 'answerBox' | 'machine' | 'position' | 'resources'>>;
}

/**
 * One launch of the application, from its first moment to its first page. Null when it shows none:
 * another copy runs on the profile, or there is no screen.
 */
export async function launch(options: LaunchOptions): Promise<Shell | null> {
  const { version, packaged } = options;
  const answer = terminalAnswer(process.argv, version);
  if (answer !== null) {
    process.stdout.write(`${answer}\n`);
    return null;
  }
  const selfCheck = selfCheckIn(process.argv);
  const hidden = selfCheck !== null;
  const shell = openShell({
    version,
    packaged,
    resources: ownPlace('desktop'),
    hidden,
    ...options.shell,
  });
  const { application } = shell;
  application.name = 'DUDAriva';
  // Later copies recognise this one by its process title.
  process.title = 'dudariva';
  const log = keepLog(application.folder('home'));
  const settled = settleProfileFolder(shell);

  const profile = application.folder('profile');
  const alone = await takeProfile(shell, { hidden }).catch(async (error: unknown) => {
    const detail = describeFolderFailure(profile, error);
    console.error(detail);
    const box = { type: 'warning', message: "DUDAriva can't start", detail } as const;
    // If the box can't be shown, the sentence still stands in the log.
    if (!hidden) await shell.dialogs.askApart(box).answer.catch(() => {});
    return application.exit(1);
  });
  if (!alone) {
    // The copy that has the profile has this launch's arguments too, or the user wants no other.
    log.discard();
    if (selfCheck) {
      console.error(refusalOf(profile));
      return application.exit(1);
    }
    application.quit();
    return null;
  }
  const logDir = join(profile, LOG_DIRNAME);
  log.open(logDir);
  recordQuitPaths(application, logDir, hidden);
  recordLaunch({
    logDir,
    version,
    packaged,
    arguments: application.arguments,
    environment: process.env,
    harness: hidden,
    engines: [`node ${process.versions.node}`, engineWords(shell.engine)],
  });
  startCrashReports(shell.crashReports, profile);
  for (const name of waylandSwitches(process.env)) application.appendEngineSwitch(name);

  const arrivals = new Arrivals(shell, hidden);
  void claimLinkScheme(application);
  application.on('second-launch', () =>
    console.log('[launch] a second launch handed this copy its arguments'),
  );
  application.on('every-window-closed', () => {
    if (process.platform !== 'darwin') application.quit();
  });

  try {
    await application.whenReady();
  } catch (error) {
    const sentence = failureMessage(error);
    console.error(sentence);
    await shell.dialogs.tellBySystem(sentence);
    process.exitCode = 1;
    application.quit();
    return null;
  }
  const start = { logDir, arrivals, selfCheck, profile: { folder: profile, settled } };
  const shown = buildParts(shell, options, start).then((parts) =>
    showFirstWindow(shell, start, parts),
  );
  await shown.catch((error: unknown) => {
    console.error('[main] unhandled rejection:', error);
    // Without a window nobody could end this copy, and it would turn every later one away.
    if (shell.windows.length === 0 || selfCheck) application.exit(1);
  });
  return shell;
}

interface Start {
  logDir: string;
  arrivals: Arrivals;
  selfCheck: SelfCheck | null;
  profile: ProfileInUse;
}

/** All that windows and their pages call on, and what opens a window with it. */
async function buildParts(
  shell: Shell,
  options: LaunchOptions,
  { logDir, arrivals, selfCheck, profile }: Start,
) {
  const { application, displays, engine, power, session } = shell;
  const { siteFolder, settings } = await options.surroundings();
  const hosts = cspHosts(settings);
  // In place of the real one, which a self-check run doesn't ask.
  const trialPackStore = selfCheck === 'verify' ? await startVerifyR2() : '';
  const packStores = [hosts.r2Packs, trialPackStore].filter(Boolean);
  const files = new DesktopFiles(join(profile.folder, FILES_DIRNAME));
  const presence = new Presence(
    new StateFile(join(profile.folder, PRESENCE_MARKER)),
    options.version,
    siteOrigins(settings),
  );
  await presence.restore();
  application.on('before-end', () => presence.stop());
  const feeds = selfCheck ? null : await startNmea(shell);
  const overnight = selfCheck
    ? HARNESS_OVERNIGHT
    : await startOvernight(shell, { profile: profile.folder, files, packStores: hosts.r2Packs });
  const instruments = instrumentsWindow(shell, feeds);
  const host = startHost(shell, { profile: profile.folder, settings, feeds });
  const chartUse = new ChartUse(() => instruments.current);
  const signIn = new ProviderSignIn(shell);
  const lastNavigation = new LastNavigation(new StateFile(join(profile.folder, 'navigation.json')));
  const cutShort = selfCheck ? null : await lastNavigation.left();
  let isShutDown = false;
  for (const signal of ['SIGTERM', 'SIGHUP'] as const)
    process.on(signal, () => {
      isShutDown = true;
    });
  application.whenQuitting(async () => {
    // Only an end that the user wanted ends it: no failure, no restart, and no system that shuts down.
    const restarts = application.relaunches || updater.restarts;
    const isWanted = !process.exitCode && !restarts && !isShutDown;
    if (isWanted) await lastNavigation.end();
  });
  const revivals = new ChartRevivals({
    application,
    dialogs: shell.dialogs,
    power,
    engine,
    platform: process.platform,
    attendance: shell.attendance,
    kill: (pid) => void process.kill(pid, 'SIGKILL'),
    lastNavigation,
  });
  const visibilities = new PageVisibilities(engine, power);
  const fullScreens = new FullScreens();
  const consoleDigest = new ConsoleDigest();
  let chartWindow: ShellWindow | null = null;
  let windowWithoutPage: ShellWindow | null = null;
  const updater = createUpdater(shell, {
    release: options.release,
    profile: profile.folder,
    site: siteOrigins(settings)[0],
    chartWindow: () => (chartWindow === windowWithoutPage ? null : chartWindow),
    onStatus: () => menu.draw(),
  });
  application.on('before-end', () => updater.install());
  const { loginItem, launchers } = placesInSystem(application);
  const menu = new ApplicationMenu({
    shell,
    instruments,
    presence,
    logDir,
    loginItem,
    launchers,
    updates: updater,
    chartWindow: () => chartWindow,
    openFile: (path) => arrivals.openFile(path),
    onChartLeft: () => chartUse.setChartUse(null),
    onLauncherSet: (added, state) => void launcherPrompt.recordMenuChange(added, state),
  });
  const launcherPrompt = new LauncherPrompt({
    launchers,
    harness: selfCheck !== null,
    userData: profile.folder,
    launch: new LaunchQuestions(),
    ask: (box) => shell.dialogs.ask(chartWindow, box).answer,
    changed: () => menu.refresh(),
  });

  answerPages(shell.channels, {
    ...arrivals.handlers,
    ...menu.handlers,
    ...updater.handlers,
    ...signIn.handlers,
    ...fileHandlers(files, overnight.keepPaths),
    ...overnight.handlers,
    ...basemapHandlers(new EmbeddedBasemap(ownPlace(''))),
    ...(feeds ? feedHandlers(feeds) : HARNESS_FEED_HANDLERS),
    ...chartUse.handlers,
    ...host.handlers,
    ...revivals.handlers,
    ...visibilities.handlers,
    ...fullScreens.handlers,
    ...displayHandlers(displays),
    ...databaseHandlers(shell),
    ...navLightsHandlers(shell.notifications),
    ...awakeHandlers(power),
    ...welcomeHandlers(application, () => launcherPrompt.offer()),
  });
  const policy = desktopCsp(hosts, { connect: [trialPackStore] });
  session.reachOnly(hostsIn(policy));
  const folders = { site: siteFolder, shell: OWN_PAGES, publicSite: siteOrigins(settings)[0] };
  session.serve(pageFiles(folders, policy, options.packaged));
  applySessionRules(session, packStores, () => feeds?.signalKServer ?? null);

  const openChartWindow = (): ShellWindow => {
    const window = createWindow(shell, feeds ?? NO_FEEDS, host.isOffered);
    applySecurity(window, shell, hosts, signIn);
    keepPartsOf(window, files);
    feeds?.demand.follow(window);
    overnight.follow(window);
    arrivals.attach(window);
    chartUse.follow(window);
    host.follow(window);
    if (!selfCheck) revivals.attach(window);
    visibilities.attach(window);
    fullScreens.attach(window);
    digestConsole(consoleDigest, window.page);
    chartWindow = window;
    return window;
  };
  watchChildProcesses(shell, logDir, () => (selfCheck ? null : chartWindow));

  application.on('page-gone', ({ page, reason, exitCode }) => {
    if (revivals.watches(page)) return;
    const path = pageOf(page.address);
    console.error(`[recovery] a page is gone (${reason}, exit code ${exitCode}, on ${path})`);
  });
  power.on('suspend', () => console.log('[power] suspend'));
  power.on('resume', () => console.log('[power] resume'));
  application.on('window-focused', () => void menu.refresh());
  const openChart = () =>
    openChartWindow()
      .page.load(ORIGIN + CLIENT_PATH)
      .catch(goneMeanwhile);
  application.on('activate', () => {
    if (shell.windows.length === 0) void openChart();
  });

  // Phones may be served, or instruments shown, after the chart was closed.
  application.on('second-launch', () => {
    if (!selfCheck && chartWindow?.destroyed) void openChart();
  });

  return {
    ...{ files, packStores, trialPackStore, instruments, host, revivals, updater, menu },
    ...{ loginItem, launchers, launcherPrompt, openChartWindow, cutShort },
    noteWithoutPage(window: ShellWindow | null) {
      windowWithoutPage = window;
    },
  };
}

async function showFirstWindow(
  shell: Shell,
  { selfCheck, profile }: Start,
  parts: Awaited<ReturnType<typeof buildParts>>,
): Promise<void> {
  const { application, session } = shell;
  const { files, packStores, instruments, host, revivals, updater, menu } = parts;
  const { loginItem, launchers, launcherPrompt, cutShort } = parts;
  const firstWindow = parts.openChartWindow();
  void logDisplays(shell.displays);
  if (!selfCheck) await Promise.all([loginItem.repair(), launchers?.repair()]);
  await menu.start();
  if (selfCheck) {
    const openInstruments = () => instruments.open();
    const around = {
      window: firstWindow,
      profile,
      files,
      openInstruments,
      openHost: host.openHost,
    };
    const packStore = parts.trialPackStore;
    return application.exit(await runSelfCheck(selfCheck, { ...around, packStore }));
  }
  const isFirstRun = !hasSeenWelcome(profile.folder);
  const firstPage = isFirstRun ? WELCOME_PATH : CLIENT_PATH;
  if (cutShort !== null && !isFirstRun) revivals.goOn(firstWindow, cutShort);
  const loading = firstWindow.page.load(ORIGIN + firstPage).then(
    () => true,
    (error: unknown) => {
      // Closed before its page was there: the user has changed his mind, or the shell has said why.
      if (!firstWindow.destroyed) console.error('[main] the first page did not load:', error);
      return false;
    },
  );
  // Without a page the rest goes on, the search for an update above all: that may mend it.
  const hasCome = await Promise.race([loading, sleep(LONGEST_LOAD_MS, false, { ref: false })]);
  if (!hasCome) {
    parts.noteWithoutPage(firstWindow);
    void loading.then((isThere) => isThere && parts.noteWithoutPage(null));
  }
  void warnOfFullDisk(profile.folder, shell.dialogs, firstWindow);
  void purgePackCopies(session, profile.folder, packStores);
  // Whoever was under way a moment ago needs the chart, and no question about menus over it.
  if (!isFirstRun && cutShort === null) void launcherPrompt.offer();
  void updater.start();
}

/** Where the system can open the application from. */
function placesInSystem(application: Application) {
  const { env, execPath, platform } = process;
  const home = application.folder('home');
  const host = { packaged: application.packaged, execPath, home, env, run: runProgram };
  return {
    loginItem: loginItemFor(platform, host),
    launchers: launchersFor(platform, {
      ...host,
      desktopDir: application.folder('desktop'),
      resourcesPath: application.folder('resources'),
    }),
  };
}

/** From here on everything that is said is kept, and no failure ends the application. */
function keepLog(home: string): AppLog {
  const log = new AppLog({
    home,
    onFailure: (failure) =>
      void process.stderr.write(`[log] cannot write the log: ${failureMessage(failure)}\n`),
  });
  teeConsole(log);
  // The terminal may be gone long before the application.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
  process.on('uncaughtException', (error) => console.error('[main] uncaught exception:', error));
  process.on('unhandledRejection', (reason) =>
    console.error('[main] unhandled rejection:', reason),
  );
  return log;
}

const engineWords = ({ name, version }: Engine): string =>
  `${name.toLowerCase()} ${version ?? '(first start)'}`;
