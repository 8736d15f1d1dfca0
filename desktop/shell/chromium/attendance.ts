import type { Attendance } from '../shell.ts';
import type { HiddenPage } from './hidden-page.ts';

/** The least time that the browser tells apart. */
const UNUSED_MS = 60_000;

const STATE_SCRIPT = `(async () => {
  if (!globalThis.detector) {
    const detector = new IdleDetector();
    await detector.start({ threshold: ${UNUSED_MS} });
    globalThis.detector = detector;
  }
  return detector.userState;
})()`;

/** The browser knows of input to any window of the machine, and tells a page of it. */
export class BrowserAttendance implements Attendance {
  readonly #page: HiddenPage;

  constructor(page: HiddenPage) {
    this.#page = page;
  }

  async inUse(): Promise<boolean | null> {
    try {
      const session = await this.#page.session();
      const { result } = await session.send('Runtime.evaluate', {
        expression: STATE_SCRIPT,
        awaitPromise: true,
      });
      return typeof result.value === 'string' ? result.value === 'active' : null;
    } catch {
      return null;
    }
  }
}
