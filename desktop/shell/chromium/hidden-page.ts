import type { Browser } from './browser.ts';
import { BOX_ORIGIN } from './origin.ts';
import type { Session } from './pipe.ts';

/**
 * A page that no window shows, for what the browser does for pages only and the application's own may
 * not ask for. It opens with the first use.
 */
export class HiddenPage {
  readonly #browser: Browser;
  readonly #permissions: readonly string[];
  #page: Promise<Session> | null = null;

  constructor(browser: Browser, permissions: readonly string[]) {
    this.#browser = browser;
    this.#permissions = permissions;
    browser.on('ended', () => {
      this.#page = null;
    });
  }

  async session(): Promise<Session> {
    this.#page ??= this.#open();
    return this.#page.catch((error) => {
      this.#page = null;
      throw error;
    });
  }

  async #open(): Promise<Session> {
    for (const name of this.#permissions)
      await this.#browser.session.send('Browser.setPermission', {
        permission: { name },
        setting: 'granted',
        origin: BOX_ORIGIN,
      });
    const { session } = await this.#browser.openHidden(`${BOX_ORIGIN}/notice.html`);
    await session.send('Runtime.enable');
    return session;
  }
}
