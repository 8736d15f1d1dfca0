import { expect, it } from 'vitest';
import type { Channels, ShellPage } from '../shell/shell.ts';
import { ok } from './bridge-result.ts';
import { ChartUse } from './chart-use.ts';
import {
  type ChartStoreRequests,
  registerBasemapHandlers,
  registerFileHandlers,
} from './file-requests.ts';

type Handler = (sender: null, ...values: unknown[]) => unknown;

function registered(register: (channels: Channels) => void) {
  const handlers = new Map<string, Handler>();
  register({ handle: handlers.set.bind(handlers) } as unknown as Channels);
  return (channel: string, ...values: unknown[]) => handlers.get(channel)?.(null, ...values);
}

it('hands file requests to the store, and keeps what the night’s downloads hold', async () => {
  const store = new Proxy({} as ChartStoreRequests, {
    get:
      (_, operation) =>
      async (...values: unknown[]) =>
        ok([operation, ...values]),
  });
  const ask = registered((channels) => registerFileHandlers(channels, store, () => ['night']));
  const asked = async (channel: string, ...values: unknown[]) =>
    ((await ask(`zavo:files:${channel}`, ...values)) as { value: unknown }).value;
  expect(await asked('read-range', 'a', 0, 8)).toEqual(['readRange', 'a', 0, 8]);
  expect(await asked('open-write', 'a', 'yes')).toEqual(['openWrite', 'a', false]);
  expect(await asked('open-write', 'a', true)).toEqual(['openWrite', 'a', true]);
  expect(await asked('sweep-partials', ['a', 7])).toEqual(['sweepPartials', ['a', 'night']]);
  expect(await asked('sweep-partials', 'a')).toEqual(['sweepPartials', ['night']]);
});

it('reads the basemap from the offset that a text names', () => {
  const readRange = async (...range: number[]) => ok(Uint8Array.from(range));
  const basemap = { size: async () => ok(0), readRange };
  const ask = registered((channels) => registerBasemapHandlers(channels, basemap));
  return expect(ask('zavo:basemap:read-range', '10', 5)).resolves.toEqual(ok(Uint8Array.of(10, 5)));
});

it('tells the Instruments window of a changed position use, once', () => {
  const pushed: unknown[] = [];
  const page = { push: (_, use) => pushed.push(use) } as Partial<ShellPage> as ShellPage;
  let window: { destroyed: boolean; page: ShellPage } | null = null;
  const use = new ChartUse<{ source: string }>(() => window);
  use.setChartUse({ source: 'browser' });
  window = { destroyed: false, page };
  use.setChartUse({ source: 'browser' });
  use.setChartUse({ source: 'signalk' });
  use.setChartUse(null);
  expect(pushed).toEqual([{ source: 'signalk' }, null]);
});
