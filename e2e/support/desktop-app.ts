import { launch } from '../../desktop/src/main.ts';

// The desktop application as its starter runs it, on the client and the services of the tests. What
// a test wants of its window comes as a message and is answered by one.

export interface Wish {
  id: number;
  /** Runs a script in the page of the chart window, takes its picture, kills it, or closes the window. */
  what: { run: string } | 'capture' | 'kill page' | 'close';
}

export type Fulfilment = { id: number; value: unknown } | { id: number; failure: string };

const { siteFolder, ...settings } = JSON.parse(process.env.SURROUNDINGS ?? '{}');
const shell = await launch({
  version: '1.2.3',
  packaged: false,
  surroundings: async () => ({ siteFolder, settings }),
});

process.on('message', async ({ id, what }: Wish) => {
  try {
    const window = shell?.windows[0];
    if (!window) throw new Error('there is no window');
    let value: unknown;
    if (what === 'close') window.close();
    else if (what === 'kill page') {
      const pid = await window.page.processId();
      if (pid === null) throw new Error('the page has no process');
      process.kill(pid, 'SIGKILL');
    } else if (what === 'capture')
      value = Buffer.from(await window.page.capture()).toString('base64');
    else value = await window.page.run(what.run);
    process.send?.({ id, value } satisfies Fulfilment);
  } catch (error) {
    process.send?.({ id, failure: String(error) } satisfies Fulfilment);
  }
});
if (shell) process.send?.('ready');
