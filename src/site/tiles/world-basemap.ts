import { readDesktopBasemap } from '../sync/desktop-bridge.ts';

/** The world basemap as a chart lies on it. */
export interface WorldBasemap {
  /** The address of its tiles, the renderer's placeholders left in. */
  tiles: string;
  attribution: string;
  buildTag: string;
}

let opening: Promise<WorldBasemap | null> | null = null;

/** Opens the basemap that ships with the desktop application, once for each page; null elsewhere. */
export function openWorldBasemap(): Promise<WorldBasemap | null> {
  opening ??= open().catch((failure: unknown) => {
    console.warn('[basemap] could not open the embedded world basemap', failure);
    return null;
  });
  return opening;
}

async function open(): Promise<WorldBasemap | null> {
  const bridge = readDesktopBasemap();
  if (!bridge) return null;
  // Taken by name: as a whole, the module would cost every page one more file before its first picture.
  const { openEmbeddedBasemap, mountEmbeddedBasemap, registerBasemapProtocol } = await import(
    './embedded-basemap.ts'
  );
  const opened = await openEmbeddedBasemap(bridge);
  if (opened.kind === 'refused') {
    console.warn(`[basemap] the embedded world basemap was refused: ${opened.reason}`);
  }
  if (opened.kind !== 'open') return null;
  mountEmbeddedBasemap(opened.basemap);
  await registerBasemapProtocol();
  const { tiles, attribution, buildTag } = opened.basemap;
  return { tiles, attribution, buildTag };
}
