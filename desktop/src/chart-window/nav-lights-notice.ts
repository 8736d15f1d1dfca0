import { ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { NAV_LIGHTS_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import type { Notifications, ShellWindow } from '../../shell/shell.ts';
import type { HandlersOf } from '../channels/page-handlers.ts';

/** Minutes before sunset at which the page may remind. */
const NAV_LIGHTS_LEADS: readonly number[] = [0, 15, 30, 60];
const LATE_WINDOW_MS = 3_600_000;
/** The page's clock and this one may differ a little. */
const CLOCK_SLACK_MS = 120_000;
const NOTICE_MIN_GAP_MS = 21_600_000;

export type NoticeDecision =
  | { kind: 'refuse'; reason: 'invalid' | 'notDue' | 'tooSoon' }
  | { kind: 'post'; title: string; body: string };

/** Holds what a page asks for against the hour: one reminder around sunset, not a stream of them. */
export class NavLightsNotice {
  #last: number | null = null;

  decide(
    { sunsetAt, leadMinutes }: { sunsetAt: number; leadMinutes: number },
    now: number,
    timeZone?: string,
  ): NoticeDecision {
    if (!Number.isFinite(sunsetAt) || !NAV_LIGHTS_LEADS.includes(leadMinutes))
      return { kind: 'refuse', reason: 'invalid' };
    const opens = sunsetAt - leadMinutes * 60_000 - CLOCK_SLACK_MS;
    const closes = sunsetAt + LATE_WINDOW_MS + CLOCK_SLACK_MS;
    if (now < opens || now > closes) return { kind: 'refuse', reason: 'notDue' };
    if (this.#last !== null && Math.abs(now - this.#last) < NOTICE_MIN_GAP_MS)
      return { kind: 'refuse', reason: 'tooSoon' };
    this.#last = now;
    return { kind: 'post', ...navLightsNotification(sunsetAt, now > sunsetAt, timeZone) };
  }
}

function navLightsNotification(sunsetAt: number, late: boolean, timeZone?: string) {
  const clock = new Intl.DateTimeFormat('en-GB', {
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
    timeZone,
  }).format(Math.round(sunsetAt / 60_000) * 60_000);
  const when = late ? 'Sunset was at' : 'Sunset at';
  return {
    title: 'Nav lights reminder',
    body: `${when} ${clock}. Don't forget your navigation lights. A reminder of the hour only — it cannot see your lights.`,
  };
}

export function navLightsHandlers(
  notifications: Notifications,
): HandlersOf<typeof NAV_LIGHTS_CHANNELS> {
  const gate = new NavLightsNotice();
  let held: { close(): void } | null = null;
  return {
    [NAV_LIGHTS_CHANNELS.notify]: async ({ window }, request) => {
      readTimeZoneAnew();
      const decision = gate.decide(request, Date.now());
      if (decision.kind === 'refuse') return ok({ shown: false, reason: decision.reason });
      const { title, body } = decision;
      const shown = await notifications
        .show({ title, body, onClick: () => bringUp(window) })
        // Not every system shows notices, and the page is told so.
        .catch(() => null);
      if (!shown) return ok({ shown: false, reason: 'unsupported' });
      held?.close();
      held = shown;
      return ok({ shown: true });
    },
  };
}

/** Node goes by the system's time zone as it was at its start, until this setting of its own changes. */
function readTimeZoneAnew(): void {
  if (process.env.TZ !== undefined) return;
  process.env.TZ = 'UTC';
  delete process.env.TZ;
}

function bringUp(window: ShellWindow): void {
  if (window.destroyed) return;
  if (window.minimised) window.restore();
  window.show();
  window.focus();
}
