import { membersOf, oneOf } from '../../lib/unknown-values.ts';
import { CHART_STREAM_KINDS, type ChartPositionUse } from './feed-records.ts';

/** What a chart page says it uses for its position. */
export function asChartPositionUse(value: unknown): ChartPositionUse | null {
  const given = membersOf(value);
  const source = oneOf(['instrument', 'browser', 'signalk'], given.source);
  const stream = oneOf(CHART_STREAM_KINDS, given.stream);
  if (!source || !stream) return null;
  return {
    source,
    stream,
    stale: given.stale === true,
    held: given.held === true,
    tier: oneOf(['ordinary', 'degraded', 'unusable'], given.tier),
  };
}
