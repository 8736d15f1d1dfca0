import { expect, it } from 'vitest';
import type { SentPositionUse } from '../../../src/desktop-bridge/channel-values.ts';
import { Emitter } from '../../shell/events.ts';
import type { PageEvents, Sender, ShellWindow, WindowEvents } from '../../shell/shell.ts';
import { ChartUse } from './chart-use.ts';

/** A window with no more than what is listened to. */
function trialWindow() {
  const pushed: unknown[] = [];
  const page = Object.assign(new Emitter<PageEvents>(), {
    push: (_channel: string, use: unknown) => pushed.push(use),
  });
  const window = Object.assign(new Emitter<WindowEvents>(), { destroyed: false, page });
  return { pushed, page, window: window as unknown as ShellWindow };
}

it('tells the Instruments window what the chart page uses, once for each change', () => {
  const chart = trialWindow();
  const instruments = trialWindow();
  const use = new ChartUse(() => instruments.window);
  const report = (window: ShellWindow, from: SentPositionUse) =>
    use.handlers['zavo:nmea:report-use']({ window } as Sender, from);
  const browser = { source: 'browser', stream: 'fixed', stale: false, held: false, tier: null };

  use.follow(chart.window);
  report(chart.window, browser);
  report(chart.window, browser);
  report(instruments.window, { ...browser, source: 'signalk' });
  expect(instruments.pushed.splice(0)).toEqual([browser]);
  expect(use.handlers['zavo:instruments:chart-use']()).toEqual({ status: 'ok', value: browser });

  chart.page.emit('navigation-starts', { address: '', mainFrame: true, sameDocument: true });
  expect(instruments.pushed).toEqual([]);
  chart.page.emit('navigation-starts', { address: '', mainFrame: true, sameDocument: false });
  expect(instruments.pushed).toEqual([null]);
  report(chart.window, { ...browser, stream: 'flowing' });
  expect(instruments.pushed).toEqual([null]);
});
