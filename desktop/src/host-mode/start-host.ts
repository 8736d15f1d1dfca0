import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { err, ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { HOST_CHANNELS, HOST_CHART_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import type { Sender, Shell, ShellWindow } from '../../shell/shell.ts';
import { pushTo } from '../channels/broadcast.ts';
import type { HandlersOf } from '../channels/page-handlers.ts';
import type { InstrumentFeeds } from '../instruments/instrument-feeds.ts';
import type { BuildSettings } from '../pages/csp.ts';
import { HostChartPage } from './chart-page.ts';
import { asHostAction } from './commands/host-action.ts';
import { HostCourse } from './commands/hub-course.ts';
import { HostRecording } from './commands/hub-recording.ts';
import { HostRuntime } from './host-runtime.ts';
import { hostSettings } from './host-settings.ts';
import { NO_STORAGE, openHostStores } from './host-stores.ts';
import { hostWindow } from './host-window.ts';
import { composeHost } from './hub-host.ts';
import { staticHostView } from './hub-host-view.ts';
import { hostFileIo, type ProtectedStorage, secureFile } from './hub-secure-store.ts';
import { instrumentTap } from './position/instrument-tap.ts';
import { nodeSystem, platformHost } from './system/hub-host-platform.ts';
import { hostMechanism } from './system/hub-platform.ts';
import { packagedWinHubHelperPath, startWinHubHelper } from './system/hub-win-helper.ts';

const HOST_DIRNAME = 'host';

export interface HostMode {
  /** The chart's menu has an entry for it. */
  isOffered: boolean;
  handlers: HandlersOf<typeof HOST_CHANNELS> & HandlersOf<typeof HOST_CHART_CHANNELS>;
  openHost(): ShellWindow;
  /** The window whose chart phones see. */
  follow(window: ShellWindow): void;
}

export interface HostSurroundings {
  profile: string;
  settings: BuildSettings;
  /** Null in a self-check run, which serves no phone. */
  feeds: InstrumentFeeds | null;
}

/** Prepares Host Mode. The Host itself is made when its window first asks for something. */
export function startHost(shell: Shell, { profile, settings, feeds }: HostSurroundings): HostMode {
  const { application } = shell;
  const { isReleased, joinOrigin, passKeys } = hostSettings(settings);
  const helper = packagedWinHubHelperPath(application.folder('resources'));
  const mechanism = hostMechanism(() => existsSync(helper), process.platform);
  const log = (line: string) => console.log(`[host-mode] ${line}`);
  const folder = join(profile, HOST_DIRNAME);
  const files = { storage: storageOf(shell), io: hostFileIo };
  const course = new HostCourse();
  const recording = new HostRecording(secureFile(join(folder, 'recording.bin'), files), log);
  const chartPage = new HostChartPage(course, recording);
  const window = hostWindow(shell, feeds !== null);
  let runtime: HostRuntime | null = null;

  const hostRuntimeNow = (): HostRuntime | null => {
    if (runtime || !feeds || !isReleased) return runtime;
    const platform = platformHost(mechanism, nodeSystem(), {
      start: () => startWinHubHelper({ path: helper }),
      program: process.execPath,
      parentWindow: () => null,
    });
    if (!platform) return null;
    const made = new HostRuntime({
      mechanism,
      joinOrigin,
      now: Date.now,
      power: shell.power,
      formatDate: (ms) =>
        new Date(ms).toLocaleDateString(undefined, { day: 'numeric', month: 'short' }),
      holdFeed: () => feeds.demand.hold('host'),
      releaseFeed: () => feeds.demand.release('host'),
      setFixTap: instrumentTap(feeds),
      compose: (feed) =>
        composeHost({
          platform,
          feed,
          course,
          recording,
          log,
          randomBytes,
          stores: openHostStores(folder, files),
          jwks: passKeys,
          hostAccount: () => chartPage.account,
          owner: () => chartPage.owner,
          hubVersion: application.version,
          now: Date.now,
        }),
    });
    made.onChange(() => {
      if (window.current) pushTo(window.current.page, HOST_CHANNELS.changed);
    });
    application.whenQuitting(() => made.close());
    chartPage.connect(made);
    runtime = made;
    return made;
  };

  /** The view holds the code by which a phone joins: no other page sees it or presses. */
  const isHostWindow = ({ page }: Sender) => page === window.current?.page;
  return {
    isOffered: isReleased,
    openHost: () => window.open(),
    follow: (chart) => chartPage.follow(chart),
    handlers: {
      ...chartPage.handlers,
      [HOST_CHART_CHANNELS.open]: () => void window.open(),
      [HOST_CHANNELS.view]: (sender) =>
        isHostWindow(sender)
          ? ok(hostRuntimeNow()?.view() ?? staticHostView(mechanism))
          : err('NotTheHostWindow', 'only the Host window may look'),
      [HOST_CHANNELS.act]: async (sender, sent) => {
        if (!isHostWindow(sender)) return err('NotTheHostWindow', 'only the Host window may press');
        const [action, host] = [asHostAction(sent), hostRuntimeNow()];
        if (!action || !host) return err('Refused', 'not a press this window offers');
        await host.perform(action);
        return ok(null);
      },
    },
  };
}

function storageOf({ protectedStorage }: Shell): ProtectedStorage {
  if (!protectedStorage) return NO_STORAGE;
  return {
    isAvailable: () => protectedStorage.available,
    isBasicText: () => protectedStorage.backend === 'basic_text',
    seal: (text) => protectedStorage.seal(text),
    unseal: (bytes) => protectedStorage.unseal(bytes),
  };
}
