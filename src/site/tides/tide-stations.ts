import { haversineMetres, type Position, positionOf } from '../../lib/geodesy.ts';
import { listOf, parseJson } from '../../lib/unknown-values.ts';
import type { KvStore } from '../storage/browser-database.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { fetchNearestTideBundle } from './fetch-station-bundle.ts';
import { readTideBundle, type TideStationBundle } from './station-bundle.ts';

/** A station further away says nothing of the tide here. */
export const TIDE_RANGE_M = 100_000;
/** Who asks again within this distance gets the same station. */
export const TIDE_REFETCH_METERS = 4_000;
const MOST_STATIONS = 40;
/** Stations near the places that were looked at. */
export const STATIONS_KEY = 'dudariva.tide.stations';

/** "kept": nobody answered, so it is the nearest of the stations that this device knows. */
export type NearestStation =
  | { kind: 'told'; bundle: TideStationBundle | null }
  | { kind: 'kept'; bundle: TideStationBundle }
  | { kind: 'unreachable' };

/** An answer of the backend as it came, and what it says. */
interface KeptStation {
  answer: unknown;
  bundle: TideStationBundle;
}

/**
 * The tide stations that this device knows: the one source of them for all who show or need a tide.
 * A station's constants hold for years, so each one that was ever told is kept, also through a
 * reload at sea.
 */
export class TideStations {
  readonly #ask: typeof fetchNearestTideBundle;
  readonly #store: Pick<KvStore, 'get' | 'set'>;
  /** What was asked since the page was opened, the latest last. */
  #asked: { place: Position; answer: Promise<unknown> }[] = [];
  /** The kept stations, the last used one first. */
  #kept: KeptStation[] = [];
  #recalled: Promise<void> | null = null;

  constructor(ask = fetchNearestTideBundle, store: Pick<KvStore, 'get' | 'set'> = hostPlatform.kv) {
    this.#ask = ask;
    this.#store = store;
  }

  /** Never fails: without an answer it is the nearest one known. */
  async nearest(place: Position): Promise<NearestStation> {
    const earlier = this.#asked.find((one) => isSamePlace(one.place, place));
    const asked = earlier ?? { place, answer: this.#ask(place.latitude, place.longitude) };
    if (!earlier) this.#asked = [...this.#asked, asked].slice(-MOST_STATIONS);
    try {
      const answer = await asked.answer;
      const bundle = readTideBundle(answer);
      if (bundle && !earlier) await this.#keep({ answer, bundle });
      return { kind: 'told', bundle: bundle && earlier ? seenFrom(bundle, place) : bundle };
    } catch {
      this.#asked = this.#asked.filter((one) => one !== asked);
      await this.recall();
      const bundle = this.keptNear(place);
      return bundle ? { kind: 'kept', bundle } : { kind: 'unreachable' };
    }
  }

  /** The nearest of the stations known by now; null when none is in range. */
  keptNear(place: Position): TideStationBundle | null {
    const near = this.#kept
      .map(({ bundle }) => seenFrom(bundle, place))
      .toSorted((one, other) => one.distM - other.distM)[0];
    return near && near.distM <= TIDE_RANGE_M ? near : null;
  }

  async #keep(station: KeptStation): Promise<void> {
    await this.recall();
    this.#kept = withStation(this.#kept, station);
    const text = JSON.stringify(this.#kept.map(({ answer }) => answer));
    // A full disk costs the tide of a later voyage, not this one.
    this.#store.set(STATIONS_KEY, text).catch(() => undefined);
  }

  /** Reads what an earlier page has kept; never fails. */
  recall(): Promise<void> {
    this.#recalled ??= this.#store.get(STATIONS_KEY).then(
      (text) => {
        for (const answer of listOf(parseJson(text)).toReversed()) {
          const bundle = readTideBundle(answer);
          if (bundle) this.#kept = withStation(this.#kept, { answer, bundle });
        }
      },
      () => undefined,
    );
    return this.#recalled;
  }
}

export const tideStations = new TideStations();

const withStation = (kept: readonly KeptStation[], station: KeptStation): KeptStation[] =>
  [station, ...kept.filter(({ bundle }) => bundle.station.id !== station.bundle.station.id)].slice(
    0,
    MOST_STATIONS,
  );

const isSamePlace = (one: Position, other: Position): boolean =>
  haversineMetres(one, other) < TIDE_REFETCH_METERS;

const seenFrom = (bundle: TideStationBundle, place: Position): TideStationBundle => ({
  ...bundle,
  distM: haversineMetres(positionOf(bundle.station), place),
});
