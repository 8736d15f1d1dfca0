import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Browser, chromium } from 'playwright-core';
import { readNotes } from '../../site-build/generate-blog.ts';
import { findBrowser } from '../../src/node/find-browser.ts';
import { PROJECT_ROOT } from '../../src/node/project-root.ts';
import { startSite } from './index.ts';

/** A machine that builds is often busy. */
const READY_MS = 120_000;

/** Pages whose text is for everybody, programs without scripts included. */
const keptPages = (): string[] => [
  '/privacy',
  '/terms',
  '/blog',
  ...readNotes(join(PROJECT_ROOT, 'content', 'blog'), join(PROJECT_ROOT, 'public-mirl')).map(
    ({ entry }) => `/blog/${entry.slug}`,
  ),
];

/** Opens each such page of a built site, and keeps it beside the site's files as it stands once complete. */
export async function takeSnapshots(folder: string): Promise<void> {
  const site = await startSite({ port: 0, folder });
  let browser: Browser | undefined;
  try {
    browser = await chromium.launch({ executablePath: findBrowser() });
    // Every page is opened before the first is kept: each must come from the one document.
    const pages = await Promise.all(
      keptPages().map(async (path) => ({ path, html: await snapshot(browser!, site.url, path) })),
    );
    for (const { path, html } of pages) {
      mkdirSync(join(folder, path), { recursive: true });
      writeFileSync(join(folder, path, 'index.html'), html);
    }
  } finally {
    await browser?.close();
    await site.close();
  }
}

async function snapshot(browser: Browser, site: string, path: string): Promise<string> {
  const context = await browser.newContext({ serviceWorkers: 'block' });
  // Nothing but the site's own files may show in it.
  await context.route(
    (url) => url.origin !== site,
    (route) => route.abort(),
  );
  const page = await context.newPage();
  page.setDefaultTimeout(READY_MS);
  await page
    .goto(site + path)
    .then(() => page.locator('[data-prerender-ready]').waitFor())
    .catch((cause) => {
      throw new Error(`The page ${path} was not complete after ${READY_MS / 1000} s.`, { cause });
    });
  const html = await page.evaluate(() => {
    // What the document says while there is no text, or of how this browser shows it.
    for (const name of ['noscript', '#opening', '#safety']) document.querySelector(name)?.remove();
    const { documentElement: root } = document;
    for (const name of root.getAttributeNames()) if (name !== 'lang') root.removeAttribute(name);
    return `<!doctype html>\n${root.outerHTML}\n`;
  });
  await context.close();
  // The bundler writes whole addresses; the page is served from others.
  return html.replaceAll(site, '');
}
