import type { ShellWindow } from '../../shell/shell.ts';

/** Calls `ready` once, as soon as somebody looks at the window: it is painted, shown and in front. */
export function whenWindowCanCarryNotice(window: ShellWindow, ready: () => void): void {
  let painted = !window.page.loading && window.page.address !== '';
  const check = () => {
    if (!painted || !window.visible || window.minimised || !window.focused) return;
    stop();
    ready();
  };
  const paintedNow = () => {
    painted = true;
    check();
  };
  const ends = [
    window.on('ready-to-show', paintedNow),
    window.page.on('load-finished', paintedNow),
    ...(['show', 'focus', 'restore'] as const).map((event) => window.on(event, check)),
    window.on('closed', () => stop()),
  ];
  const stop = () => {
    for (const end of ends) end();
  };
  check();
}
