/*
 * Looks a text up among the names in the chart index and shapes the hits for the wire. findPlaces
 * does the matching and is given the near point or null; wireOf then sorts each hit into place or
 * object and primary or secondary by its class, and lackAt adds a warning when no chart's box
 * holds the near point. A failed read of the charts is not caught here and goes up to the caller.
 */
import { Refusal } from '../call.ts';
import { holds } from '../charted/box.ts';
import type { ChartIndex } from '../charted/chart-index.ts';
import { type FoundPlace, findPlaces } from '../charted/place-search.ts';
import { askerOf, limitIn, needMethod, numbersIn } from '../questions.ts';
import type { ServerFunction } from '../server-function.ts';

/** Classes that name waters, shores and towns. */
const PLACES = /^(SEAARE|LNDARE|LNDRGN|BUAARE|LAKARE|RIVERS|CANALS|HRBARE)$/i;
/** Beside places, the classes of aids and landmarks that people steer by. */
const WELL_KNOWN = /^(BOY|BCN|LIT|LNDMRK|HRBFAC|FAIRWY|ACHARE|BRIDGE)/i;

/** Finds charted names. */
export const handle: ServerFunction = async (call, { accounts, charts }) => {
  needMethod(call, 'GET');
  await askerOf(call, accounts);
  const text = call.query.get('q')?.trim() ?? '';
  if (text === '') throw new Refusal(400, { message: '"q" must hold a name to look for.' });
  const [lon, lat] = numbersIn(call.query, 'near', 2) ?? [];
  const near = lon === undefined || lat === undefined ? null : ([lon, lat] as const);
  const limit = limitIn(call.query, 20, 100);
  const index = await charts();
  const found = findPlaces(index.named, text, near);
  return {
    status: 200,
    body: {
      results: found.slice(0, limit).map(wireOf),
      total_count: found.length,
      limit,
      offset: 0,
      coverage: near ? lackAt(index, near) : undefined,
      attribution: index.attribution,
      disclaimer: index.disclaimer,
    },
  };
};

function wireOf({ place, match, distanceM, bearingDeg }: FoundPlace) {
  const { layer, cell } = place;
  // PLACES must match the whole class, WELL_KNOWN only its start: SEAARE is a primary place,
  // BOYLAT a primary object by its "BOY", and a class in neither is a secondary object.
  const isPlace = PLACES.test(layer);
  // A bearing of 359.7 rounds to 360 and is brought to 0 by the remainder. An undefined range or
  // bearing drops out of the JSON.
  return {
    name: place.name,
    lon: place.lon,
    lat: place.lat,
    bbox: place.bbox,
    layer,
    kind: isPlace ? 'place' : 'object',
    class: layer,
    rank: isPlace || WELL_KNOWN.test(layer) ? 'primary' : 'secondary',
    aliases: place.aliases,
    lnam: place.lnam,
    ...cell,
    scamin: place.scamin,
    distance_m: distanceM === null ? undefined : Math.round(distanceM),
    bearing_deg: bearingDeg === null ? undefined : Math.round(bearingDeg) % 360,
    match: match.kind,
  };
}

/** Ranges from a point without charts would mean nothing, so the answer says that it has none. */
function lackAt({ coverage }: ChartIndex, [lon, lat]: readonly [number, number]) {
  if (coverage.some(({ bbox }) => holds(bbox, lon, lat))) return undefined;
  return {
    covered: false,
    code: 'outside_coverage',
    message: 'No chart covers this view. The names found are those of the charts there are.',
    chart_sources: [...new Set(coverage.map(({ source }) => source))],
  };
}
