import { createValueStore } from '../../lib/value-store.ts';
import { type ChromeMetrics, chromeMetrics, NOTHING_MEASURED } from './chrome-metrics.ts';

/** What the frame takes of the chart, for all that has to keep clear of it. */
export const chromeSpace = createValueStore<ChromeMetrics>(chromeMetrics(NOTHING_MEASURED, false));
