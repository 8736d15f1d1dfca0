import type { Shell } from '../../shell/shell.ts';
import { PageWindow } from '../pages/page-window.ts';
import type { FeedDemand } from './nmea-demand.ts';

/** Holds the feed while it is open. In a self-check run it has no feed and stays hidden. */
export const instrumentsWindow = (
  shell: Pick<Shell, 'createWindow'>,
  demand: FeedDemand | null,
): PageWindow =>
  new PageWindow(shell, {
    name: 'instruments',
    title: 'Instruments',
    width: 1040,
    height: 800,
    leastWidth: 720,
    leastHeight: 520,
    shown: demand !== null,
    onOpen: () => demand?.hold('instruments'),
    onClose: () => demand?.release('instruments'),
  });
