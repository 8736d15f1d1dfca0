import { bridge } from '../../desktop/shell/bridge.ts';

// What the shell's own test gives its pages.
bridge.expose('trial', {
  words: bridge.windowArguments,
  send: (channel: string, value: unknown) => bridge.request(channel, value),
  hear: (handler: (value: unknown) => void) => bridge.listen('news', handler),
  /** Asks the page through the function it gave, and sends the core what it answers. */
  serve: (handler: (job: unknown) => Promise<unknown>) =>
    bridge.listen('job', async (job) => bridge.notify('done', await handler(job))),
});
