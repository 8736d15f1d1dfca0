import { CHART_LINK_CHANNEL, READY_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import { goneMeanwhile } from '../../../src/lib/dropped-failures.ts';
import type {
  ApplicationEvents,
  Sender,
  Shell,
  ShellPage,
  ShellWindow,
} from '../../shell/shell.ts';
import { pushTo } from '../channels/broadcast.ts';
import type { HandlersOf } from '../channels/page-handlers.ts';
import { whenWindowCanCarryNotice } from '../chart-window/carries-notice.ts';
import { chartLinkIn, isChartLink, pageReceivesChartLinks } from '../pages/chart-link.ts';
import { pageOf } from '../pages/client-surfaces.ts';
import { isJoinLink, joinLinkIn } from '../pages/join-link.ts';
import { ArrivalQueue } from './arrival-queue.ts';
import { givenFiles } from './given-files.ts';
import { deliverFile } from './opened-file.ts';

type Launch = ApplicationEvents['second-launch'];

const JOIN_ON_DESKTOP = {
  message: 'Connect from a phone',
  detail:
    "This link connects a phone to a boat's Host. Open it on the phone you want to connect, in DUDAriva. This computer doesn't join a Host this way.",
};

/**
 * What reaches the application from outside its windows: files and links, given to this launch, to a
 * later one or by the system. Each waits until the chart page, or a person, can take it.
 */
export class Arrivals {
  readonly #shell: Pick<Shell, 'application' | 'dialogs' | 'windows'>;
  readonly #files = new ArrivalQueue<string>();
  readonly #chartLinks = new ArrivalQueue<string>();
  readonly #joinNotices = new ArrivalQueue<null>();
  #chartPage: ShellPage | null = null;
  #joinNoticeOpen = false;

  constructor(shell: Pick<Shell, 'application' | 'dialogs' | 'windows'>, harness = false) {
    this.#shell = shell;
    const { application } = shell;
    application.on('open-file', (file) => {
      file.prevent();
      this.openFile(file.path);
    });
    application.on('open-link', (link) => {
      link.prevent();
      this.#offerLink(link.address);
    });
    application.on('second-launch', (launch) => {
      if (harness)
        console.log('  (a DUDAriva launch arrived during this harness run and was turned away)');
      else this.#takeLaunch(launch);
    });
    this.#offerIn({ arguments: application.arguments, folder: process.cwd() });
  }

  /** Gives a file to the chart page, as soon as that listens. */
  openFile(path: string): void {
    this.#files.offer(path);
  }

  get handlers(): HandlersOf<typeof READY_CHANNELS> {
    return {
      [READY_CHANNELS.openFile]: ({ page, window }) => {
        if (page !== this.#chartPage) return;
        this.#files.attach((path) => void this.#deliverFile(window, path));
      },
      [READY_CHANNELS.chartLink]: ({ page }: Sender) => {
        if (page !== this.#chartPage || !pageReceivesChartLinks(pageOf(page.address))) return;
        this.#chartLinks.attach((link) => pushTo(page, CHART_LINK_CHANNEL, link));
      },
    };
  }

  /** From now on things go to this chart window, for as long as it is open. */
  attach(window: ShellWindow): void {
    const { page } = window;
    this.#chartPage = page;
    page.on('navigation-starts', ({ mainFrame, sameDocument }) => {
      if (mainFrame && !sameDocument && page === this.#chartPage) this.#hold();
    });
    window.on('closed', () => {
      if (page !== this.#chartPage) return;
      this.#hold();
      this.#joinNotices.detach();
    });
    whenWindowCanCarryNotice(window, () =>
      this.#joinNotices.attach(() => void this.#showJoinNotice(window)),
    );
  }

  /** Until the next document says that it listens. */
  #hold(): void {
    this.#files.detach();
    this.#chartLinks.detach();
  }

  /** Somebody who starts the application again wants to see it. */
  #takeLaunch(launch: Launch): void {
    this.#offerIn(launch);
    const [window] = this.#shell.windows;
    if (window?.minimised) window.restore();
    window?.focus();
  }

  /** The files of one command line, and one link at most. */
  #offerIn({ arguments: argv, folder }: Launch): void {
    for (const file of givenFiles(argv, folder)) this.openFile(file);
    if (joinLinkIn(argv)) this.#joinNotices.offer(null);
    else this.#offerLink(chartLinkIn(argv));
  }

  #offerLink(link: string | null): void {
    if (isJoinLink(link)) this.#joinNotices.offer(null);
    else if (isChartLink(link)) this.#chartLinks.offer(link);
  }

  async #deliverFile(window: ShellWindow, path: string): Promise<void> {
    await deliverFile(window, this.#shell.dialogs, path).catch((failure: unknown) =>
      console.error('[file] an opened file was not answered:', failure),
    );
  }

  async #showJoinNotice(window: ShellWindow): Promise<void> {
    if (this.#joinNoticeOpen || window.destroyed) return;
    this.#joinNoticeOpen = true;
    console.log(`[join] a join link was answered: ${JOIN_ON_DESKTOP.message}`);
    const box = this.#shell.dialogs.ask(window, {
      type: 'info',
      ...JOIN_ON_DESKTOP,
      buttons: ['OK'],
    });
    await box.answer.catch(goneMeanwhile);
    this.#joinNoticeOpen = false;
  }
}
