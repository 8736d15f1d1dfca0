/*
 * Checks which values reach the chart store and the basemap reader when a page asks. Handlers are
 * registered through `answerPages` into a map instead of a real shell, so each request passes the
 * same reading of its values as in the application.
 */
import { expect, it } from 'vitest';
import { ok } from '../../../src/desktop-bridge/bridge-result.ts';
import type { Channels } from '../../shell/shell.ts';
import {
  basemapHandlers,
  type ChartStoreRequests,
  fileHandlers,
} from '../chart-store/file-requests.ts';
import { answerPages, type PageHandlers } from './page-handlers.ts';

type Handler = (sender: null, ...values: unknown[]) => unknown;

/** Asks as a page does, of some handlers in the midst of all. */
function answering(handlers: Partial<PageHandlers>) {
  // Requests and notices share this map, keyed by channel. `set` is bound because it needs its map
  // as `this`.
  const registered = new Map<string, Handler>();
  const channels = {
    handle: registered.set.bind(registered),
    listen: registered.set.bind(registered),
  } as unknown as Channels;
  // Some handlers are enough, as each is looked up only when its channel is asked.
  answerPages(channels, handlers as PageHandlers);
  return (channel: string, ...values: unknown[]) => registered.get(channel)?.(null, ...values);
}

it('hands file requests to the store, and keeps what the night’s downloads hold', async () => {
  // Whatever operation is called, the store answers with its name and values, so the answer shows
  // what was asked of it.
  const store = new Proxy({} as ChartStoreRequests, {
    get:
      (_, operation) =>
      async (...values: unknown[]) =>
        ok([operation, ...values]),
  });
  const ask = answering(fileHandlers(store, () => ['night']));
  const asked = async (channel: string, ...values: unknown[]) =>
    ((await ask(`zavo:files:${channel}`, ...values)) as { value: unknown }).value;
  expect(await asked('read-range', 'a', 0, 8)).toEqual(['readRange', 'a', 0, 8]);
  // Only `true` itself means append; "yes" counts as false.
  expect(await asked('open-write', 'a', 'yes')).toEqual(['openWrite', 'a', false]);
  expect(await asked('open-write', 'a', true)).toEqual(['openWrite', 'a', true]);
  // The 7 is no text and drops out, and "night" joins the files to keep, even when the page sends
  // no list.
  expect(await asked('sweep-partials', ['a', 7])).toEqual(['sweepPartials', ['a', 'night']]);
  expect(await asked('sweep-partials', 'a')).toEqual(['sweepPartials', ['night']]);
});

it('reads the basemap from the offset that a text names', () => {
  // The answer's bytes are the offset and length themselves, so "10" must arrive as the number 10.
  const readRange = async (...range: number[]) => ok(Uint8Array.from(range));
  const ask = answering(basemapHandlers({ size: async () => ok(0), readRange }));
  return expect(ask('zavo:basemap:read-range', '10', 5)).resolves.toEqual(ok(Uint8Array.of(10, 5)));
});
