import {
  type Browser,
  type BrowserContextOptions,
  chromium,
  type LaunchOptions,
  type Page,
} from 'playwright-core';
import { findChromium } from '../../scripts/chromium.mjs';
import { PRESENCE_ADDRESS } from '../../src/site/chart/open-in-app-presence.ts';

/** Playwright's own list gives way to this one, so what tests need of it stands here too. */
const UNWANTED_FEATURES = [
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'MediaRouter',
  'OptimizationHints',
  'PaintHolding',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
  // Pages of the address bar, which nobody sees: a second of work for each window.
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxPopup',
];

/**
 * Chromium's own traffic is kept off, and WebGL is drawn in software where there is no GPU. What lies
 * around the chart needs no WebGL: drawn through it in software, each page takes twice as long.
 */
export const SWITCHES = [
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--use-angle=swiftshader-webgl',
  '--disable-gpu-rasterization',
  '--enable-unsafe-swiftshader',
  '--ignore-gpu-blocklist',
  `--disable-features=${UNWANTED_FEATURES.join(',')}`,
];

/** A page that lives for seconds ends before its script's best form, compiled beside it, pays. */
const SHORT_LIVED = process.env.VITEST ? ['--js-flags=--no-opt'] : [];

export function launchBrowser(options: LaunchOptions = {}): Promise<Browser> {
  return chromium.launch({
    executablePath: findChromium(),
    args: [...SWITCHES, ...SHORT_LIVED],
    ...options,
  });
}

/** Lets Back show a page just as it was left, as browsers do outside of tests. */
export const KEEPS_PAGES: LaunchOptions = {
  ignoreDefaultArgs: ['--disable-back-forward-cache'],
};

export const DESKTOP: BrowserContextOptions = { viewport: { width: 1440, height: 900 } };

/** Collects what a page reports as errors, so that a test can demand that there were none. */
export function watchErrors(page: Page): string[] {
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(String(error)));
  page.on('console', (message) => {
    // The page asks whether the desktop application runs; the browser reports that it doesn't.
    if (message.type() === 'error' && message.location().url !== PRESENCE_ADDRESS)
      errors.push(message.text());
  });
  return errors;
}
