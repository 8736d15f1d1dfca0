/** What the chart shows, as its page's address carries it: degrees and a map zoom level. */
export type ChartView = { lat: number; lon: number; zoom: number };

/** A mark is a place, to the metre, however far the chart is zoomed out. */
const MARK_DECIMALS = 5;

export const APP_LINK_SCHEME = 'dudariva';

/** Keys that may carry a secret or somebody's position; a rewritten chart address never keeps them. */
export const SENSITIVE_QUERY_KEYS: ReadonlySet<string> = new Set([
  'token',
  'access_token',
  'id_token',
  'refresh_token',
  'jwt',
  'bearer',
  'auth',
  'key',
  'apikey',
  'api_key',
  'sk',
  'pk',
  'sig',
  'signature',
  'pos',
  'position',
  'gps',
  'fix',
  'me',
  'boat',
  'vessel',
  'lat',
  'lon',
  'lng',
  'latitude',
  'longitude',
  'heading',
  'hdg',
  'cog',
  'sog',
  'speed',
]);

/** The view that `c` (latitude, longitude) and `z` (zoom) name, or null when either is not plain and in range. */
export function parseChartView(query: string): ChartView | null {
  const pairs = new URLSearchParams(query);
  const centre = pairs.get('c')?.split(',');
  if (centre?.length !== 2) return null;
  const lat = plainDecimal(centre[0], -90, 90);
  const lon = plainDecimal(centre[1], -180, 180);
  const zoom = plainDecimal(pairs.get('z'), 0, 24);
  return lat === null || lon === null || zoom === null ? null : { lat, lon, zoom };
}

export function chartViewQuery(view: ChartView, leastDecimals = 0): string {
  return `c=${centreText(view, leastDecimals)}&z=${zoomText(view)}`;
}

export function canonicalChartQuery(query: string): string | null {
  const view = parseChartView(query);
  return view && chartViewQuery(view);
}

/** The shared spot that the address asks the chart to mark. */
export function readDroppedMark(query: string): ChartView | null {
  return new URLSearchParams(query).get('m') === '1' ? parseChartView(query) : null;
}

/** The query with the view put in, less whatever is sensitive and any mark. */
export function rewriteChartQuery(query: string, view: ChartView, leastDecimals = 0): string {
  const kept = [...new URLSearchParams(query)].filter(([key]) => {
    const name = key.toLowerCase();
    return key !== 'c' && key !== 'z' && name !== 'm' && !SENSITIVE_QUERY_KEYS.has(name);
  });
  return `?${queryText([...kept, ['c', centreText(view, leastDecimals)], ['z', zoomText(view)]])}`;
}

export function chartQueryWithMark(
  query: string,
  view: ChartView,
  { mark }: { mark: boolean },
): string {
  return rewriteChartQuery(query, view, mark ? MARK_DECIMALS : 0) + (mark ? '&m=1' : '');
}

export function withoutMarkFlag(query: string): string {
  const pairs = [...new URLSearchParams(query)];
  const rest = pairs.filter(([key]) => key !== 'm');
  if (rest.length === pairs.length) return query;
  return rest.length === 0 ? '' : `?${queryText(rest)}`;
}

/** What a link to the chart carries: the view, and its mark when it has one. */
export function chartLinkQuery(query: string): string | null {
  const mark = readDroppedMark(query);
  return mark ? `${chartViewQuery(mark, MARK_DECIMALS)}&m=1` : canonicalChartQuery(query);
}

/** The link that opens the view in the installed application. */
export function appChartLink(query: string): string | null {
  const link = chartLinkQuery(query);
  return link && `${APP_LINK_SCHEME}://chart?${link}`;
}

export function chartRoutePath(query: string): string | null {
  const link = chartLinkQuery(query);
  return link && `/app/chart?${link.replaceAll(',', '%2C')}`;
}

/** The page that an arriving chart link leads to; null for any other link. */
export function chartLinkToRoute(link: string): string | null {
  // The scheme is not one that the browser knows, so it reads such links differently from web addresses.
  const parts = /^([^:/?#]+):\/\/([^/?#]*)([^?#]*)(\?[^#]*)?/.exec(link.trim());
  if (!parts) return null;
  const [, scheme = '', host = '', path = '', query = ''] = parts;
  if (scheme.toLowerCase() !== APP_LINK_SCHEME || host.toLowerCase() !== 'chart') return null;
  if (path !== '' && path !== '/') return null;
  const chart = chartLinkQuery(query);
  return chart && `/app/chart?${chart}`;
}

/** Decimals of the centre that tell one screen point from the next at a zoom level. */
export function centerDecimals(zoom: number): number {
  if (!Number.isFinite(zoom)) return 2;
  return Math.min(6, Math.max(2, Math.ceil(Math.log10(2 ** zoom / (360 / 512)))));
}

const zoomText = (view: ChartView): string => shortDecimal(view.zoom, 2);

/** The decimals follow the zoom as it is written, so that a view read back is written the same. */
function centreText(view: ChartView, leastDecimals: number): string {
  const decimals = Math.max(leastDecimals, centerDecimals(Number(zoomText(view))));
  return `${shortDecimal(view.lat, decimals)},${shortDecimal(view.lon, decimals)}`;
}

function shortDecimal(value: number, decimals: number): string {
  const text = value.toFixed(decimals);
  const short = text.includes('.') ? text.replace(/\.?0+$/, '') : text;
  return short === '-0' ? '0' : short;
}

function plainDecimal(text: string | null | undefined, least: number, most: number): number | null {
  const trimmed = text?.trim() ?? '';
  if (!/^-?\d+(\.\d+)?$/.test(trimmed)) return null;
  const value = Number(trimmed);
  return value >= least && value <= most ? value + 0 : null;
}

/** Commas stay readable in the address bar. */
const queryText = (pairs: [string, string][]): string =>
  new URLSearchParams(pairs).toString().replaceAll('%2C', ',');

/** Under which a device keeps the view that its chart had last. */
export const LAST_VIEW_KEY = 'zavo.chart.lastView';
