/**
 * Decides from heartbeats and regular ticks whether a page's script is stuck and when to end it. A
 * load opens a fresh record, each heartbeat renews its clock, and a tick first rules out what
 * isn't the page's doing, such as a hidden window, sleep or a held-up core, before it compares the
 * silence with a limit. Nothing is ended here: the tick returns a step for the caller to act on,
 * and the describe functions turn steps and heartbeats into log words, or null where there is
 * nothing to tell. An attempt counts from the moment its step is returned.
 */
const PAGE_WATCHDOG = {
  silenceMs: 15_000,
  /** With somebody at the window, who may be waiting for it; also after the reader chose to wait. */
  attendedSilenceMs: 45_000,
  presenceMs: 30_000,
  bootWindowMs: 90_000,
  bootSilenceMs: 60_000,
  /** A longer pause between two ticks is the core's own, not the page's. */
  stallMs: 5000,
  asleepCapMs: 60_000,
  /** When a page hasn't ended by then, the second of the `endingMeans` is tried. */
  confirmMs: 10_000,
  lateBeatMs: 5000,
};

/**
 * Well below stallMs, so ticks at this pace don't pass for a stall. A limit is noticed at the
 * first tick that reaches it, up to one such interval late.
 */
export const WATCHDOG_TICK_MS = 1000;

interface WatchedPage {
  loadAt: number;
  /**
   * Before this moment the limit is at least bootSilenceMs. Set at the load, and moved on when the
   * machine wakes.
   */
  graceUntil: number;
  /**
   * Until the first heartbeat no silence is judged, so such a page is not ended.
   */
  beaten: boolean;
  /** The last heartbeat, or when the clock started again. */
  since: number;
  /**
   * Until this moment no first attempt is made, whatever the limit says; null when the reader has
   * not asked to wait.
   */
  waitUntil: number | null;
  /**
   * Means something only while attempts is above 0.
   */
  endedAt: number;
  /**
   * 0 while the page is left alone, then 1 and 2 for the attempts to end it. A heartbeat sets it
   * back to 0.
   */
  attempts: number;
  unbeatenSaid: boolean;
}

/**
 * Worked out from the record as it was before this heartbeat renewed it.
 */
export interface HeardBeat {
  first: boolean;
  sinceLoadMs: number;
  /**
   * Counted from the last heartbeat or the last restart of the clock, so it can be shorter than
   * the real silence.
   */
  gapMs: number;
  /** The page beats although it was ended. */
  revived: boolean;
}

export interface WatchConditions {
  shown: boolean;
  minimised: boolean;
  debugger: boolean;
}

export type EndStep = {
  kind: 'end';
  attempt: 1 | 2;
  silentMs: number;
  /**
   * 0 for the second attempt, which depends on confirmMs and not on a limit of silence.
   */
  limitMs: number;
  attended: boolean;
  booting: boolean;
};

/**
 * The caller gets at most one of these for each tick. A pause, its end and a missing first
 * heartbeat are told once, when they come about; the ticks after them answer "none".
 */
export type WatchdogStep =
  | { kind: 'none' }
  | { kind: 'paused'; why: string }
  | { kind: 'watching'; after: string }
  | { kind: 'stalled'; gapMs: number }
  | { kind: 'unbeating'; sinceLoadMs: number }
  | EndStep;

const NONE: WatchdogStep = { kind: 'none' };

/** Judges the silence of a page whose script may be stuck. All times are of a clock that never jumps. */
export class PageWatchdog {
  #page: WatchedPage | null = null;
  /**
   * Belongs to the window and not to a page, so a new load keeps it.
   */
  #lastInput: number | null = null;
  #asleepSince: number | null = null;
  /**
   * The reason that was last reported, or null while watching. Only tick changes it, so a change
   * of conditions takes effect with the next tick.
   */
  #pause: string | null = null;
  #lastTick: number | null = null;

