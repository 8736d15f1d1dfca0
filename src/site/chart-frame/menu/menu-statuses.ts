import type { ChartPanelId } from '../../../desktop-bridge/chart-panels.ts';

/** What the menu says beside each view, in a word or a number. */

export interface DrawerStatus {
  text: string;
  tier: 'active' | 'calm' | 'warning';
}

/** By the panel that a view opens; the chart itself is "nav". */
export type MenuStatuses = Partial<Record<ChartPanelId | 'nav', DrawerStatus | null>>;

export interface MenuFacts {
  recorder: { phase: string; failed: boolean; passages: readonly unknown[] } | null;
  marks: { syncActivity: string | null; waypoints: readonly unknown[] } | null;
  routes: { loaded: boolean; routes: readonly unknown[] } | null;
  warnings: { live: readonly { event: { text: string } }[]; stale: boolean } | null;
  conditions: { observation: unknown; ageMs: number | null; stale: boolean } | null;
  activeBoatName: string | null;
}

export function menuStatuses(facts: MenuFacts): MenuStatuses {
  const { recorder, marks, routes, activeBoatName } = facts;
  const knowsPassages = recorder && recorder.phase !== 'loading' && !recorder.failed;
  const knowsMarks = marks && ![null, 'signed-out', 'unreadable'].includes(marks.syncActivity);
  return {
    nav: recorder?.phase === 'recording' ? { text: 'REC', tier: 'active' } : null,
    logbook: knowsPassages ? count(recorder.passages) : null,
    waypoints: knowsMarks ? count(marks.waypoints) : null,
    routes: routes?.loaded ? count(routes.routes) : null,
    weather: weatherStatus(facts),
    boats: activeBoatName ? { text: activeBoatName.toUpperCase(), tier: 'calm' } : null,
  };
}

function weatherStatus({ warnings, conditions }: MenuFacts): DrawerStatus | null {
  const warning = warnings?.stale ? undefined : warnings?.live[0];
  if (warning) return { text: warning.event.text.toUpperCase(), tier: 'warning' };
  if (!conditions?.observation || conditions.ageMs === null) return null;
  return {
    text: observationAge(conditions.ageMs),
    tier: conditions.stale ? 'warning' : 'calm',
  };
}

const count = (list: readonly unknown[]): DrawerStatus => ({
  text: String(list.length),
  tier: 'calm',
});

export function observationAge(ms: number): string {
  const minutes = Math.max(0, Math.floor(ms / 60_000));
  if (minutes === 0) return 'UNDER 1 MIN AGO';
  if (minutes < 60) return `${minutes} MIN AGO`;
  const rest = minutes % 60;
  return `${Math.floor(minutes / 60)} H ${rest === 0 ? '' : `${rest} MIN `}AGO`;
}
