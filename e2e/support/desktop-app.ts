import { Browser } from '../../desktop/shell/chromium/browser.ts';
import { ChromiumShell } from '../../desktop/shell/chromium/chromium-shell.ts';
import type { Session } from '../../desktop/shell/chromium/pipe.ts';
import type { MachineState, MenuEntry, ShellPage } from '../../desktop/shell/shell.ts';
import { launch } from '../../desktop/src/main.ts';
import type { ReleaseSettings } from '../../desktop/src/updates/create-updater.ts';

// The desktop application as its starter runs it, on the client and the services of the tests. What
// a test wants of its window comes as a message and is answered by one.

export interface Wish {
  id: number;
  /**
   * Runs a script in the page of the chart window or of a later one, clicks on the chart window where
   * an element is that a script finds, chooses an entry of the menu by its label, plugs the machine in
   * or out, takes a window's picture, kills the chart window's page, or closes it.
   */
  what:
    | { run: string; window?: number }
    | { click: string }
    | { choose: string }
    | { machine: Partial<MachineState> }
    | { capture: number }
    | 'kill page'
    | 'close';
}

export type Fulfilment = { id: number; value: unknown } | { id: number; failure: string };

export interface InstalledBuild {
  release: ReleaseSettings;
  resources: string;
}

let menu: readonly MenuEntry[] = [];
const { setMenu } = ChromiumShell.prototype;
ChromiumShell.prototype.setMenu = function (entries) {
  menu = entries;
  setMenu.call(this, entries);
};

/** The browser's own way to the chart window, which is the first one. */
let firstPage: Session | null = null;
const { attach } = Browser.prototype;
Browser.prototype.attach = async function (target) {
  const attached = await attach.call(this, target);
  firstPage ??= attached.session;
  return attached;
};

const machine: MachineState = { onBattery: false, online: true };
const { siteFolder, ...settings } = JSON.parse(process.env.SURROUNDINGS ?? '{}');
/** Of a copy that runs as an installed one does. */
const installed: InstalledBuild | null = JSON.parse(process.env.INSTALLED ?? 'null');
const shell = await launch({
  version: '1.2.3',
  packaged: installed !== null,
  release: installed?.release,
  surroundings: async () => ({ siteFolder, settings }),
  shell: {
    position: { latitude: 42.35, longitude: -71.03, accuracy: 12 },
    machine,
    ...(installed && { resources: installed.resources }),
  },
});

process.on('message', async ({ id, what }: Wish) => {
  try {
    const window = shell?.windows[windowOf(what)];
    if (!window) throw new Error('there is no window');
    let value: unknown;
    if (what === 'close') window.close();
    else if (what === 'kill page') {
      const pid = await window.page.processId();
      if (pid === null) throw new Error('the page has no process');
      process.kill(pid, 'SIGKILL');
    } else if ('capture' in what)
      value = Buffer.from(await window.page.capture()).toString('base64');
    else if ('click' in what) await click(window.page, what.click);
    else if ('machine' in what) {
      Object.assign(machine, what.machine);
      (shell as ChromiumShell).power.emit('supply-changed', undefined);
    } else if ('choose' in what)
      menu
        .flatMap(({ submenu = [] }) => submenu)
        .find(({ label }) => label === what.choose)
        ?.click?.();
    else value = await window.page.run(what.run);
    process.send?.({ id, value } satisfies Fulfilment);
  } catch (error) {
    process.send?.({ id, failure: String(error) } satisfies Fulfilment);
  }
});

/** As a person does it: once the element stands still, and not by a script, which is another click. */
async function click(page: ShellPage, element: string): Promise<void> {
  const place = await page.run(`new Promise((done) => {
    let last = '';
    const look = () => {
      const { x, y, width, height } = (${element}).getBoundingClientRect();
      const place = { x: x + width / 2, y: y + height / 2 };
      if (JSON.stringify(place) === last) return done(place);
      last = JSON.stringify(place);
      setTimeout(look, 100);
    };
    look();
  })`);
  const { x, y } = place as { x: number; y: number };
  for (const type of ['mousePressed', 'mouseReleased'] as const)
    await firstPage?.send('Input.dispatchMouseEvent', {
      type,
      x,
      y,
      button: 'left',
      clickCount: 1,
    });
}

function windowOf(what: Wish['what']): number {
  if (typeof what !== 'object') return 0;
  if ('capture' in what) return what.capture;
  return 'run' in what ? (what.window ?? 0) : 0;
}

if (shell) process.send?.('ready');
