/*
 * Turns raw progress events, a clock reading and the online state into the view that the strip
 * shows, and errors into sentences for the user. The tracker groups events into legs, and view()
 * derives the phase afresh from the last leg and the time since bytes last arrived, so it has to
 * be called again as time passes for silence to show. start() clears the state before each
 * attempt, and progress() then fills it. Views outside a running download come from plain
 * functions that keep no state. Times are milliseconds on one clock chosen by the caller.
 */
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { tellsFullDisk } from '../../../src/lib/tells-full-disk.ts';
import { isFiniteNumber, membersOf } from '../../../src/lib/unknown-values.ts';
import {
  LABELS,
  type StripAction,
  type StripActionId,
  type StripBar,
  type StripView,
} from './strip-view.ts';
import { megabytes } from './update-policy.ts';

/**
 * Counted from the last event that brought new bytes, not from the last event.
 */
export const STALL_MS = 20_000;
const STARTING_QUIET_MS = 20_000;
/**
 * A shorter gap while offline still shows as downloading, so a brief loss of connection does not
 * make the strip flicker.
 */
const OFFLINE_MS = 3_000;
/**
 * An estimate needs 8 s of the current leg and at least 4 measured intervals within the last 10 s,
 * whose standard deviation is at most half their mean. Its words then stay for 10 s, unless the
 * rate turns unsteady or a new leg begins.
 */
const ETA_RULES = {
  warmupMs: 8_000,
  windowMs: 10_000,
  minIntervals: 4,
  maxVariation: 0.5,
  holdMs: 10_000,
};

const KB = 1_000;
const MB = 1_000_000;

/**
 * Restart is absent, so in the ready view only installing on quit is drawn as primary.
 */
const PRIMARY: readonly StripActionId[] = ['update', 'retry', 'install-on-quit'];

const action = (id: StripActionId, label: string = LABELS[id]): StripAction => ({
  id,
  label,
  primary: PRIMARY.includes(id),
});

/** One run of progress with one total: the whole file, or only what has changed in it. */
interface DownloadLeg {
  /**
   * Set once by legKind, when the leg begins; it decides the headline and whether a percentage can
   * be given.
   */
  kind: 'whole' | 'changes' | 'unknown';
  total: number;
  transferred: number;
}

interface Sample {
  at: number;
  transferred: number;
}

/** Follows one download, and words how it is getting on. */
export class DownloadTracker {
  readonly version: string;
  readonly #fileSizes: readonly number[];
  /**
   * Oldest first; the last one is current. Earlier legs are kept because they tell that changes
   * were tried before, and how much has come in all.
   */
  #legs: DownloadLeg[] = [];
  /**
   * Of the current leg only, since a rate across two legs would mix unrelated byte counts.
   */
  #samples: Sample[] = [];
  #startedAt = 0;
  #legStartedAt = 0;
  #lastBytesAt = 0;
  /**
   * The words last shown and when they were worked out, so that #eta can hold them.
   */
  #shownEta: { words: string; at: number } | null = null;

  /** `fileSizes`: of the update's files, as the feed lists them. */
  constructor(version: string, fileSizes: readonly number[]) {
    this.version = version;
    this.#fileSizes = fileSizes;
  }

  /**
   * Leaves #legStartedAt and #lastBytesAt alone: both are read only once there is a leg, and the
   * event that opens a leg sets them.
   */
  start(now: number): void {
    this.#legs = [];
    this.#samples = [];
    this.#startedAt = now;
    this.#shownEta = null;
  }

