import { readDesktopBasemap } from '../../desktop-bridge/desktop-bridge.ts';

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
  const archive = await import('./embedded-basemap.ts');
  const opened = await archive.openEmbeddedBasemap(bridge);
  if (opened.kind === 'refused') {
    console.warn(`[basemap] the embedded world basemap was refused: ${opened.reason}`);
  }
  if (opened.kind !== 'open') return null;
  archive.mountEmbeddedBasemap(opened.basemap);
  await archive.registerBasemapProtocol();
  const { tiles, attribution, buildTag } = opened.basemap;
  return { tiles, attribution, buildTag };
}
