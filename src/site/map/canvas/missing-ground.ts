import type {
  GeoJSONSource,
  GeoJSONSourceSpecification,
  LayerSpecification,
  Map as RendererMap,
} from 'maplibre-gl';
import { hasStyle, type InViewTile, inViewTiles } from '../../../lib/map/renderer-questions.ts';
import { ringOfTile } from '../../../lib/map/tile-box.ts';
import { type TilePlace, tileName } from '../../../lib/map/tile-place.ts';
import type { ColourTableName } from '../../../portrayal/catalogue/colour-tables.ts';
import { resolveColourToken } from '../../../portrayal/catalogue/colours.ts';

/**
 * Where a chart tile doesn't come, the renderer stretches one of a smaller scale, from which buoys,
 * wrecks and soundings are thinned out: it looks whole, and is not. A veil lies over such ground until
 * its own tile is there.
 *
 * Whoever answers for tiles says that one is missing by failing: the request of a tile service, or the
 * function behind an address scheme of our own, may fail with anything but a 404. That, and an answer
 * without content, say that the tile is there and that the chart shows nothing in it.
 */

export const MISSING_SOURCE = 'zavo-missing';

/** A tile that takes longer is as good as missing until it comes. */
const LONGEST_WAIT_MS = 4_000;

export const MISSING_SOURCE_SPEC: GeoJSONSourceSpecification = {
  type: 'geojson',
  data: { type: 'FeatureCollection', features: [] },
};

/** To be drawn over everything that the chart shows. */
export function missingVeil(table: ColourTableName): LayerSpecification[] {
  const ground = resolveColourToken('UIBCK', table);
  return [
    {
      id: 'zavo-missing-veil',
      type: 'fill',
      source: MISSING_SOURCE,
      paint: {
        'fill-color': ground,
        // Where no chart lies below, the world map is all that there is to see.
        'fill-opacity': ['case', ['get', 'hidesChart'], 0.6, 0.15],
        'fill-antialias': false,
      },
    },
    {
      id: 'zavo-missing-words',
      type: 'symbol',
      source: MISSING_SOURCE,
      layout: {
        'text-field': 'Chart not loaded',
        'text-font': ['Open Sans Semibold'],
        'text-size': 14,
        'text-padding': 40,
      },
      paint: {
        'text-color': resolveColourToken('CHBLK', table),
        'text-halo-color': ground,
        'text-halo-width': 2,
      },
    },
  ];
}

/** What is known of a tile that is not there: since when it is waited for, and whether it has failed. */
interface Wait {
  since: number;
  failed: boolean;
}

/** Follows which chart tiles in view are missing, and has their ground veiled. */
export class MissingGround {
  readonly #map: RendererMap;
  readonly #region: string;
  #waits = new Map<object, Wait>();
  #veiled = '';
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(map: RendererMap, region: string) {
    this.#map = map;
    this.#region = region;
    for (const name of EVENTS) map.on(name, this.#schedule);
  }

  stop(): void {
    clearTimeout(this.#timer);
    for (const name of EVENTS) this.#map.off(name, this.#schedule);
  }

  readonly #schedule = () => {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#look());
  };

  #look(): void {
    const source = hasStyle(this.#map) && this.#map.getSource<GeoJSONSource>(MISSING_SOURCE);
    if (!source) return;
    const now = performance.now();
    const tiles = tilesOf(this.#map, this.#region);
    this.#waits = waitsFor(tiles, this.#waits, now);
    const places = missingPlaces(tiles, this.#waits, now);
    this.#lookAgain(now);
    const there = placesThere(tiles, this.#waits);
    const hidesChart = (place: TilePlace) => isUnder(place, there);
    const veiled = places
      .map((place) => `${tileName(place)} ${hidesChart(place)}`)
      .sort()
      .join();
    if (veiled === this.#veiled) return;
    this.#veiled = veiled;
    void source.setData({
      type: 'FeatureCollection',
      // Each tile is cut into quarters, and each quarter bears the words.
      features: places.flatMap((place) =>
        quartersOf(place).map((quarter) => ({
          type: 'Feature',
          properties: { hidesChart: hidesChart(place) },
          geometry: { type: 'Polygon', coordinates: [ringOfTile(quarter)] },
        })),
      ),
    });
  }

  /** No event tells of a tile that keeps everybody waiting. */
  #lookAgain(now: number): void {
    const ends = [...this.#waits.values()]
      .filter((wait) => !wait.failed)
      .map(({ since }) => since + LONGEST_WAIT_MS - now)
      .filter((ms) => ms > 0);
    if (ends.length === 0) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#look(), Math.min(...ends) + 1);
  }
}

const EVENTS = ['sourcedata', 'error', 'moveend'] as const;

function tilesOf(map: RendererMap, region: string): InViewTile[] {
  const sources = inViewTiles(map);
  if (sources === 'unrecognised') return [];
  return sources.flatMap((source) =>
    source !== 'unrecognised' && source.sourceId === region ? source.tiles : [],
  );
}

/** A tile that has failed counts as missing until it is there, however often it is asked for. */
export function waitsFor(
  tiles: readonly InViewTile[],
  before: ReadonlyMap<object, Wait>,
  now: number,
): Map<object, Wait> {
  return new Map(
    tiles.flatMap(({ identity, state }): [object, Wait][] => {
      const known = before.get(identity);
      if (state === 'errored') return [[identity, { since: known?.since ?? now, failed: true }]];
      if (state === 'loading') return [[identity, known ?? { since: now, failed: false }]];
      // A tile that was there and is fetched anew still shows what it had.
      return state === 'expired' && known ? [[identity, known]] : [];
    }),
  );
}

/** The places of missing tiles, but for those that finer tiles cover whole, and each ground once. */
export function missingPlaces(
  tiles: readonly InViewTile[],
  waits: ReadonlyMap<object, Wait>,
  now: number,
): TilePlace[] {
  const there = placesThere(tiles, waits);
  const isCovered = (place: TilePlace, levels: number): boolean =>
    quartersOf(place).every(
      (quarter) => there.has(tileName(quarter)) || (levels > 1 && isCovered(quarter, levels - 1)),
    );
  const missing = new Map<string, TilePlace>();
  for (const { identity, place } of tiles) {
    const wait = waits.get(identity);
    if (!place || !wait || isCovered(place, FINER_LEVELS)) continue;
    if (wait.failed || now - wait.since >= LONGEST_WAIT_MS) missing.set(tileName(place), place);
  }
  const names = new Set(missing.keys());
  return [...missing.values()].filter((place) => !isUnder(place, names));
}

const placesThere = (
  tiles: readonly InViewTile[],
  waits: ReadonlyMap<object, Wait>,
): ReadonlySet<string> =>
  new Set(
    tiles.flatMap(({ identity, place }) => (place && !waits.has(identity) ? tileName(place) : [])),
  );

/** Whether one of these tiles, of a smaller scale, has the place in it. */
function isUnder({ z, x, y }: TilePlace, names: ReadonlySet<string>): boolean {
  if (z === 0) return false;
  const around = { z: z - 1, x: x >> 1, y: y >> 1 };
  return names.has(tileName(around)) || isUnder(around, names);
}

/** As many as the renderer keeps after zooming out. */
const FINER_LEVELS = 3;

const quartersOf = ({ z, x, y }: TilePlace): TilePlace[] =>
  [0, 1, 2, 3].map((quarter) => ({
    z: z + 1,
    x: 2 * x + (quarter & 1),
    y: 2 * y + (quarter >> 1),
  }));
