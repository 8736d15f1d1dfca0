/*
 * Checks how a chart view travels between the query of the page's address and links in the
 * application's own scheme. Reading is strict and gives null for whatever is not plain and in
 * range, while writing shortens the numbers to what the zoom can show. The functions tested work
 * on their arguments alone, so the cases share no state and need no order.
 */
import { describe, expect, it } from 'vitest';
import {
  appChartLink,
  chartLinkToRoute,
  chartQueryWithMark,
  chartRoutePath,
  chartViewQuery,
  parseChartView,
  readDroppedMark,
  rewriteChartQuery,
  withoutMarkFlag,
} from './chart-address.ts';

describe('the view in the chart address', () => {
  // A bare + decodes to a space and is trimmed away, while %2B stays a plus sign and is refused.
  // Zoom -0 must come out as 0, since toEqual tells the two apart.
  it.each([
    ['c=50.5,-1.25&z=9', { lat: 50.5, lon: -1.25, zoom: 9 }],
    ['?c=50.5%2C-1.25&z=9', { lat: 50.5, lon: -1.25, zoom: 9 }],
    ['c=+50.5,-1.25&z=9', { lat: 50.5, lon: -1.25, zoom: 9 }],
    ['c=90,-180&z=24', { lat: 90, lon: -180, zoom: 24 }],
    ['c=1,2&z=-0', { lat: 1, lon: 2, zoom: 0 }],
    ['c=91,0&z=3', null],
    ['c=0,180.1&z=3', null],
    ['c=50.5,-1.25,3&z=9', null],
    ['c=50.5&z=9', null],
    ['c=1e2,0&z=3', null],
    ['c=.5,0&z=3', null],
    ['c=5.,0&z=3', null],
    ['c=%2B1,0&z=3', null],
    ['c=1,2&z=24.5', null],
    ['c=1,2', null],
  ])('%s', (query, view) => {
    expect(parseChartView(query)).toEqual(view);
  });

  // Decimals follow the zoom as written: 2 ** 6.13 / (360 / 512) is about 99.6 and gives two,
  // while 6.14 gives about 100.3 and so three.
  it.each([
    [{ lat: 50.123456, lon: -1.5, zoom: 12.3456 }, 'c=50.1235,-1.5&z=12.35'],
    [{ lat: 50.123456, lon: -1.5, zoom: 3 }, 'c=50.12,-1.5&z=3'],
    [{ lat: -0.00001, lon: 100, zoom: 10 }, 'c=0,100&z=10'],
    [{ lat: 1.23456, lon: 0, zoom: 6.134 }, 'c=1.23,0&z=6.13'],
    [{ lat: 1.23456, lon: 0, zoom: 6.136 }, 'c=1.235,0&z=6.14'],
    [{ lat: 1.2345678, lon: 0, zoom: 16.11 }, 'c=1.234568,0&z=16.11'],
  ])('%o is written %s', (view, query) => {
    expect(chartViewQuery(view)).toBe(query);
  });

  it('moves the view without carrying secrets, positions or a mark along', () => {
    const view = { lat: 50, lon: -1, zoom: 5 };
    // Sensitive keys and the mark are dropped in either case, hence Lat and M go. The view's own
    // keys are matched exactly, so C=7 stays.
    expect(rewriteChartQuery('?theme=rednight&token=abc&Lat=5&M=1&C=7&c=1,2&z=3', view)).toBe(
      '?theme=rednight&C=7&c=50,-1&z=5',
    );
    expect(chartQueryWithMark('?m=1', view, { mark: true })).toBe('?c=50,-1&z=5&m=1');
    expect(chartQueryWithMark('?m=1', view, { mark: false })).toBe('?c=50,-1&z=5');
  });

  it('tells a marked place to the metre, however far the chart is zoomed out', () => {
    const boat = { lat: 42.3554321, lon: -71.0345678, zoom: 4 };
    const marked = chartQueryWithMark('', boat, { mark: true });
    expect(marked).toBe('?c=42.35543,-71.03457&z=4&m=1');
    expect(appChartLink(marked)).toBe('dudariva://chart?c=42.35543,-71.03457&z=4&m=1');
    expect(chartQueryWithMark('', boat, { mark: false })).toBe('?c=42.36,-71.03&z=4');
  });

  it('takes the mark off and leaves other queries as they are', () => {
    expect(withoutMarkFlag('?c=1,2&z=3&m=1')).toBe('?c=1,2&z=3');
    expect(withoutMarkFlag('?m=1')).toBe('');
    // Without a mark the query comes back untouched; writing it anew would turn %2C into a comma.
    expect(withoutMarkFlag('?c=1%2C2&z=3')).toBe('?c=1%2C2&z=3');
    expect(readDroppedMark('?c=1,2&z=3&m=1')).toEqual({ lat: 1, lon: 2, zoom: 3 });
    expect(readDroppedMark('?c=1,2&z=3&m=2')).toBeNull();
  });
});

describe('chart links', () => {
  it('are made from the address', () => {
    // The link is built from the parsed view and mark alone, so the token cannot come along.
    expect(appChartLink('?c=1,2&z=3&m=1&token=x')).toBe('dudariva://chart?c=1,2&z=3&m=1');
    expect(appChartLink('?c=1,2&z=3&m=2')).toBe('dudariva://chart?c=1,2&z=3');
    expect(appChartLink('?z=3')).toBeNull();
    expect(chartRoutePath('?c=1,2&z=3')).toBe('/app/chart?c=1%2C2&z=3');
  });

  // Scheme and host match in either case, and one slash may follow the host. A # ends the link, so
  // a view behind it is not read.
  it.each([
    ['dudariva://chart?c=1,2&z=3&m=1', '/app/chart?c=1,2&z=3&m=1'],
    ['DUDARIVA://Chart/?c=1,2&z=3#x', '/app/chart?c=1,2&z=3'],
    ['dudariva://chart/x?c=1,2&z=3', null],
    ['dudariva://charts?c=1,2&z=3', null],
    ['dudariva://chart#c=1,2&z=3', null],
    ['https://chart?c=1,2&z=3', null],
    ['chart?c=1,2&z=3', null],
    ['', null],
  ])('%s leads to %s', (link, route) => {
    expect(chartLinkToRoute(link)).toBe(route);
  });
});
