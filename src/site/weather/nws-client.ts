import { isRecord, membersOf, textOrNull } from '../../lib/unknown-values.ts';
import { isWebPage } from '../../lib/web-page.ts';
import { type AlertsAnswer, parseNwsAlerts } from './hazards.ts';
import { forecastSources, type MarineZone, parseNwsZones } from './marine-zone.ts';
import { parseZoneBulletin, segmentForZone, type ZoneSegment } from './zone-bulletin.ts';

const REQUEST_TIMEOUT_MS = 12_000;

export class NwsError extends Error {
  override name = 'NwsError';

  constructor(
    readonly code: 'http' | 'unreadable' | 'network' | 'noBulletin',
    message: string,
    /** The service itself failed: what was asked for may exist all the same. */
    readonly isServersFault = false,
  ) {
    super(message);
  }
}

/** A zone's newest forecast, and who issued it when. */
export interface ZoneForecast {
  segment: ZoneSegment;
  issued: number | null;
  issuingOffice: string | null;
}

/** Each call fails with an `NwsError`, or with the caller's own cancellation. */
export interface NwsClient {
  /** The marine zone at a point; null where none is published. */
  zone(lat: number, lon: number, signal: AbortSignal): Promise<MarineZone | null>;
  alerts(zoneId: string, signal: AbortSignal): Promise<AlertsAnswer>;
  forecast(zone: MarineZone, signal: AbortSignal): Promise<ZoneForecast>;
}

export function createNwsClient(baseUrl: string): NwsClient {
  const get = (path: string, what: string, signal: AbortSignal) =>
    nwsGet(baseUrl.replace(/\/+$/, '') + path, what, signal);
  return {
    async zone(lat, lon, signal) {
      const point = encodeURIComponent(`${lat.toFixed(6)},${lon.toFixed(6)}`);
      const answer = await get(`/zones?type=marine&point=${point}`, 'zones', signal);
      if (isRecord(answer) && Array.isArray(answer.features)) return parseNwsZones(answer);
      throw new NwsError('unreadable', 'NWS zones had no feature list');
    },
    async alerts(zoneId, signal) {
      const path = `/alerts/active?zone=${encodeURIComponent(zoneId)}`;
      return parseNwsAlerts(await get(path, 'alerts', signal));
    },
    async forecast(zone, signal) {
      if (!zone.office) throw new NwsError('noBulletin', `No issuing office for ${zone.id}`);
      let broken: NwsError | null = null;
      for (const { product, location } of forecastSources(zone, zone.office)) {
        const path = `/products/types/${product}/locations/${encodeURIComponent(location)}/latest`;
        try {
          const forecast = forecastOf(zone, await get(path, 'products', signal));
          if (forecast) return forecast;
        } catch (error) {
          // With a silent server or a cut line, further questions would only take more time.
          if (!(error instanceof NwsError) || error.code === 'network') throw error;
          if (error.isServersFault) broken = error;
        }
      }
      if (broken) throw broken;
      throw new NwsError('noBulletin', `No bulletin carries ${zone.id}`);
    },
  };
}

function forecastOf(zone: MarineZone, answer: unknown): ZoneForecast | null {
  const product = membersOf(answer);
  const segment = segmentForZone(parseZoneBulletin(textOrNull(product.productText) ?? ''), zone.id);
  const issued = Date.parse(textOrNull(product.issuanceTime) ?? '');
  return (
    segment && {
      segment,
      issued: Number.isNaN(issued) ? null : issued,
      issuingOffice: textOrNull(product.issuingOffice),
    }
  );
}

/** One question to the service, without credentials; the answer's JSON. */
async function nwsGet(url: string, what: string, signal: AbortSignal): Promise<unknown> {
  signal.throwIfAborted();
  const request = new AbortController();
  const end = () => request.abort();
  const deadline = setTimeout(end, REQUEST_TIMEOUT_MS);
  signal.addEventListener('abort', end);
  try {
    const answer = await fetch(url, { signal: request.signal });
    if (!answer.ok) {
      throw new NwsError('http', `NWS ${what} returned ${answer.status}`, answer.status >= 500);
    }
    const text = await answer.text();
    try {
      return JSON.parse(text);
    } catch {
      if (isWebPage(text)) throw new NwsError('network', `NWS ${what} was a page`);
      throw new NwsError('unreadable', `NWS ${what} was not readable JSON`);
    }
  } catch (error) {
    signal.throwIfAborted();
    if (error instanceof NwsError) throw error;
    throw new NwsError('network', `NWS ${what} could not be reached`);
  } finally {
    clearTimeout(deadline);
    signal.removeEventListener('abort', end);
  }
}