  /** Takes in an event of the download; false when the event is of no use. */
  progress(event: unknown, now: number): boolean {
    const { transferred, total } = membersOf(event);
    // A total above zero is required here because the view divides by it.
    if (!isFiniteNumber(transferred) || !isFiniteNumber(total) || transferred < 0 || total <= 0)
      return false;
    const leg = this.#leg;
    // Another total, or a count that went down, means that a new run has begun. With 1 MB of 1 MB
    // followed by 2 MB of 3 MB, the second event opens a second leg.
    if (!leg || leg.total !== total || transferred < leg.transferred) {
      this.#legs.push({ kind: legKind(total, this.#fileSizes), total, transferred });
      this.#samples = [{ at: now, transferred }];
      this.#legStartedAt = now;
      this.#lastBytesAt = now;
      this.#shownEta = null;
      return true;
    }
    // An event that repeats the same count doesn't renew this time, so repeated events can't put
    // off the stall.
    if (transferred > leg.transferred) this.#lastBytesAt = now;
    leg.transferred = transferred;
    this.#samples.push({ at: now, transferred });
    // Samples older than 20 s go, twice the window that #eta reads, but two stay in any case. This
    // bounds the list during a long download.
    while (this.#samples.length > 2 && now - this.#samples[0]!.at > 2 * ETA_RULES.windowMs)
      this.#samples.shift();
    return true;
  }

  /** The percentage of the current leg; null while the total is unknown. */
  get percent(): number | null {
    const leg = this.#leg;
    return leg && !this.#overallTotalUnknown ? wholePercent(leg.transferred, leg.total) : null;
  }

  view(now: number, online: boolean): StripView {
    const { version } = this;
    const leg = this.#leg;
    const cancel = [action('cancel')];
    const still = { kind: 'indeterminate', moving: false } as const;
    const moving = { kind: 'indeterminate', moving: true } as const;
    // No event has been taken in yet, so there are no amounts to word and silence is measured from
    // start().
    if (!leg) {
      if (!online)
        return {
          phase: 'offline',
          headline: 'No connection',
          tone: 'warning',
          bar: still,
          detail: `DUDAriva ${version} will download when the connection returns.`,
          valueText: 'Waiting for a connection',
          actions: cancel,
        };
      const quietMs = now - this.#startedAt;
      const quiet =
        quietMs >= STARTING_QUIET_MS ? ` no progress reported for ${duration(quietMs)}` : '';
      return {
        phase: 'starting',
        headline: `Downloading DUDAriva ${version}`,
        tone: 'calm',
        detail: `Starting…${quiet}`,
        bar: moving,
        valueText: 'Starting',
        actions: cancel,
      };
    }
    const unknown = this.#overallTotalUnknown;
    const percent = wholePercent(leg.transferred, leg.total);
    // `held` freezes the bar: a determinate one carries the flag, an indeterminate one stops
    // moving.
    const bar = (held: boolean): StripBar =>
      unknown
        ? { kind: 'indeterminate', moving: !held }
        : { kind: 'determinate', fraction: leg.transferred / leg.total, percent, held };
    // Comes before the offline and stall checks, because no more bytes are expected for a full leg
    // and silence is normal then. The empty list of actions also means that the session ignores a
    // cancel in this phase.
    if (leg.transferred >= leg.total)
      return {
        phase: 'verifying',
        headline: `Checking DUDAriva ${version}`,
        tone: 'calm',
        detail: 'Making sure the download is complete and signed.',
        bar: unknown ? moving : { kind: 'determinate', fraction: 1, percent: 100, held: false },
        valueText: unknown ? 'Checking the download' : '100 percent, checking the download',
        actions: [],
      };
    // Without an overall total, the sum over all legs is shown rather than the share of the
    // current one, which would jump back with each new run.
    const soFar = unknown
      ? `${amount(this.#received)} so far`
      : amountOf(leg.transferred, leg.total);
    const valueText = unknown ? soFar : `${percent} percent, ${soFar}`;
    const quietMs = now - this.#lastBytesAt;
    // Tested before the stall, so that silence without a connection is blamed on the connection
    // and offers no retry.
    if (!online && quietMs >= OFFLINE_MS)
      return {
        phase: 'offline',
        headline: 'No connection',
        tone: 'warning',
        bar: bar(true),
        detail: `Offline at ${soFar}. Waiting for the connection.`,
        valueText,
        actions: cancel,
      };
    if (quietMs >= STALL_MS)
      return {
        phase: 'stalled',
        headline: 'Download stalled',
        tone: 'warning',
        bar: bar(true),
        detail: `No data for ${duration(quietMs)} at ${soFar}. Retry starts over.`,
        valueText,
        actions: [action('retry'), ...cancel],
      };
    const fellBack = this.#fellBack;
    const details = [
      `${percent}%`,
      soFar,
      fellBack ? 'the changes could not be applied' : null,
      this.#eta(now, leg),
    ];
    return {
      phase: 'downloading',
      headline:
        leg.kind === 'changes'
          ? `Downloading DUDAriva ${version} — only the changes`
          : `Downloading ${fellBack ? 'all of ' : ''}DUDAriva ${version}`,
      detail: unknown ? soFar : details.filter(Boolean).join(' · '),
      tone: 'calm',
      bar: bar(false),
      valueText,
      actions: cancel,
    };
  }

  get #leg(): DownloadLeg | undefined {
    return this.#legs.at(-1);
  }

