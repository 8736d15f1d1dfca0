import { ChromiumShell } from '../../desktop/shell/chromium/chromium-shell.ts';
import type { MachineState, MenuEntry } from '../../desktop/shell/shell.ts';
import { launch } from '../../desktop/src/main.ts';

// The desktop application as its starter runs it, on the client and the services of the tests. What
// a test wants of its window comes as a message and is answered by one.

export interface Wish {
  id: number;
  /**
   * Runs a script in the page of the chart window or of a later one, chooses an entry of the menu by
   * its label, plugs the machine in or out, takes the chart window's picture, kills its page, or
   * closes it.
   */
  what:
    | { run: string; window?: number }
    | { choose: string }
    | { machine: Partial<MachineState> }
    | 'capture'
    | 'kill page'
    | 'close';
}

export type Fulfilment = { id: number; value: unknown } | { id: number; failure: string };

let menu: readonly MenuEntry[] = [];
const { setMenu } = ChromiumShell.prototype;
ChromiumShell.prototype.setMenu = function (entries) {
  menu = entries;
  setMenu.call(this, entries);
};

const machine: MachineState = { onBattery: false, online: true };
const { siteFolder, ...settings } = JSON.parse(process.env.SURROUNDINGS ?? '{}');
const shell = await launch({
  version: '1.2.3',
  packaged: false,
  surroundings: async () => ({ siteFolder, settings }),
  shell: { position: { latitude: 42.35, longitude: -71.03, accuracy: 12 }, machine },
});

process.on('message', async ({ id, what }: Wish) => {
  try {
    const window =
      shell?.windows[typeof what === 'object' && 'run' in what ? (what.window ?? 0) : 0];
    if (!window) throw new Error('there is no window');
    let value: unknown;
    if (what === 'close') window.close();
    else if (what === 'kill page') {
      const pid = await window.page.processId();
      if (pid === null) throw new Error('the page has no process');
      process.kill(pid, 'SIGKILL');
    } else if (what === 'capture')
      value = Buffer.from(await window.page.capture()).toString('base64');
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
if (shell) process.send?.('ready');
