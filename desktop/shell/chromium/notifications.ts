import { goneMeanwhile } from '../../../src/lib/dropped-failures.ts';
import type { Notifications } from '../shell.ts';
import type { Browser } from './browser.ts';
import { BOX_ORIGIN } from './origin.ts';
import type { Session } from './pipe.ts';

const SHOW_MS = 5_000;

/** Notices of the system, shown by a page that no window shows: the application's own may not. */
export class ChromiumNotifications implements Notifications {
  readonly #browser: Browser;
  #page: Promise<Session> | null = null;
  #count = 0;

  constructor(browser: Browser) {
    this.#browser = browser;
    browser.on('ended', () => {
      this.#page = null;
    });
  }

  async show(notice: {
    title: string;
    body: string;
    onClick: () => void;
  }): Promise<{ close(): void } | null> {
    this.#page ??= this.#open();
    const session = await this.#page.catch((error) => {
      this.#page = null;
      throw error;
    });
    this.#count += 1;
    const name = `notice${this.#count}`;
    const { title, body } = notice;
    const { result } = await session.send('Runtime.evaluate', {
      awaitPromise: true,
      expression: `new Promise((done) => {
        const notice = new Notification(${JSON.stringify(title)}, { body: ${JSON.stringify(body)} });
        globalThis.${name} = notice;
        notice.onshow = () => done(true);
        notice.onerror = () => done(false);
        notice.onclick = () => noticeClicked('${name}');
        notice.onclose = () => delete globalThis.${name};
        setTimeout(done, ${SHOW_MS}, false);
      })`,
    });
    if (result.value !== true) return null;
    const end = session.on('Runtime.bindingCalled', ({ payload }) => {
      if (payload === name) notice.onClick();
    });
    return {
      close() {
        end();
        session
          .send('Runtime.evaluate', { expression: `globalThis.${name}?.close()` })
          .catch(goneMeanwhile);
      },
    };
  }

  async #open(): Promise<Session> {
    await this.#browser.session.send('Browser.setPermission', {
      permission: { name: 'notifications' },
      setting: 'granted',
      origin: BOX_ORIGIN,
    });
    const { session } = await this.#browser.openHidden(`${BOX_ORIGIN}/notice.html`);
    await session.send('Runtime.enable');
    await session.send('Runtime.addBinding', { name: 'noticeClicked' });
    return session;
  }
}