  get #received(): number {
    return this.#legs.reduce((sum, { transferred }) => sum + transferred, 0);
  }

  /** Changes that come in several runs have no total of their own. */
  get #overallTotalUnknown(): boolean {
    // A single run of changes still has a usable total; from the second on, neither percentage nor
    // fraction is given. Once a whole file follows, its total counts again.
    const changes = this.#legs.filter(({ kind }) => kind === 'changes');
    return changes.length > 1 && this.#leg?.kind === 'changes';
  }

  /** The changes could not be applied, and the whole file is coming. */
  get #fellBack(): boolean {
    return this.#leg?.kind === 'whole' && this.#legs.some(({ kind }) => kind === 'changes');
  }

  /** The time left in words, renewed only now and then; null while the rate is unsteady. */
  #eta(now: number, { total, transferred }: DownloadLeg): string | null {
    // Old samples leave the window by the clock, not by new events, so an estimate also fades when
    // events stop coming.
    const window = this.#samples.filter(({ at }) => now - at <= ETA_RULES.windowMs);
    // Checked before the held words are used: an unsteady rate drops them at once rather than
    // after 10 s. A steady window also has at least five samples, which makes the first and last
    // below certain to exist.
    if (now - this.#legStartedAt < ETA_RULES.warmupMs || !steadyRate(window)) {
      this.#shownEta = null;
      return null;
    }
    if (this.#shownEta && now - this.#shownEta.at < ETA_RULES.holdMs) return this.#shownEta.words;
    const [first, last] = [window[0]!, window.at(-1)!];
    // Bytes per second over the whole window. With 10 MB in 10 s and 85 MB left, the rate is 1
    // MB/s and 85 s remain.
    const rate = (last.transferred - first.transferred) / ((last.at - first.at) / 1000);
    this.#shownEta = rate > 0 ? { words: timeLeft((total - transferred) / rate), at: now } : null;
    return this.#shownEta?.words ?? null;
  }
}

function legKind(total: number, fileSizes: readonly number[]): DownloadLeg['kind'] {
  // Sizes that are zero, negative or not finite would spoil the minimum below.
  const sizes = fileSizes.filter((size) => Number.isFinite(size) && size > 0);
  if (sizes.includes(total)) return 'whole';
  // With a single size of 95 MB, a total of 1 MB is changes and 100 MB is unknown. The length
  // check matters because Math.min() of nothing is Infinity, which would make every total count as
  // changes.
  return sizes.length > 0 && total < Math.min(...sizes) ? 'changes' : 'unknown';
}

function steadyRate(samples: readonly Sample[]): boolean {
  // The slice drops the first sample, so samples[index] is the one before the current. Pairs with
  // the same time are left out, as they would divide by zero.
  const rates = samples.slice(1).flatMap(({ at, transferred }, index) => {
    const before = samples[index]!;
    return at > before.at ? [(transferred - before.transferred) / (at - before.at)] : [];
  });
  if (rates.length < ETA_RULES.minIntervals) return false;
  const mean = rates.reduce((sum, rate) => sum + rate, 0) / rates.length;
  const variance = rates.reduce((sum, rate) => sum + (rate - mean) ** 2, 0) / rates.length;
  // Rates of 1, 1, 1 and 3 have a mean of 1.5 and a deviation of about 0.87, above the limit of
  // 0.75, so they are unsteady. A mean of zero gives no estimate either.
  return mean > 0 && Math.sqrt(variance) <= ETA_RULES.maxVariation * mean;
}

