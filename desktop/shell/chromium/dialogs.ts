import { goneMeanwhile } from '../../../src/lib/dropped-failures.ts';
import { ownPage } from '../own-pages.ts';
import type {
  Dialogs,
  MessageBox,
  OpenBox,
  PageAnswer,
  PageRequest,
  ShellWindow,
} from '../shell.ts';
import { waiting } from '../waiting.ts';
import type { Browser } from './browser.ts';
import { startBrowserApart } from './browser-apart.ts';
import { BOX_ORIGIN } from './origin.ts';
import type { Session } from './pipe.ts';
import { tellBySystem } from './system-notice.ts';
import { ChromiumWindow } from './window.ts';

const FILES = ['/dialog.html', '/dialog.css', '/dialog.js', '/notice.html', '/tokens.css'];
const WIDTH = 480;
const FIRST_HEIGHT = 260;
const LOOK_WAIT_MS = 300;
const LOAD_WAIT_MS = 10_000;

let asked = 0;

export interface DialogSurroundings {
  browser: Browser;
  /** Nothing is seen, so nobody could answer. */
  hidden: boolean;
  applicationName: () => string;
  answerBox: ((box: MessageBox) => number | null) | undefined;
}

export class ChromiumDialogs implements Dialogs {
  readonly #around: DialogSurroundings;

  constructor(around: DialogSurroundings) {
    this.#around = around;
  }

  ask(window: ShellWindow | null, box: MessageBox): OpenBox<number> {
    const buttons = buttonsOf(box);
    const dismissed = dismissedIn(box);
    const given = this.#answerOf(box);
    if (given !== null) return given;
    const answered = waiting<number>();
    const parent = window instanceof ChromiumWindow ? window : null;
    const opened = this.#open(
      parent,
      { ...box, buttons, cancelButton: dismissed },
      answered.resolve,
    );
    opened.catch(answered.reject);
    return {
      answer: answered.promise,
      close: () => {
        answered.resolve(dismissed);
        opened.then((close) => close()).catch(goneMeanwhile);
      },
    };
  }

  askApart(box: MessageBox): OpenBox<number> {
    const given = this.#answerOf(box);
    if (given !== null) return given;
    const apart = startBrowserApart(serveBox);
    const asked = apart.then(({ browser }) =>
      new ChromiumDialogs({ ...this.#around, answerBox: undefined, browser }).ask(null, box),
    );
    const answer = asked.then((open) => open.answer);
    return {
      answer: answer.finally(() => apart.then(({ end }) => end()).catch(() => {})),
      close: () => void asked.then((open) => open.close()).catch(() => {}),
    };
  }

  async tellBySystem(text: string): Promise<void> {
    if (!this.#around.hidden) await tellBySystem(this.#around.applicationName(), text);
  }

  async chooseFile(
    window: ShellWindow | null,
    options: { filters: readonly { name: string; extensions: readonly string[] }[] },
  ): Promise<string | null> {
    if (!(window instanceof ChromiumWindow)) throw new Error('a file is chosen in a window');
    const endings = options.filters.flatMap(({ extensions }) => extensions);
    return window.page.chooseFile(endings.map((ending) => `.${ending}`).join(','));
  }

  /** The answer of a box that nobody can see, as in a self-check run; null for all others. */
  #answerOf(box: MessageBox): OpenBox<number> | null {
    const button = this.#around.answerBox?.(box) ?? (this.#around.hidden ? dismissedIn(box) : null);
    return button === null ? null : { answer: Promise.resolve(button), close: () => {} };
  }

  /** Opens the box's window; answers what closes it. */
  async #open(
    parent: ChromiumWindow | null,
    box: MessageBox & { buttons: readonly string[]; cancelButton: number },
    answer: (button: number) => void,
  ): Promise<() => void> {
    const { browser } = this.#around;
    const look = (await parent?.page.look(LOOK_WAIT_MS)) ?? '';
    asked += 1;
    const address = `${BOX_ORIGIN}/dialog.html?${new URLSearchParams({ look, asked: `${asked}` })}`;
    const target = await browser.openWindow(address, { width: WIDTH, height: FIRST_HEIGHT });
    const { session, detach } = await browser.attach(target);
    const raise = () => void session.send('Page.bringToFront').catch(goneMeanwhile);
    const close = () =>
      void browser.session.send('Target.closeTarget', { targetId: target }).catch(goneMeanwhile);
    // A box behind its window would look like a window that doesn't answer.
    const endings = [
      parent?.on('focus', raise),
      parent?.on('closed', close),
      browser.on('page-closed', (closed) => {
        if (closed.target !== target) return;
        for (const end of endings) end?.();
        detach();
        answer(box.cancelButton);
      }),
    ];
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name !== 'answerBox') return;
      answer(Number(payload));
      close();
    });
    await session.send('Runtime.enable');
    await session.send('Runtime.addBinding', { name: 'answerBox' });
    const height = await drawBox(session, {
      type: box.type,
      title: box.title ?? this.#around.applicationName(),
      message: box.message,
      detail: box.detail ?? '',
      buttons: box.buttons,
      defaultButton: box.defaultButton ?? 0,
      cancelButton: box.cancelButton,
    });
    await place(browser, session, target, parent, height);
    raise();
    return close;
  }
}

