/*
 * Words the line on what the chart does with its position, by reducing its report to one state and
 * looking up the text and tone for it.
 */
import type { ChartPositionUse, NmeaSource } from '../feeds/feed-records.ts';
import { CHART_USE_WORDS, INSTRUMENTS } from './instruments-words.ts';
import type { ChartUseState, ViewLine } from './view-records.ts';

/** What the chart reports that it does with its position; "unknown" when it could not be asked. */
export type ReportedUse = ChartPositionUse | null | 'unknown';

export function chartLine(use: ReportedUse, source: NmeaSource | null): ViewLine {
  const { state, body, tone } = CHART_USE_WORDS[stateOf(use, source)];
  return { label: INSTRUMENTS.chartLabel, text: `${state} — ${body}`, tone };
}

function stateOf(use: ReportedUse, source: NmeaSource | null): ChartUseState {
  // Has to come before the other checks: the rest read fields that this string doesn't have.
  if (use === 'unknown') return 'unknown';
  if (!use) return 'none';
  if (use.source === 'browser') return source ? 'notUsingFeed' : 'deviceNoFeed';
  // The chart uses the feed from here on.
  switch (use.stream) {
    case 'idle':
      return 'off';
    case 'acquiring':
    case 'waiting':
      return use.stream;
    case 'fixed':
      // Stale outranks held, and held outranks the tier. A fix that is neither, and has no tier,
      // counts as ordinary.
      if (use.stale) return 'stale';
      return use.held ? 'held' : (use.tier ?? 'ordinary');
    default:
      return 'noPosition';
  }
}