export function timeLeft(seconds: number): string {
  if (seconds < 50) return 'less than a minute left';
  const minutes = seconds / 60;
  if (minutes < 10) return `about ${Math.max(1, Math.round(minutes))} min left`;
  // Steps of five minutes end at 55: from 57.5 on they would round to 60 min, so hours take over
  // there.
  if (minutes < 57.5) return `about ${Math.round(minutes / 5) * 5} min left`;
  // Quarters of an hour: 100 min is 6.67, rounded to 7, which gives 1 h and three quarters, so 45
  // min.
  const quarters = Math.round(minutes / 15);
  const rest = quarters % 4;
  return `about ${Math.floor(quarters / 4)} h${rest === 0 ? '' : ` ${rest * 15} min`} left`;
}

/** An amount with one decimal, rounded down. */
const tenthsOf = (bytes: number): string => (Math.floor(bytes / 100_000) / 10).toFixed(1);

export function amountOf(part: number, total: number): string {
  // Keeps the part between 0 and the total, so more bytes than announced don't show.
  const held = Math.min(total, Math.max(0, part));
  // The total picks the unit for both numbers. The part rounds down while the total shows at least
  // 1 kB, so 400 of 400 bytes reads "0 of 1 kB".
  if (total < MB) return `${Math.floor(held / KB)} of ${Math.max(1, Math.round(total / KB))} kB`;
  const whole =
    total < 10 * MB ? (Math.round(total / 100_000) / 10).toFixed(1) : Math.round(total / MB);
  return `${tenthsOf(held)} of ${whole} MB`;
}

export function amount(bytes: number): string {
  if (bytes < MB) return `${Math.floor(bytes / KB)} kB`;
  return bytes < 10 * MB ? `${tenthsOf(bytes)} MB` : `${Math.floor(bytes / MB)} MB`;
}

/** 100 only when everything is there. */
function wholePercent(part: number, total: number): number {
  if (total <= 0) return 0;
  if (part >= total) return 100;
  // The cap at 99 holds even if the division rounds up: 94,999,999 of 95,000,000 bytes stays at
  // 99.
  return Math.min(99, Math.max(0, Math.floor((part / total) * 100)));
}

/** For the menu, which shouldn't change with every percent. */
export const menuPercent = (percent: number | null): number | null =>
  percent === null ? null : Math.floor(percent / 10) * 10;

/**
 * Rounds down, so 119 s reads "1 min".
 */
function duration(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000));
  return seconds < 60 ? `${seconds} s` : `${Math.floor(seconds / 60)} min`;
}

/** A view outside a running download. */
const restingView = (
  phase: StripView['phase'],
  headline: string,
  detail: string,
  actions: StripAction[],
): StripView => ({
  phase,
  headline,
  detail,
  actions,
  tone: phase === 'failed' ? 'warning' : 'calm',
  bar: { kind: 'none' },
  valueText: '',
});

/** `elsewhere`: why it has to be got by hand, and whether there is a page for that. */
export const offerView = (
  version: string,
  bytes: number | null,
  elsewhere: { why: string; page: string | null } | null = null,
): StripView =>
  restingView(
    'offer',
    `DUDAriva ${version} is available${bytes === null ? '' : ` · ${megabytes(bytes)}`}`,
    elsewhere?.why ?? 'Nothing downloads until you choose.',
    elsewhere
      ? [...(elsewhere.page === null ? [] : [action('update', OPEN_PAGE)]), action('later')]
      : [action('update'), action('later')],
  );

/**
 * offerView above reads this only when it is called, so it must not be called while this module is
 * still loading.
 */
export const OPEN_PAGE = 'Open the Download Page';

export const readyView = (version: string): StripView =>
  restingView(
    'ready',
    `DUDAriva ${version} is ready`,
    'It installs when you quit. Restart now only if nobody is relying on the chart.',
    [action('install-on-quit'), action('restart')],
  );

