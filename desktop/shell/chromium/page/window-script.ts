import { openBridge, tellWindow } from './bridge-world.ts';
import { MenuBar, type MenuModel } from './menu-bar.ts';
import { FROM_WINDOW, SETTINGS, WINDOW_OFFER, type WindowSettings } from './names.ts';

// The window's own script: runs in the bridge's world before the bridge script, top document only.

const INPUT_PAUSE_MS = 1_000;

startWindowScript();

function startWindowScript(): void {
  const settings = (globalThis as unknown as Record<string, WindowSettings>)[SETTINGS]!;
  const openWindow = (address: string) => tellWindow({ kind: 'window-wanted', address });
  openBridge(settings, { [WINDOW_OFFER]: { openWindow } });
  reportInput();
  reportFocus();
  catchLinksToNewWindows(openWindow);
  stayOnPages(settings.fixedPage);
  shutOutBrowserKeys(settings.menu);
  shutOutBrowserMenu();
  // A browser that refuses keeps the data as long as there is room.
  navigator.storage.persist().catch(() => {});
  if (settings.fixedTitle !== null) keepTitle(settings.fixedTitle);
  if (settings.menu) {
    const bar = new MenuBar((path) => tellWindow({ kind: 'menu', path }));
    Object.defineProperty(globalThis, FROM_WINDOW, {
      value: (menu: MenuModel) => bar.show(menu),
    });
  }
}

/**
 * The core judges every address that is asked of the network. Of those that the browser would open by
 * itself, a blank page for example, only mail links lead anywhere: to the user's own mail program.
 * A page that may go nowhere is held here, since a service worker can answer in the network's place.
 */
function stayOnPages(fixed: boolean): void {
  navigation.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination;
    const leaves = fixed && !sameDocument && event.navigationType !== 'reload';
    const saves = event.downloadRequest !== null;
    if (leaves || (!saves && !/^(https?|mailto):/.test(url))) event.preventDefault();
  });
}

/** Its own menu for a click or a long press is of use only to edit and to copy. */
function shutOutBrowserMenu(): void {
  window.addEventListener('contextmenu', (event) => {
    const [element] = event.composedPath();
    const edits =
      element instanceof HTMLElement && element.matches('input, textarea, [contenteditable] *');
    if (!edits && getSelection()?.isCollapsed !== false) event.preventDefault();
  });
}

/** Keys with which a browser would open a window, print or save, and the chart must not. */
function shutOutBrowserKeys(menu: boolean): void {
  const keys = ['n', 't', 'o', 's', 'p', 'u', 'h', 'j', 'd'];
  // Where there is a menu, these keys are one of its own; elsewhere they close the window.
  if (menu) keys.push('w');
  window.addEventListener('keydown', (event) => {
    const command = event.ctrlKey || event.metaKey;
    // F7 asks whether to move through the page with a text cursor.
    if (event.key === 'F7' || (command && keys.includes(event.key.toLowerCase())))
      event.preventDefault();
  });
}

function keepTitle(title: string): void {
  const keep = () => {
    if (document.title !== title) document.title = title;
  };
  document.addEventListener('DOMContentLoaded', () => {
    keep();
    new MutationObserver(keep).observe(document.head, {
      subtree: true,
      childList: true,
      characterData: true,
    });
  });
}

function reportInput(): void {
  let last = Number.NEGATIVE_INFINITY;
  const note = (event: Event) => {
    if (!event.isTrusted || event.timeStamp - last < INPUT_PAUSE_MS) return;
    last = event.timeStamp;
    tellWindow({ kind: 'input' });
  };
  for (const name of ['keydown', 'pointerdown', 'pointermove', 'wheel', 'touchstart'])
    window.addEventListener(name, note, { capture: true, passive: true });
}

/** Focus, and everything that tells that the window itself may have changed. */
function reportFocus(): void {
  const note = () => tellWindow({ kind: 'changed', focused: document.hasFocus() });
  for (const name of ['focus', 'blur', 'resize']) window.addEventListener(name, note);
  document.addEventListener('visibilitychange', note);
  note();
}

/** A link that would open a window is handed to the core before the browser makes one. */
function catchLinksToNewWindows(openWindow: (address: string) => void): void {
  const judge = (event: MouseEvent) => {
    if (event.defaultPrevented || event.button > 1) return;
    const link = event
      .composedPath()
      .find((element) => element instanceof HTMLAnchorElement && element.href !== '');
    if (!(link instanceof HTMLAnchorElement) || link.hasAttribute('download')) return;
    const elsewhere = !['', '_self', '_top', '_parent'].includes(link.target.toLowerCase());
    const asked = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (!elsewhere && !asked) return;
    event.preventDefault();
    openWindow(link.href);
  };
  window.addEventListener('click', judge);
  window.addEventListener('auxclick', judge);
}
