/**
 * The core speaks of `app://dudariva`; the browser needs an origin that it counts as secure, with
 * service workers and lasting storage. This is the only place that knows both.
 */
export const APP_ORIGIN = 'app://dudariva';
export const PAGE_HOST = 'dudariva.localhost';
export const PAGE_ORIGIN = `http://${PAGE_HOST}`;

/** Paths of the shell's own at the page origin; the core never sees them. */
export const WINDOW_PATH = '/.window/';

/** Message boxes have a site of their own, so that they never share a process with a stuck page. */
export const BOX_HOST = 'dudariva-box.localhost';
export const BOX_ORIGIN = `http://${BOX_HOST}`;

/** An address, origin or header value as the browser knows it. */
export function toBrowser(text: string): string {
  return text.replace(/\bapp:\/\/dudariva(?![\w.:-])/gi, PAGE_ORIGIN);
}

/** An address, origin, header value or console text as the core knows it. */
export function toCore(text: string): string {
  return text.replace(/\bhttp:\/\/dudariva\.localhost(?::80)?(?![\w.:-])/gi, APP_ORIGIN);
}

export function isAppAddress(browserAddress: string): boolean {
  return browserAddress.startsWith(`${PAGE_ORIGIN}/`);
}
