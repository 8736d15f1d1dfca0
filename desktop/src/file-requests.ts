import type { Channels } from '../shell/shell.ts';
import type { BridgeResult } from './bridge-result.ts';
import { BASEMAP_CHANNELS, FILE_CHANNELS } from './channels.ts';

/**
 * What pages ask of the chart store. Everything arrives as the page sent it: the store checks paths,
 * numbers and writers, and answers with a failure record for bad ones.
 */
export type ChartStoreRequests = {
  [Name in keyof typeof FILE_CHANNELS]: (...values: unknown[]) => Promise<BridgeResult>;
};

/** `keepPaths`: files whose half-loaded parts the overnight downloads still need. */
export function registerFileHandlers(
  channels: Channels,
  store: ChartStoreRequests,
  keepPaths: () => readonly string[],
): void {
  for (const name of Object.keys(FILE_CHANNELS) as (keyof ChartStoreRequests)[]) {
    channels.handle(FILE_CHANNELS[name], (_sender, ...values) => {
      if (name === 'openWrite') return store.openWrite(values[0], values[1] === true);
      if (name === 'sweepPartials')
        return store.sweepPartials([...texts(values[0]), ...keepPaths()]);
      return store[name](...values);
    });
  }
}

export interface BasemapRequests {
  size(): Promise<BridgeResult<number>>;
  readRange(offset: number, length: number): Promise<BridgeResult<Uint8Array>>;
}

export function registerBasemapHandlers(channels: Channels, basemap: BasemapRequests): void {
  channels.handle(BASEMAP_CHANNELS.size, () => basemap.size());
  channels.handle(BASEMAP_CHANNELS.readRange, (_sender, offset, length) =>
    basemap.readRange(Number(offset), Number(length)),
  );
}

const texts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [];
