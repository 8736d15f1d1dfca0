import { NMEA_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import type { Shell } from '../../shell/shell.ts';
import { pushTo } from '../channels/broadcast.ts';
import { PageWindow } from '../pages/page-window.ts';
import type { InstrumentFeeds } from './instrument-feeds.ts';

/** Holds the feed while it is open. In a self-check run it has no feed and stays hidden. */
export function instrumentsWindow(
  shell: Pick<Shell, 'createWindow'>,
  feeds: Pick<InstrumentFeeds, 'demand' | 'news'> | null,
): PageWindow {
  const window = new PageWindow(shell, {
    name: 'instruments',
    title: 'Instruments',
    width: 1040,
    height: 800,
    leastWidth: 720,
    leastHeight: 520,
    shown: feeds !== null,
    onOpen: () => feeds?.demand.hold('instruments'),
    onClose: () => feeds?.demand.release('instruments'),
  });
  // Whoever looks for what is wrong sees it; the chart must not.
  feeds?.news.on('unused', (lines) => {
    const page = window.current?.page;
    if (page && !page.destroyed) pushTo(page, NMEA_CHANNELS.sentences, [...lines]);
  });
  return window;
}
