import type { Ask } from '../../../src/desktop-bridge/channels.ts';
import { BASEMAP_CHANNELS, FILE_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import type { HandlersOf } from '../channels/page-handlers.ts';

/**
 * The chart store as pages ask it. It checks paths, numbers and writers itself, and answers with a
 * failure record for bad ones.
 */
export type ChartStoreRequests = {
  [Name in keyof typeof FILE_CHANNELS]: Ask<(typeof FILE_CHANNELS)[Name]>;
};

/** `keepPaths`: files whose half-loaded parts the overnight downloads still need. */
export const fileHandlers = (
  store: ChartStoreRequests,
  keepPaths: () => readonly string[],
): HandlersOf<typeof FILE_CHANNELS> => ({
  [FILE_CHANNELS.read]: (_, path) => store.read(path),
  [FILE_CHANNELS.readRange]: (_, path, offset, length) => store.readRange(path, offset, length),
  [FILE_CHANNELS.size]: (_, path) => store.size(path),
  [FILE_CHANNELS.write]: (_, path, bytes) => store.write(path, bytes),
  [FILE_CHANNELS.openWrite]: (_, path, append) => store.openWrite(path, append),
  [FILE_CHANNELS.writeChunk]: (_, id, bytes) => store.writeChunk(id, bytes),
  [FILE_CHANNELS.closeWrite]: (_, id) => store.closeWrite(id),
  [FILE_CHANNELS.keepWrite]: (_, id) => store.keepWrite(id),
  [FILE_CHANNELS.partialSize]: (_, path) => store.partialSize(path),
  [FILE_CHANNELS.abortWrite]: (_, id) => store.abortWrite(id),
  [FILE_CHANNELS.remove]: (_, path) => store.remove(path),
  [FILE_CHANNELS.exists]: (_, path) => store.exists(path),
  [FILE_CHANNELS.freeSpace]: () => store.freeSpace(),
  [FILE_CHANNELS.digest]: (_, path) => store.digest(path),
  [FILE_CHANNELS.sweepPartials]: (_, keep) => store.sweepPartials([...keep, ...keepPaths()]),
});

/** A page that is gone finishes nothing; the next one goes on with what it had. */
export function keepPartsOf(window: ShellWindow, store: { closeAllWriters(): unknown }): void {
  window.page.on('navigation-starts', ({ mainFrame, sameDocument }) => {
    if (mainFrame && !sameDocument) store.closeAllWriters();
  });
  window.on('closed', () => store.closeAllWriters());
}

export interface BasemapRequests {
  size: Ask<typeof BASEMAP_CHANNELS.size>;
  readRange: Ask<typeof BASEMAP_CHANNELS.readRange>;
}

export const basemapHandlers = (basemap: BasemapRequests): HandlersOf<typeof BASEMAP_CHANNELS> => ({
  [BASEMAP_CHANNELS.size]: () => basemap.size(),
  [BASEMAP_CHANNELS.readRange]: (_, offset, length) => basemap.readRange(offset, length),
});
