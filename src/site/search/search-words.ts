import type { SearchError } from '../backend/transports/search-transport.ts';

export const PLACE_SEARCH_WORDS = {
  title: 'FIND A PLACE',
  placeholder: 'PLACE NAME',
  submit: 'SEARCH',
  clear: 'Clear the search',
  scope:
    "Searches names charted on ZAVO's US NOAA cells — bays, channels, islands, buoys and lights. Buoys answer to what you call them: “red 2” matches.",
  noCoverage: 'NO ZAVO COVERAGE AT THIS VIEW',
  noRanges:
    'Ranges and bearings are not shown for these results: they would be measured from a position ZAVO cannot chart.',
  results: 'CHARTED PLACES',
  idle: 'Type a place name and press RETURN.',
  searching: 'SEARCHING CHARTS…',
  noMatch: (asked: string) =>
    `The ZAVO gazetteer holds no name matching “${asked}”. That is a fact about this index, not about the coast — a charted place with this name may well exist.`,
  withheld:
    'Some charted names came back close enough for the index to offer them, but none of them matches what you typed. They are not shown: a name that is not the name you asked for is not a result, however near it is.',
  chosen:
    'The chart has moved here. Nothing has been checked about this water, and nothing is being navigated to.',
  showing: (count: number, total: number) => `SHOWING ${count} OF ${total}`,
  caveat: 'Moving the chart to a place says nothing about the water between you and it.',
} as const;

const NO_ANSWER =
  'Charted-place search did not answer — no connection, or the service is down. This says nothing about whether the place exists.';

export const SEARCH_FAILURES: Readonly<Record<SearchError['code'], string>> = {
  unauthenticated: 'Your session has expired. Sign in to search the chart.',
  quota:
    'ZAVO has reached its monthly allowance. Charted-place search will work again at the start of next month.',
  rate: 'Too many searches just now. Try again in a moment.',
  network: NO_ANSWER,
  bad_request: NO_ANSWER,
  upstream: NO_ANSWER,
};
