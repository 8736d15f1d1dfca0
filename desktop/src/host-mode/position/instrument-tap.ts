import type { InstrumentFeeds } from '../../instruments/instrument-feeds.ts';
import { type HubSource, hubSourceOfPinned, hubSourceOfRecord } from '../hub-fix.ts';
import type { HubFixTap } from './hub-fix-tap.ts';

type TappedFeeds = Pick<
  InstrumentFeeds,
  'news' | 'source' | 'status' | 'inventory' | 'nmeaAutomatic'
>;

/** Hands one tap at a time what the chart gets of the boat's instruments, and says which it is. */
export function instrumentTap(feeds: TappedFeeds): (tap: HubFixTap | null) => void {
  let ends: (() => void)[] = [];
  return function setFixTap(tap) {
    for (const end of ends.splice(0)) end();
    if (!tap) return;
    const follow = () => tap.setSource(sourceOf(feeds));
    ends = [
      feeds.news.on('status', follow),
      feeds.news.on('choice', follow),
      feeds.news.on('lines', (lines) => tap.lines(lines)),
    ];
    follow();
  };
}

function sourceOf({ source, status, inventory, nmeaAutomatic }: TappedFeeds): HubSource | null {
  if (!nmeaAutomatic) return source && hubSourceOfPinned(source);
  const record = inventory.sources.find(({ id }) => id === status.source?.id);
  return record ? hubSourceOfRecord(record) : null;
}
