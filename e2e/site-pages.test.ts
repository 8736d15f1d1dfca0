import { setTimeout } from 'node:timers/promises';
import type { Browser, BrowserContext } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { DESKTOP, launchBrowser } from './support/browser.ts';

const site = inject('siteUrl');
let browser: Browser;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

async function withContext<T>(
  options: Parameters<Browser['newContext']>[0],
  run: (context: BrowserContext) => Promise<T>,
): Promise<T> {
  const context = await browser.newContext({ baseURL: site, ...options });
  try {
    return await run(context);
  } finally {
    await context.close();
  }
}

const sitemapPaths = async (): Promise<string[]> => {
  const sitemap = await (await fetch(`${site}/sitemap.xml`)).text();
  return [...sitemap.matchAll(/<loc>(.*?)<\/loc>/g)].map(([, url]) => new URL(url!).pathname);
};

it('leads every link of the site to something, and fits each page on a phone', async () => {
  const phone = { viewport: { width: 390, height: 844 } };
  await withContext(phone, async (context) => {
    const page = await context.newPage();
    const seen = new Set<string>();
    const waiting = await sitemapPaths();
    const places = new Set<string>();
    const wanted = new Set<string>();
    for (let path = waiting.pop(); path; path = waiting.pop()) {
      if (seen.has(path)) continue;
      seen.add(path);
      const answer = await context.request.get(path);
      // This machine has packaged no application, and says so.
      if (path.startsWith('/desktop/latest/') && answer.status() === 404) {
        expect(await answer.text()).toContain('npm run package');
        continue;
      }
      expect(answer.status(), path).toBe(200);
      if (!answer.headers()['content-type']?.startsWith('text/html')) continue;
      await page.goto(path);
      await page.getByRole('heading', { level: 1 }).first().waitFor();
      const { heading, overflow } = await page.evaluate(() => ({
        heading: document.querySelector('h1')?.textContent,
        overflow: document.documentElement.scrollWidth - innerWidth,
      }));
      expect(heading, path).not.toBe('Page not found');
      expect(overflow, path).toBeLessThanOrEqual(0);
      // Menus and dialogs lead somewhere, too.
      await page.evaluate(() => {
        const openers = 'button:is([aria-haspopup], [aria-expanded="false"])';
        for (const opener of document.querySelectorAll<HTMLElement>(openers)) opener.click();
        return new Promise(requestAnimationFrame);
      });
      const { links, ids } = await page.evaluate(() => ({
        links: [...document.querySelectorAll<HTMLAnchorElement>('a[href]')].map(({ href }) => href),
        ids: [...document.querySelectorAll('[id]')].map(({ id }) => id),
      }));
      for (const link of links) {
        const { origin, pathname, hash } = new URL(link);
        if (origin !== site) continue;
        // The chart has roads of its own.
        if (pathname.startsWith('/app/')) continue;
        waiting.push(pathname);
        if (hash) wanted.add(pathname + hash);
      }
      for (const id of ids) places.add(`${path}#${id}`);
    }
    expect([...wanted].filter((place) => !places.has(place))).toEqual([]);
    expect(seen.size).toBeGreaterThan(12);
  });
});

it('holds the texts that people agree to without scripts, and never takes them away with them', async () => {
  const notes = (await sitemapPaths()).filter((path) => path.startsWith('/blog/'));
  const paths = ['/privacy', '/terms', '/blog', ...notes];
  await withContext({ javaScriptEnabled: false }, async (context) => {
    const page = await context.newPage();
    for (const path of paths) {
      await page.goto(path);
      expect((await page.getByRole('main').innerText()).length, path).toBeGreaterThan(400);
      expect(await page.getByText('Nothing has loaded yet').count(), path).toBe(0);
    }
  });
  await withContext(DESKTOP, async (context) => {
    await context.addInitScript(() => {
      const seen = new Set<number>();
      Object.assign(globalThis, { seen });
      const look = () => {
        const shown = [...document.querySelectorAll('h1')].filter((one) => one.checkVisibility());
        if (document.body && document.readyState !== 'loading') seen.add(shown.length);
        requestAnimationFrame(look);
      };
      look();
    });
    // The code of the pages is long in coming.
    await context.route(/assets\/(?!index|rolldown-runtime).*\.js$/, async (route) => {
      await setTimeout(300);
      await route.continue();
    });
    const page = await context.newPage();
    for (const path of paths) {
      await page.goto(path);
      await page.waitForFunction(() =>
        Object.keys(document.getElementById('root') ?? {}).some((key) => key.startsWith('__react')),
      );
      await page.locator('#root [data-prerender-ready]').waitFor();
      expect(await page.evaluate('[...seen]'), path).toEqual([1]);
    }
    // The client has taken over: links change the page without loading it again.
    await page.evaluate('globalThis.isSame = true');
    await page.getByRole('contentinfo').getByRole('link', { name: 'Terms' }).click();
    await page.getByRole('heading', { name: 'DUDAriva Terms of Service' }).waitFor();
    expect(await page.evaluate('isSame')).toBe(true);
  });
});
