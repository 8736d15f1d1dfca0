import { join } from 'node:path';
import { DESKTOP, launchBrowser } from '../e2e/support/browser.ts';
import { startSite } from '../services/site/index.ts';
import { ensureClientBuild } from '../site-build/client-build.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { type Figure, median } from './measure.ts';

const RUNS = 7;

/** What a first visit to the sign-in page costs: script on the wire, and the wait for its picture. */
export default async function (): Promise<Figure[]> {
  const folder = join(PROJECT_ROOT, '.local', 'bench-site');
  await ensureClientBuild({
    outDir: folder,
    settings: {
      SITE_KIND: 'local',
      SITE_ORIGIN: 'http://localhost',
      MIRL_SUPABASE_URL: 'http://localhost:9',
      MIRL_SUPABASE_ANON_KEY: 'none',
    },
  });
  const site = await startSite({ port: 0, folder });
  const browser = await launchBrowser();
  const visits: { bytes: number; paintMs: number }[] = [];
  for (let run = 0; run <= RUNS; run++) {
    const page = await browser.newPage(DESKTOP);
    await page.addInitScript(noteScriptsWhenUsable);
    await page.goto(`${site.url}/signin`);
    await page.waitForFunction(
      () =>
        'scriptBytes' in globalThis && performance.getEntriesByName('first-contentful-paint')[0],
    );
    visits.push(
      await page.evaluate(() => ({
        bytes: Number(Reflect.get(globalThis, 'scriptBytes')),
        paintMs: performance.getEntriesByName('first-contentful-paint')[0]!.startTime,
      })),
    );
    await page.close();
  }
  await browser.close();
  await site.close();
  // The first visit warms the browser up.
  const counted = visits.slice(1);
  return [
    { name: 'sign-in-script', value: median(counted.map(({ bytes }) => bytes)) / 1000, unit: 'kB' },
    { name: 'sign-in-first-paint', value: median(counted.map((v) => v.paintMs)), unit: 'ms' },
  ];
}

/** Runs in the page: adds up the scripts that had come when the form appeared. */
function noteScriptsWhenUsable(): void {
  const watch = new MutationObserver(() => {
    if (!document.querySelector('form [type=submit]')) return;
    watch.disconnect();
    const scripts = performance
      .getEntriesByType('resource')
      .filter((entry) => entry.name.endsWith('.js')) as PerformanceResourceTiming[];
    const bytes = scripts.reduce((sum, script) => sum + script.encodedBodySize, 0);
    Object.assign(globalThis, { scriptBytes: bytes });
  });
  watch.observe(document, { childList: true, subtree: true });
}
