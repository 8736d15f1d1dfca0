/*
 * Shows notices through the web Notification API in a page without a window. Each notice is kept
 * there under a global name of its own, which click events carry back and closing uses to find it.
 */
import { goneMeanwhile } from '../../../src/lib/dropped-failures.ts';
import type { Notifications } from '../shell.ts';
import type { HiddenPage } from './hidden-page.ts';

const SHOW_MS = 5_000;

/** Notices of the system. */
export class ChromiumNotifications implements Notifications {
  readonly #page: HiddenPage;
  #count = 0;

  constructor(page: HiddenPage) {
    this.#page = page;
  }

  async show(notice: {
    title: string;
    body: string;
    onClick: () => void;
  }): Promise<{ close(): void } | null> {
    const session = await this.#page.session();
    // Adding it once more changes nothing.
    await session.send('Runtime.addBinding', { name: 'noticeClicked' });
    // Clicks of all notices arrive through one binding, so the number tells them apart.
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
    // Null covers both a reported error and no sign of showing within the wait.
    if (result.value !== true) return null;
    const end = session.on('Runtime.bindingCalled', ({ payload }) => {
      if (payload === name) notice.onClick();
    });
    return {
      close() {
        // Stops listening first; the notice may already have closed and deleted its global, hence
        // the optional call.
        end();
        session
          .send('Runtime.evaluate', { expression: `globalThis.${name}?.close()` })
          .catch(goneMeanwhile);
      },
    };
  }
}
