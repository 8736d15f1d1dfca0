/*
 * Runs an HTTP service that answers for the zone at a point, the active alerts of a zone and the
 * latest forecast of a place. A request passes `Faults` first, and what that leaves goes to
 * `answerTo`, which works from the current outlook and the clock. The outlook belongs to one call
 * of `startWeather`, so two running services don't disturb each other.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { answerFailure } from '../answer-failure.ts';
import { Faults } from '../faults.ts';
import { listen } from '../listen.ts';
import type { RunningService } from '../service.ts';
import { type AlertKind, alertFeature } from './alerts.ts';
import { bulletinFor, type Day } from './bulletin.ts';
import { OFFICE, WATERS, waterAt } from './waters.ts';

/** What the office says today; `/__control/weather` takes another one. */
interface Outlook {
  day: Day;
  alerts: readonly AlertKind[];
}

/**
 * The keys are the names that an order may give. `storm` keeps the gale's forecast and alert
 * beside its own, while `ended` and `test` go with a calm forecast, so nothing in the text backs
 * their alert.
 */
const OUTLOOKS: Readonly<Record<string, Outlook>> = {
  calm: { day: 'calm', alerts: [] },
  gale: { day: 'gale', alerts: ['gale'] },
  storm: { day: 'gale', alerts: ['gale', 'storm'] },
  ended: { day: 'calm', alerts: ['ended'] },
  test: { day: 'calm', alerts: ['test'] },
};

/** Forecasts for the coast are filed under their office, those for the open sea under its area. */
const FILED = [
  { product: 'CWF', place: OFFICE, type: 'coastal' },
  { product: 'OFF', place: 'NT1', type: 'offshore' },
] as const;

/**
 * A weather office that speaks as the public one does: zones, alerts and forecasts. It is silent on
 * order, as `{"path": "/", "delayMs": 60000, "times": 9}` to `/__control/fault`.
 */
export async function startWeather(options: {
  port: number;
  pageOrigins: readonly string[];
}): Promise<RunningService> {
  let outlook = OUTLOOKS.calm!;
  const faults = new Faults({
    pageOrigins: options.pageOrigins,
    orders: {
      weather: ({ outlook: wanted }) => {
        // The lookup comes before the change, so a refused order leaves the old outlook standing.
        // An order without the field looks up "undefined" and is refused.
        const known = OUTLOOKS[String(wanted)];
        if (!known) throw new RangeError(`"outlook" is one of ${Object.keys(OUTLOOKS).join(', ')}`);
        outlook = known;
      },
    },
  });
  const serve = async (request: IncomingMessage, response: ServerResponse) => {
    // Set before anything can answer, so that pages of other origins can read a 404 as well.
    response.setHeader('access-control-allow-origin', '*');
    if (await faults.handle(request, response)) return;
    // The base only makes the path parse; its host is not looked at.
    const url = new URL(request.url ?? '/', 'http://localhost');
    const answer = answerTo(url, outlook, Date.now());
    response.writeHead(answer ? 200 : 404, { 'content-type': 'application/geo+json' });
    response.end(JSON.stringify(answer ?? { title: 'Not Found', status: 404 }));
  };
  const server = createServer((request, response) => {
    serve(request, response).catch((error: unknown) =>
      answerFailure('Weather', request, response, error),
    );
  });
  return listen(server, options.port);
}

function answerTo({ pathname, searchParams }: URL, outlook: Outlook, now: number): object | null {
  if (pathname === '/zones') {
    // Latitude comes first, as in `point=42.36,-71.03`. Without a point both are 0, which lies in
    // no box, and text that is no number becomes NaN, which fails each comparison: the answer is
    // then an empty collection.
    const [lat = 0, lon = 0] = (searchParams.get('point') ?? '').split(',').map(Number);
    const water = waterAt(lat, lon);
    return collection(water ? [{ type: 'Feature', properties: zoneOf(water) }] : []);
  }
  if (pathname === '/alerts/active') {
    const water = WATERS.find(({ id }) => id === searchParams.get('zone'));
    // An unknown zone gets an empty list with status 200, not a 404.
    const features = water ? outlook.alerts.map((kind) => alertFeature(kind, water, now)) : [];
    return { ...collection(features), updated: new Date(now).toISOString() };
  }
  const [, product, place] =
    /^\/products\/types\/([A-Z]{3})\/locations\/([A-Z0-9]+)\/latest$/.exec(pathname) ?? [];
  // Product and place must belong together: `CWF` at `NT1` finds nothing and becomes a 404.
  const filed = FILED.find((each) => each.product === product && each.place === place);
  if (!filed) return null;
  // The forecast covers all waters of the type, not just the one that a client asks about.
  const waters = WATERS.filter(({ type }) => type === filed.type);
  const { issued, text } = bulletinFor(waters, outlook.day, now);
  return {
    productCode: product,
    productName: 'Marine Forecast',
    issuingOffice: `K${OFFICE}`,
    issuanceTime: new Date(issued).toISOString(),
    productText: text,
  };
}

const collection = (features: readonly object[]) => ({ type: 'FeatureCollection', features });

const zoneOf = ({ id, name, type }: (typeof WATERS)[number]) => ({
  id,
  name,
  type,
  cwa: [OFFICE],
  gridIdentifier: OFFICE,
});
