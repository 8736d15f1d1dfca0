import * as v from 'valibot';
import { readerOf } from '../../lib/schema.ts';
import { membersOf } from '../../lib/unknown-values.ts';
import {
  automaticFeedSignal,
  canTransportCounters,
  type FeedLoss,
  type FeedSilence,
  feedLoss,
  feedSilence,
  type NmeaFeedStatus,
  nmeaEndpoint,
  nmeaFeedStatus,
  nmeaSource,
  nmeaTransportCounters,
} from './feed-records.ts';

/** How a page reads what the instrument feeds tell it. */

export const asNmeaEndpoint = readerOf(nmeaEndpoint);
export const asNmeaSource = readerOf(nmeaSource);
export const asNmeaFeedStatus = (value: unknown): NmeaFeedStatus => v.parse(nmeaFeedStatus, value);

const readSilence = readerOf(feedSilence);
export const asFeedSilence = (value: unknown): FeedSilence | undefined =>
  readSilence(value) ?? undefined;

/** What automatic mode adds to a status while a source is chosen. */
export const asAutomaticFeedSignal = readerOf(automaticFeedSignal);

/** Which source stopped, when a status says that one did. */
export const asAutomaticLoss = (value: unknown): FeedLoss | null => readLoss(membersOf(value).lost);
const readLoss = readerOf(feedLoss);

export const asNmeaTransportCounters = readerOf(nmeaTransportCounters);
export const asCanTransportCounters = readerOf(canTransportCounters);
