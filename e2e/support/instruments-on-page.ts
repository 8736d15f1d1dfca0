import type { BrowserContext, Page } from 'playwright-core';
import { SCENARIOS } from '../../services/instruments/scenarios.ts';
import type { NmeaEvent } from '../../src/desktop-bridge/desktop-bridge.ts';

/** The instrument that the chart reads here; nobody connects to it. */
export const PAGE_INSTRUMENT = {
  'zavo.position.nmeaEndpoint': JSON.stringify({ kind: 'tcp', host: '127.0.0.1', port: 10_110 }),
  'zavo.chart.aisTargets': 'on',
};

/** Gives the charts of a browser what the desktop's window has: instruments, which the test speaks for. */
export async function wireInstruments(context: BrowserContext): Promise<void> {
  await context.addInitScript(() => {
    if (!location.pathname.startsWith('/app/')) return;
    const listeners = new Set<(event: unknown) => void>();
    const open = { status: 'ok', value: { kind: 'open', since: 0 } };
    const answers = async () => open;
    const none = async () => ({ status: 'error', code: 'none', message: '' });
    const files = ['read', 'readRange', 'size', 'write', 'remove', 'exists'];
    const feeds = ['endpoint', 'setEndpoint', 'status', 'start', 'stop'];
    const allOf = (names: string[], answer: unknown) =>
      Object.fromEntries(names.map((name) => [name, answer]));
    Object.assign(globalThis, {
      hear: (event: unknown) => {
        for (const listener of listeners) listener(event);
      },
      zuruDevivor: {
        kind: 'desktop',
        files: allOf(files, none),
        nmea: {
          ...allOf(feeds, answers),
          subscribe(listener: (event: unknown) => void) {
            listeners.add(listener);
            return () => listeners.delete(listener);
          },
        },
      },
    });
  });
}

type Hearing = { hear(event: NmeaEvent): void };

export const tell = (page: Page, event: NmeaEvent): Promise<void> =>
  page.evaluate((told) => (globalThis as unknown as Hearing).hear(told), event);

/** Plays a scenario from a moment on, with what was said in the minute before; returns the end. */
export async function playOn(
  page: Page,
  name: keyof typeof SCENARIOS,
  from: number,
): Promise<() => void> {
  const say = (second: number) =>
    tell(page, { kind: 'lines', lines: SCENARIOS[name].heard(second, new Date()) });
  // The watch for other vessels comes after the chart.
  const watch = page.getByTestId('chart.ais');
  while (!(await watch.isVisible())) {
    await say(from - 60);
    await page.waitForTimeout(200);
  }
  for (let second = from - 60; second < from; second += 1) await say(second);
  let second = from;
  const playing = setInterval(() => {
    // The page may be gone by then.
    say(second).catch(() => {});
    second += 1;
  }, 1000);
  return () => clearInterval(playing);
}