  /**
   * Replaces the whole record, so attempts and a chosen wait of the page before don't carry over.
   * A pause or sleep under way does.
   */
  loadStarted(now: number): void {
    this.#page = {
      loadAt: now,
      graceUntil: now + PAGE_WATCHDOG.bootWindowMs,
      beaten: false,
      since: now,
      waitUntil: null,
      endedAt: 0,
      attempts: 0,
      unbeatenSaid: false,
    };
  }

  stop(): void {
    this.#page = null;
  }

  beat(now: number): HeardBeat | null {
    const page = this.#page;
    if (!page) return null;
    // Must be read before the record is renewed below; afterwards the gap would be 0 and neither a
    // first nor a revived heartbeat could be told.
    const heard = {
      first: !page.beaten,
      sinceLoadMs: now - page.loadAt,
      gapMs: now - page.since,
      revived: page.attempts > 0,
    };
    Object.assign(page, { beaten: true, since: now, attempts: 0 });
    return heard;
  }

  /** Milliseconds since the last heartbeat of a page that beats; 0 when none is watched. */
  silentFor(now: number): number {
    return this.#page?.beaten && this.#pause === null ? now - this.#page.since : 0;
  }

  /** Somebody uses the window, or the machine. */
  input(now: number): void {
    this.#lastInput = now;
  }

  readerWaited(now: number): void {
    // Waiting chosen at 99 s holds off the end until 144 s, even where the plain limit of 15 s has
    // passed.
    if (this.#page) this.#page.waitUntil = now + PAGE_WATCHDOG.attendedSilenceMs;
  }

  /**
   * Only notes the time; the next tick reports the pause.
   */
  suspend(now: number): void {
    this.#asleepSince = now;
  }

  /**
   * Restarts the clock, so that the time asleep isn't taken for silence, and grants a new boot
   * window. Also called by tick when a sleep has lasted asleepCapMs without word of its end.
   */
  wake(now: number): void {
    this.#asleepSince = null;
    const page = this.#page;
    if (!page) return;
    page.since = now;
    // An earlier grace that reaches further is kept.
    page.graceUntil = Math.max(page.graceUntil, now + PAGE_WATCHDOG.bootWindowMs);
  }

  /**
   * The order matters: sleep that has lasted too long is ended first, then pauses, then the core's
   * own delay, and only then the page is judged. Each earlier case returns, so that one tick
   * doesn't blame the page for time in which it could not be heard.
   */
  tick(now: number, conditions: WatchConditions): WatchdogStep {
    const { stallMs, asleepCapMs, bootWindowMs } = PAGE_WATCHDOG;
    const gapMs = now - (this.#lastTick ?? now);
    // Kept even when no page is watched; otherwise the first tick after a load would measure back
    // to some old tick and report a stall. The very first tick has a gap of 0.
    this.#lastTick = now;
    const page = this.#page;
    if (!page) return NONE;
    if (this.#asleepSince !== null && now - this.#asleepSince >= asleepCapMs) this.wake(now);
    const why = this.#pauseReason(conditions);
    // A change from one reason to another is told as a new pause. Only the change to no reason
    // restarts the clock, since the paused time must not count as silence.
    if (why !== this.#pause) {
      const after = this.#pause ?? '';
      this.#pause = why;
      if (why !== null) return { kind: 'paused', why };
      page.since = now;
      return { kind: 'watching', after };
    }
    if (why !== null) return NONE;
    if (gapMs > stallMs) {
      // Heartbeats may have been held up along with the tick, so the silence is measured anew:
      // after a gap of 31 s ending at 131 s, the earliest end is at 146 s.
      page.since = now;
      return { kind: 'stalled', gapMs };
    }
    if (page.beaten) return this.#judge(page, now);
    // Measured from the load and not from the restarted clock, so time spent paused counts here.
    const sinceLoadMs = now - page.loadAt;
    if (page.unbeatenSaid || sinceLoadMs < bootWindowMs) return NONE;
    page.unbeatenSaid = true;
    return { kind: 'unbeating', sinceLoadMs };
  }

  /**
   * When several reasons hold, the first in this order is told: a hidden window on a sleeping
   * machine is reported as sleep.
   */
  #pauseReason({ shown, minimised, debugger: debugged }: WatchConditions): string | null {
    if (this.#asleepSince !== null) return 'the system is going to sleep';
    if (!shown) return 'the window is hidden';
    if (minimised) return 'the window is minimised';
    return debugged ? 'a debugger is attached' : null;
  }

  /**
   * Reached only for a page that has beaten, with no pause and no stall. Settles a running attempt
   * first, and otherwise weighs the silence against the limit.
   */
  #judge(page: WatchedPage, now: number): WatchdogStep {
    const { silenceMs, attendedSilenceMs, presenceMs, bootSilenceMs, confirmMs } = PAGE_WATCHDOG;
    const silentMs = now - page.since;
    // Compared with the last heartbeat and not with now: input during the silence counts, and so
    // does input up to 30 s before it. With a last beat at 100 s, input at 71 s counts and at 69 s
    // doesn't.
    const attended = this.#lastInput !== null && this.#lastInput >= page.since - presenceMs;
    const booting = now < page.graceUntil;
    const end = (attempt: 1 | 2, limitMs: number): EndStep => {
      // The attempt is noted here, so the next tick doesn't ask for the same end again.
      Object.assign(page, { attempts: attempt, endedAt: now });
      return { kind: 'end', attempt, silentMs, limitMs, attended, booting };
    };
    // After the first attempt the page has confirmMs to go; then the second follows. After the
    // second nothing more is asked until a heartbeat or a new load resets the attempts.
    if (page.attempts > 0)
      return page.attempts === 1 && now - page.endedAt >= confirmMs ? end(2, 0) : NONE;
    const usual = attended ? attendedSilenceMs : silenceMs;
    // Booting can only lengthen the limit: 15 s or 45 s both become 60 s.
    const limitMs = booting ? Math.max(usual, bootSilenceMs) : usual;
    if (silentMs < limitMs || (page.waitUntil !== null && now < page.waitUntil)) return NONE;
    return end(1, limitMs);
  }
}

const seconds = (ms: number): string => `${(ms / 1000).toFixed(1)} s`;

/** What to log of a heartbeat from a page at this path; most say nothing. */
export function describeBeat(beat: HeardBeat, path: string): string | null {
  // Comes before the question of lateness, because a first heartbeat is worth a word however soon
  // it arrives.
  if (beat.first)
    return `watching ${path} — first heartbeat ${seconds(beat.sinceLoadMs)} after it began loading`;
  if (beat.revived)
    return `the page answered again ${seconds(beat.gapMs)} after it was ended — the ending did not land`;
  return beat.gapMs >= PAGE_WATCHDOG.lateBeatMs
    ? `the page answered after ${seconds(beat.gapMs)} of silence`
    : null;
}

/**
 * End steps are kept out by the type, since they have words of their own in describeEnd.
 */
export function describeWatch(step: Exclude<WatchdogStep, EndStep>, path: string): string | null {
  switch (step.kind) {
    case 'none':
      return null;
    case 'paused':
      return `paused — ${step.why}`;
    case 'watching':
      return `watching again (${step.after} no longer) — the clock restarts`;
    case 'stalled':
      return `the shell itself was held up for ${seconds(step.gapMs)} — the clock restarts`;
    case 'unbeating':
      return `no heartbeat from ${path} ${seconds(step.sinceLoadMs)} after it began loading — not watching it`;
  }
}

/**
 * The second attempt is told by the time allowed for the first, not by the silence, which has
 * grown further by then.
 */
export function describeEnd({ attempt, silentMs, limitMs, attended, booting }: EndStep): string {
  if (attempt === 2)
    return `still no word of the page's end ${seconds(PAGE_WATCHDOG.confirmMs)} after ending it — trying the other way`;
  const who = attended ? 'somebody at the window' : 'nobody at the window';
  return `the chart's page has not answered for ${seconds(silentMs)} (limit ${seconds(limitMs)}; ${who}${booting ? '; booting' : ''})`;
}

export type EndingMeans = 'kill signal' | 'forced crash';

/** The two ways to end a page, in the order in which they are tried. */
export const endingMeans = (platform: string): readonly [EndingMeans, EndingMeans] =>
  platform === 'linux' ? ['kill signal', 'forced crash'] : ['forced crash', 'kill signal'];
