import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type LaunchOptions,
  type Page,
} from 'playwright-core';
import { findBrowser } from '../../src/node/find-browser.ts';
import { PRESENCE_ADDRESS } from '../../src/site/device/desktop-presence.ts';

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
 * WebGL is drawn in software where there is no GPU. A test's pages draw the rest without it, which takes
 * half as long, and end before their scripts' best form, compiled beside them, would pay; their scripts
 * keep to one core, since other tests need the rest. What is measured runs as on a user's computer.
 */
const DRAWING = process.env.VITEST
  ? [
      '--use-angle=swiftshader-webgl',
      '--disable-gpu-rasterization',
      '--js-flags=--no-opt,--single-threaded',
    ]
  : ['--use-angle=swiftshader'];

/** Chromium's own traffic is kept off. */
export const SWITCHES = [
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--enable-unsafe-swiftshader',
  '--ignore-gpu-blocklist',
  `--disable-features=${UNWANTED_FEATURES.join(',')}`,
  ...DRAWING,
];

/** A page that is drawn without a graphics card, beside much else, answers late. */
const PATIENCE_MS = 90_000;

const installed = () => ({ executablePath: findBrowser(), args: SWITCHES });

export async function launchBrowser(options: LaunchOptions = {}): Promise<Browser> {
  const browser = await chromium.launch({ ...installed(), ...options });
  return browser.on('context', (context) => context.setDefaultTimeout(PATIENCE_MS));
}

/** A browser that keeps in its profile what its pages store. */
export async function launchLasting(
  profile: string,
  options: BrowserContextOptions = {},
): Promise<BrowserContext> {
  const context = await chromium.launchPersistentContext(profile, { ...installed(), ...options });
  context.setDefaultTimeout(PATIENCE_MS);
  return context;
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
