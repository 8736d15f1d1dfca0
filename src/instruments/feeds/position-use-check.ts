import { readerOf } from '../../lib/schema.ts';
import { chartPositionUse } from './feed-records.ts';

/** What a chart page says it uses for its position. */
export const asChartPositionUse = readerOf(chartPositionUse);
