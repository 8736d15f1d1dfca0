/*
 * Reports once at the start and then on changes of the store, until the returned function ends it.
 */
import { readNmeaBridge } from '../../desktop-bridge/desktop-bridge.ts';
import type { ChartPositionUse } from '../../instruments/feeds/feed-records.ts';
import type { ReadStore } from '../../lib/value-store.ts';
import type { PositionReading } from './position-reading.ts';

/** Tells the desktop application what the chart makes of the position, for its instruments window. */
export function reportUse(
  { get, subscribe }: ReadStore<{ kind: ChartPositionUse['source']; reading: PositionReading }>,
  bridge = readNmeaBridge(),
): () => void {
  let reported = '';
  const report = () => {
    const { kind: source, reading } = get();
    const { state, stale, gate, quality } = reading;
    const standing = { stream: state.kind, stale, held: gate?.kind === 'held' };
    const use: ChartPositionUse = { source, ...standing, tier: quality?.tier ?? null };
    const text = JSON.stringify(use);
    // The held time is not in the record, so a counting hold sends nothing new; only a change of
    // source, stream, staleness, hold or tier does.
    if (text === reported) return;
    reported = text;
    bridge?.reportUse?.(use);
  };
  report();
  const end = subscribe(report);
  return () => {
    end();
    // Sent after unsubscribing, so that no later report can replace the null.
    bridge?.reportUse?.(null);
  };
}
