import { APP_LINK_SCHEME } from '../../../src/site/addresses/chart-address.ts';

const LINK_MAX_LENGTH = 2048;
const CHART_LINK_HOST = 'chart';

/** Pages of the desktop's own, which show no chart. */
const SHELL_PAGE_PREFIX = '/_desktop/';

/** Whether a value is a link `dudariva://{host}`, with any query; the page reads that. */
export function isAppLink(value: unknown, host: string): value is string {
  if (typeof value !== 'string' || value.length > LINK_MAX_LENGTH || !URL.canParse(value))
    return false;
  const link = new URL(value);
  return (
    link.protocol === `${APP_LINK_SCHEME}:` &&
    link.host.toLowerCase() === host &&
    (link.pathname === '' || link.pathname === '/')
  );
}

export const isChartLink = (value: unknown): value is string => isAppLink(value, CHART_LINK_HOST);

export const chartLinkIn = (argv: readonly string[]): string | null =>
  argv.find(isChartLink) ?? null;

export const pageReceivesChartLinks = (pathname: string): boolean =>
  !pathname.startsWith(SHELL_PAGE_PREFIX);
