import type { Shell } from '../../shell/shell.ts';
import { PageWindow } from '../pages/page-window.ts';

/** The captain's panel for the phones. In a self-check run it isn't seen. */
export const hostWindow = (shell: Pick<Shell, 'createWindow'>, shown: boolean): PageWindow =>
  new PageWindow(shell, {
    name: 'host',
    title: 'Host Mode',
    width: 920,
    height: 820,
    leastWidth: 640,
    leastHeight: 520,
    fixedTitle: true,
    shown,
  });
