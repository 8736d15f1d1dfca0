import { err, ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { INSTRUMENTS_CHANNELS, NMEA_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { answerAll, type PageHandlers } from '../channels/page-handlers.ts';
import { listCanInterfaces } from './feeds/can-interfaces.ts';
import { enumerate } from './feeds/serial-devices.ts';
import type { InstrumentFeeds } from './instrument-feeds.ts';
import { endpointOf } from './records/nmea-source.ts';
import { UserSearch } from './user-search.ts';

/** What pages ask of the instrument feeds. */
export function feedHandlers(feeds: InstrumentFeeds) {
  const { demand } = feeds;
  const status = () => ok(feeds.status);
  const search = new UserSearch();
  return {
    [NMEA_CHANNELS.source]: () => ok(feeds.source),
    [NMEA_CHANNELS.setSource]: (_sender, source) => feeds.setSource(source),
    [NMEA_CHANNELS.endpoint]: () => ok(endpointOf(feeds.source)),
    [NMEA_CHANNELS.setEndpoint]: (_sender, endpoint) =>
      feeds.setSource(endpoint && { ...endpoint, kind: 'tcp' }),
    [NMEA_CHANNELS.status]: status,
    [NMEA_CHANNELS.start]: () => {
      demand.hold('client');
      return status();
    },
    [NMEA_CHANNELS.stop]: () => {
      demand.release('client');
      return status();
    },
    [NMEA_CHANNELS.holdTargets]: () => {
      demand.hold('targets');
      return status();
    },
    [NMEA_CHANNELS.releaseTargets]: () => {
      demand.release('targets');
      return status();
    },
    [INSTRUMENTS_CHANNELS.counters]: () => ok(feeds.counters),
    [NMEA_CHANNELS.devices]: async () => ok(await enumerate(feeds.platform)),
    [NMEA_CHANNELS.canInterfaces]: async () =>
      ok(feeds.canOffered ? await listCanInterfaces() : []),
    [NMEA_CHANNELS.discover]: () => search.run(),
    [NMEA_CHANNELS.stopDiscovery]: () => {
      search.stop();
      return ok(null);
    },
    [NMEA_CHANNELS.mode]: () => ok(feeds.mode),
    [NMEA_CHANNELS.setMode]: (_sender, change) => feeds.setMode(change),
    [NMEA_CHANNELS.inventory]: () => ok(feeds.inventory),
    [NMEA_CHANNELS.pick]: (_sender, change) => feeds.pick(change),
    [NMEA_CHANNELS.lookAgain]: () => {
      feeds.lookAgain();
      return ok(null);
    },
    [NMEA_CHANNELS.lookOnNetwork]: () =>
      feeds.lookOnNetwork().then(ok, (failure) => err('lookFailed', failureMessage(failure))),
  } satisfies Partial<PageHandlers>;
}

const notStarted = () => err('FeedNotStarted', 'no feed is started in a harness run');

/** A self-check run reads no instrument, and its Instruments window still shows a state. */
export const HARNESS_FEED_HANDLERS = {
  ...answerAll(NMEA_CHANNELS, notStarted),
  [INSTRUMENTS_CHANNELS.counters]: notStarted,
} satisfies Pick<PageHandlers, keyof ReturnType<typeof feedHandlers>>;