/**
 * Keeps the id `retry` under another label, so the session starts a download for it as for any
 * retry.
 */
export const cancelledView = (): StripView =>
  restingView(
    'cancelled',
    'Download cancelled',
    'Nothing was installed. Downloading again starts over.',
    [action('retry', 'Download again'), action('later')],
  );

export interface FailureReason {
  sentence: string;
  retryable: boolean;
}

/**
 * The sentence must end as a full sentence, since another may be appended. Without a retry, only
 * closing is offered.
 */
export const failedView = ({ sentence, retryable }: FailureReason): StripView =>
  restingView(
    'failed',
    'The update did not download',
    retryable ? `${sentence} Retry starts over.` : sentence,
    retryable ? [action('retry'), action('later')] : [action('close')],
  );

/**
 * refusal() puts one of the next two codes on its error and failureReason compares them exactly,
 * so both sides have to use these constants.
 */
const INVALID_SIGNATURE = 'ERR_UPDATER_INVALID_SIGNATURE';
const WRONG_VERSION = 'ERR_UPDATER_WRONG_VERSION';
export const CHECKSUM_MISMATCH = 'ERR_CHECKSUM_MISMATCH';

/** A downloaded file is not taken. `isSigned`: it is the maker's, and another version than it was offered as. */
export const refusal = (version: string, reason: string, isSigned = false): Error =>
  Object.assign(new Error(`DUDAriva ${version} was not installed: ${reason}`), {
    code: isSigned ? WRONG_VERSION : INVALID_SIGNATURE,
  });

const UNREACHABLE =
  /ERR_INTERNET_DISCONNECTED|ERR_NAME_NOT_RESOLVED|ERR_ADDRESS_UNREACHABLE|ENOTFOUND|EAI_AGAIN/;
const DROPPED =
  /net::ERR_|ECONNRESET|ETIMEDOUT|ECONNREFUSED|EPIPE|socket hang up|Response ends without/i;

/** What went wrong, as a sentence that tells the user whether trying again can help. */
export function failureReason(error: unknown): FailureReason {
  // Anything can be thrown, so each member is used only after its type has been checked.
  const { code: givenCode, message: givenMessage, statusCode } = membersOf(error);
  const code = typeof givenCode === 'string' ? givenCode : '';
  const message = typeof givenMessage === 'string' ? givenMessage : failureMessage(error);
  // Some errors carry the telling word in the code and others in the message, so the network
  // patterns look at both.
  const either = `${code}\n${message}`;
  // Has to come first: the message from refusal() contains "was not installed:" for a wrong
  // version too, and the next test would report it as unsigned.
  if (code === WRONG_VERSION)
    return {
      sentence:
        'DUDAriva refused it: it is not the version that was offered. Nothing was installed.',
      retryable: false,
    };
  if (code === INVALID_SIGNATURE || /not signed|was not installed:/i.test(message))
    return {
      sentence: 'DUDAriva refused it: it is not signed by ZAVO. Nothing was installed.',
      retryable: false,
    };
  const retry = (sentence: string) => ({ sentence, retryable: true });
  if (code === CHECKSUM_MISMATCH || /checksum mismatch/i.test(message))
    return retry('The download arrived damaged and was thrown away.');
  if (code === 'ENOSPC' || tellsFullDisk(message))
    return retry('There is not enough free disk space.');
  // Before DROPPED, whose broad net::ERR_ would also match net::ERR_NAME_NOT_RESOLVED.
  if (UNREACHABLE.test(either)) return retry('The update server could not be reached.');
  if (DROPPED.test(either)) return retry('The connection dropped.');
  // Falls back to a code such as HTTP_ERROR_404, from which it takes "404".
  const status =
    typeof statusCode === 'number' ? statusCode : /^HTTP_ERROR_(\d{3})$/.exec(code)?.[1];
  return retry(
    status === undefined
      ? 'Something went wrong while downloading.'
      : `The update server could not provide the file (HTTP ${status}).`,
  );
}
