import type { Page } from 'playwright-core';

export interface Figure {
  name: string;
  value: number;
  unit: string;
}

export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  const middle = sorted.length >> 1;
  return sorted.length % 2 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2;
}

/** Median time of several runs in milliseconds, after one that warms up. */
export async function medianMs(run: () => unknown, runs = 9): Promise<number> {
  await run();
  const times: number[] = [];
  for (let i = 0; i < runs; i++) {
    const start = performance.now();
    await run();
    times.push(performance.now() - start);
  }
  return median(times);
}

/**
 * Tells for how many milliseconds a page's own thread has worked so far. What it waited for doesn't
 * count, so that a computer with other work to do changes little.
 */
export async function workOf(page: Page): Promise<() => Promise<number>> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0);
  };
}

/** Waits until a page has done next to nothing for three seconds, for a minute at most; a chart that fills in rests between. */
export async function pageIsStill(page: Page, work: () => Promise<number>): Promise<void> {
  let before = await work();
  for (let second = 0, quiet = 0; second < 60 && quiet < 3; second += 1) {
    await page.waitForTimeout(1000);
    const now = await work();
    quiet = now - before < 100 ? quiet + 1 : 0;
    before = now;
  }
}
