/*
 * One chart page at a time is believed, and its messages are passed on to the course, the
 * recording and, once connected, the runtime. The page says which kinds it hears; commands,
 * positions and questions are sent to it only for those kinds, and leaving the page ends them.
 * Look and account are remembered here, so page and runtime may come in either order.
 */
import { ok } from '../../../src/desktop-bridge/bridge-result.ts';
import type { HeardKind, HostLook } from '../../../src/desktop-bridge/channel-values.ts';
import { HOST_CHART_CHANNELS as CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import type { Sender, ShellPage, ShellWindow } from '../../shell/shell.ts';
import { pushTo } from '../channels/broadcast.ts';
import type { PageHandlers } from '../channels/page-handlers.ts';
import type { HostCourse } from './commands/hub-course.ts';
import type { HostRecording } from './commands/hub-recording.ts';
import type { HostRuntime } from './host-runtime.ts';

type Handlers = Omit<
  Pick<PageHandlers, (typeof CHANNELS)[keyof typeof CHANNELS] & keyof PageHandlers>,
  typeof CHANNELS.open
>;

/**
 * The chart page as the boat's server knows it. The page is there first: what it shows and steers by
 * is kept until phones are served.
 */
export class HostChartPage {
  /**
   * Course and recording exist before any runtime, so the page can publish to them at once.
   */
  readonly #course: HostCourse;
  readonly #recording: HostRecording;
  /**
   * The kinds the followed page listens for now; it empties when that page leaves.
   */
  readonly #heard = new Set<HeardKind>();
  #page: ShellPage | null = null;
  #look: HostLook | null = null;
  #account: string | null = null;
  /**
   * Unlike the account, this stays after a sign-out, so the same person signing in again is not
   * taken for a new owner.
   */
  #owner: string | null = null;
  #runtime: HostRuntime | null = null;
  #wasHosting = false;
  /**
   * The last answer noted, against which a change of the runtime is compared.
   */
  #asked = false;
  /**
   * Does nothing while no relay runs, so it may be called at any time.
   */
  #endRelay = () => {};

  constructor(course: HostCourse, recording: HostRecording) {
    this.#course = course;
    this.#recording = recording;
  }

  /** Who is signed in there, also while the account's server is out of reach. */
  get account(): string | null {
    return this.#account;
  }

  /** Who was signed in there last. */
  get owner(): string | null {
    return this.#owner;
  }

  /** Believes this window's page from now on. */
  follow(window: ShellWindow): void {
    const { page } = window;
    // Comes before the new page is set, so that the services let go of the old page first.
    this.#leave();
    this.#page = page;
    const leave = () => {
      // Listeners on an earlier window stay in place; this check keeps its late events from
      // cutting off the page that followed it.
      if (page === this.#page) this.#leave();
    };
    const close = () => {
      if (page !== this.#page) return;
      this.#leave();
      // A closed window doesn't come back as a reloaded page does, so the recording is told
      // separately, even if the page heard nothing at the time.
      this.#recording.chartClosed();
    };
    page.on('navigation-starts', ({ mainFrame, sameDocument }) => {
      // A frame's navigation or a move within the document leaves the page's listeners alive.
      if (mainFrame && !sameDocument) leave();
    });
    page.on('gone', leave);
    window.on('closed', close);
  }

  /** From now on phones can be served. */
  connect(runtime: HostRuntime): void {
    this.#runtime = runtime;
    if (this.#look) runtime.setLook(this.#look);
    // The runtime may report changes that concern neither value, so both are compared and only
    // differences are pushed.
    runtime.onChange(() => {
      if (runtime.asks() !== this.#asked) this.#tellAsks();
      const isHosting = runtime.hosting();
      if (isHosting === this.#wasHosting) return;
      // Noted even when no page hears it; a page that comes later can ask for the present value.
      this.#wasHosting = isHosting;
      if (this.#page && this.#heard.has('recording'))
        pushTo(this.#page, CHANNELS.hostingChanged, isHosting);
    });
    // A page that began to hear positions before now has no relay yet, because there was nothing
    // to start it on.
    if (this.#page && this.#heard.has('gps')) this.#relayGpsTo(this.#page);
  }

  /**
   * Filled in before the constructor's body runs; the handlers may still use the course and
   * recording, since they read them only when called.
   */
  readonly handlers: Handlers = {
    [CHANNELS.look]: this.#fromChart((look) => {
      this.#look = look;
      this.#runtime?.setLook(look);
    }),
    [CHANNELS.account]: this.#fromChart((account) => {
      this.#account = account;
      // Signing out ends the chart's recording but doesn't change whose it is. With "ann" as
      // owner, null and then "ann" again never reaches the change of owner, while "ben" does.
      if (account === null) this.#recording.chartClosed();
      if (account === null || account === this.#owner) return;
      this.#owner = account;
      this.#recording.belongTo(account);
    }),
    [CHANNELS.signalK]: this.#fromChart((fix) => void this.#runtime?.pageFix(fix)),
    [CHANNELS.hears]: this.#fromChart(({ kind, on }, page) => {
      if (!kind) return;
      if (on) return this.#beHeard(kind, page);
      this.#beUnheard(kind);
      // The page is there and shows something else: it isn't about to go on as a reloaded one is.
      if (kind === 'recording') this.#recording.chartClosed();
    }),
    [CHANNELS.course]: this.#fromChart((course) => void this.#course.publish(course)),
    [CHANNELS.courseAnswer]: this.#fromChart((answer) => this.#course.answer(answer.id, answer)),
    [CHANNELS.resumeCourse]: () => ok(this.#course.pushedFollow()),
    [CHANNELS.recording]: this.#fromChart((recording) => void this.#recording.publish(recording)),
    [CHANNELS.recordingAnswer]: this.#fromChart((answer) =>
      this.#recording.answer(answer.id, answer),
    ),
    // This channel needs an answer, so a page that isn't followed gets null instead of silence.
    [CHANNELS.track]: ({ page }, track) =>
      ok(page === this.#page ? this.#recording.append(track) : null),
    [CHANNELS.hosting]: () => ok(this.#runtime?.hosting() ?? false),
  };

  /** Other windows have no chart. */
  #fromChart<Value>(take: (value: Value, page: ShellPage) => void) {
    return ({ page }: Sender, value: Value) => {
      // Compared by identity on each message, so a page loses its say as soon as another window is
      // followed.
      if (page === this.#page) take(value, page);
    };
  }

  #beHeard(kind: HeardKind, page: ShellPage): void {
    // Goes in first, because the question is pushed only to a page already listed as hearing it.
    this.#heard.add(kind);
    if (kind === 'course')
      this.#course.attach((command) => pushTo(page, CHANNELS.courseCommand, command));
    if (kind === 'recording')
      this.#recording.attach((command) => pushTo(page, CHANNELS.recordingCommand, command));
    if (kind === 'gps') this.#relayGpsTo(page);
    // Pushed at once, so the page needn't wait for the next change to learn whether a question is
    // open.
    if (kind === 'asks') this.#tellAsks();
  }

  /** The question may wait in a window that is closed. */
  #tellAsks(): void {
    // Noted also when nobody hears, so that the next change is compared with the present state.
    this.#asked = this.#runtime?.asks() ?? false;
    if (this.#page && this.#heard.has('asks')) pushTo(this.#page, CHANNELS.asks, this.#asked);
  }

  /** The page may come back with another course. */
  #beUnheard(kind: HeardKind): void {
    // A kind that wasn't heard has nothing to end, so a repeated "off" doesn't reset the course or
    // recording again.
    if (!this.#heard.delete(kind)) return;
    if (kind === 'gps') this.#endRelay();
    if (kind !== 'course' && kind !== 'recording') return;
    const service = kind === 'course' ? this.#course : this.#recording;
    service.pageReloading();
    service.attach(null);
  }

  #leave(): void {
    // Walks a copy, since each call deletes from the set.
    for (const kind of [...this.#heard]) this.#beUnheard(kind);
  }

  #relayGpsTo(page: ShellPage): void {
    // Ends an earlier relay first, or the page would get each position twice after saying again
    // that it hears them.
    this.#endRelay();
    // Without a runtime this starts nothing; connecting tries again for a page that hears
    // positions.
    const end = this.#runtime?.relayToChart((relay) => pushTo(page, CHANNELS.gps, relay));
    this.#endRelay = () => {
      end?.();
      this.#endRelay = () => {};
    };
  }
}