const buttonsOf = ({ buttons }: MessageBox): readonly string[] =>
  buttons?.length ? buttons : ['OK'];

const dismissedIn = (box: MessageBox): number => box.cancelButton ?? buttonsOf(box).length - 1;

async function drawBox(session: Session, box: object): Promise<number> {
  const until = Date.now() + LOAD_WAIT_MS;
  while (Date.now() < until) {
    const { result } = await session.send('Runtime.evaluate', {
      expression: `globalThis.showBox?.(${JSON.stringify(box)})`,
    });
    if (typeof result.value === 'number') return result.value;
    // Its window is there before its page is.
    await new Promise((resolve) => setTimeout(resolve, 15));
  }
  throw new Error('the message box did not load');
}

/** As high as its words need, over the middle of the window it belongs to. */
async function place(
  browser: Browser,
  session: Session,
  target: string,
  parent: ChromiumWindow | null,
  inside: number,
): Promise<void> {
  const { result } = await session.send('Runtime.evaluate', {
    expression: '[outerHeight - innerHeight, screen.availWidth, screen.availHeight].join()',
  });
  const [frame = 0, screenWidth = 0, screenHeight = 0] = String(result.value)
    .split(',')
    .map(Number);
  const height = Math.min(inside + frame, screenHeight);
  const over = parent?.bounds;
  const middle = (start = 0, size: number, own: number) => Math.round(start + (size - own) / 2);
  const { windowId } = await browser.session.send('Browser.getWindowForTarget', {
    targetId: target,
  });
  await browser.session.send('Browser.setWindowBounds', {
    windowId,
    bounds: {
      width: WIDTH,
      height,
      left: Math.max(0, middle(over?.left, over?.width ?? screenWidth, WIDTH)),
      top: Math.max(0, middle(over?.top, over?.height ?? screenHeight, height)),
    },
  });
}

export async function serveBox(request: PageRequest): Promise<PageAnswer> {
  const { pathname, searchParams } = new URL(request.address);
  const file = FILES.includes(pathname) ? await ownPage(pathname) : null;
  if (file === null) return { status: 404, body: 'not found' };
  // In the colours of its window from the first moment: nothing may flash up at night.
  const look = (searchParams.get('look') ?? '').replace(/[^a-z -]/g, '');
  return {
    status: 200,
    headers: {
      'content-type': file.type,
      'content-security-policy': "default-src 'self'; img-src data:",
    },
    body: look === '' ? file.body : String(file.body).replace('<html', `<html class="${look}"`),
  };
}
