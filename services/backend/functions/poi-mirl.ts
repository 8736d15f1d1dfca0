/*
 * Answers with the marinas whose boxes meet the asked box, and with how far charts cover that box,
 * so that an empty list can be told from an unknown area. The handler checks method, account and
 * query before it waits for the chart index, and a failed check throws a Refusal. The finished
 * body is hashed into an etag, and a client that already holds that body gets a bare 304.
 */
import { createHash } from 'node:crypto';
import { Refusal, type Reply } from '../call.ts';
import { type Box, meets, uncovered } from '../charted/box.ts';
import type { ChartIndex } from '../charted/chart-index.ts';
import type { ChartedPlace } from '../charted/places.ts';
import { askerOf, limitIn, needMethod, numbersIn } from '../questions.ts';
import type { ServerFunction } from '../server-function.ts';

const MARINA = 'marina';

/** The marinas that the charts record inside a box. */
export const handle: ServerFunction = async (call, { accounts, charts, log }): Promise<Reply> => {
  needMethod(call, 'GET');
  await askerOf(call, accounts);
  const [west, south, east, north] = numbersIn(call.query, 'bbox', 4) ?? [];
  if (west === undefined || south === undefined || east === undefined || north === undefined) {
    throw new Refusal(400, { message: '"bbox" must say west, south, east and north.' });
  }
  if ((call.query.get('category') ?? MARINA) !== MARINA) {
    throw new Refusal(400, { message: `The only category is "${MARINA}".` });
  }
  const limit = limitIn(call.query, 200, 500);
  const box: Box = [west, south, east, north];
  // The cause goes to the log alone; the asker gets a 503, not an empty list that would read as
  // "no marinas here".
  const index = await charts().catch((error: unknown) => {
    log(`poi-mirl: the charts can't be read: ${String(error)}`);
    throw new Refusal(503, { message: 'Nobody can say now which charts cover this view.' });
  });
  const found = index.marinas.filter((marina) => meets(marina.bbox, box));
  // Made into text here because the etag must be taken from the same text that is sent;
  // total_count is counted before the cut to limit.
  const body = JSON.stringify({
    coverage: coverageOf(box, index),
    pois: found.slice(0, limit).map(wireOf),
    total_count: found.length,
    limit,
    offset: 0,
    dataset: { derived_from: 'HRBFAC', categories: [MARINA], updated_at: index.issueDate },
    attribution: index.attribution,
    disclaimer: index.disclaimer,
  });
  const etag = `"${createHash('sha256').update(body).digest('base64url').slice(0, 22)}"`;
  if (call.headers['if-none-match'] === etag) return { status: 304, headers: { etag } };
  return { status: 200, headers: { etag, 'content-type': 'application/json' }, body };
};

const wireOf = ({ lnam, lon, lat, bbox, name, layer, members, cell }: ChartedPlace) => ({
  id: lnam,
  lon,
  lat,
  bbox,
  name,
  category: MARINA,
  layer,
  ...cell,
  members,
});

const COVERAGE_MESSAGES = {
  covered: 'Charts cover this whole view.',
  partial: 'Charts cover only a part of this view; nothing is known of marinas beyond them.',
  none: 'No chart covers this view, so nothing can be said of marinas here.',
} as const;

function coverageOf(box: Box, { coverage }: ChartIndex) {
  const charts = coverage.filter(({ bbox }) => meets(bbox, box));
  const boxes = charts.map(({ bbox }) => bbox);
  // The case without charts has to come first, since a bare box is also uncovered and would come
  // out as "partial". A view from -73 to -71 over a chart from -72 to -70 leaves the strip from
  // -73 to -72 uncovered, so it is "partial".
  const state =
    charts.length === 0 ? 'none' : uncovered(box, boxes).length === 0 ? 'covered' : 'partial';
  return {
    state,
    message: COVERAGE_MESSAGES[state],
    chart_sources: [...new Set(charts.map(({ source }) => source))],
  };
}
