/** Tells by an address whether and how the worker keeps its answer. */
export interface WorkerAddresses {
  /** The tile set of a tile of the tile service; null for any other address. */
  tileSetOf(url: string): string | null;
  /** The client's own scripts, styles and fonts. */
  isClientFile(url: string): boolean;
  /** Sprites, letters and notices, which a chart needs beside its tiles. */
  isChartResource(url: string): boolean;
}

const OUTSIDE_GLYPH_HOST = 'fonts.openmaptiles.org';
/** Without its first colours, a page that is opened by night is white until the chart is there. */
const CLIENT_FILE = /\/(?:(?:assets|fonts)\/[^?]+|first-colours\.js\?v=\d+)$/i;

/** The staging service counts too: it has the same host name behind "staging-". */
export function workerAddresses(tileBaseUrl: string): WorkerAddresses {
  const base = tileBaseUrl.replace(/^https?:\/\//i, '').replace(/\/+$/, '');
  const service = `^https?://(?:staging-)?${escaped(base)}/v1`;
  const tile = new RegExp(
    `${service}/tiles/(\\w+)(?:/[a-z][a-z\\d-]*)?/\\d+/\\d+/\\d+\\.(?:mvt|png)(?:\\?.*)?$`,
    'i',
  );
  const resource = new RegExp(
    `${service}/(?:sprites/|glyphs/|tiles/\\w+/tiles\\.json)|^https?://${escaped(OUTSIDE_GLYPH_HOST)}/`,
    'i',
  );
  return {
    tileSetOf: (url) => tile.exec(url)?.[1] ?? null,
    isClientFile: (url) => CLIENT_FILE.test(url),
    isChartResource: (url) => resource.test(url),
  };
}

const escaped = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
