import { finiteOrNull, isFilledText, listOf, parseJson } from '../../../src/lib/unknown-values.ts';
import type { ChartCell, ChartedFeature } from '../../charts/charted-features.ts';
import { type Box, boxOf, meets, unionOf } from './box.ts';

/** Something charted, found again on every chart that shows it. */
export interface ChartedPlace {
  /** S-57 class, as the charts write it. */
  layer: string;
  name: string | null;
  aliases: readonly string[];
  lon: number;
  lat: number;
  bbox: Box;
  lnam: string;
  scamin: number | null;
  /** The largest-scale chart that shows it. */
  cell: ChartCell;
  /** How many charted features it stands for. */
  members: number;
}

const METRES_PER_DEGREE = 111_320;

/** Charts of different scales draw one thing within so much of each other, in degrees. */
const toleranceOf = ({ scale }: ChartCell): number => (0.0015 * (scale ?? 0)) / METRES_PER_DEGREE;

/** The places that the features stand for, each once. */
export function placesOf(features: readonly ChartedFeature[]): ChartedPlace[] {
  const largestFirst = features.toSorted(
    (one, other) => (one.cell.scale ?? Infinity) - (other.cell.scale ?? Infinity),
  );
  const byName = new Map<string, ChartedPlace[]>();
  for (const feature of largestFirst) {
    const place = placeOf(feature);
    const key = `${place.layer}\0${place.name}`;
    const known = byName.get(key) ?? [];
    const same = known.find((other) => meets(other.bbox, place.bbox, toleranceOf(place.cell)));
    if (same) {
      same.bbox = unionOf(same.bbox, place.bbox);
      same.members += 1;
    } else byName.set(key, [...known, place]);
  }
  return [...byName.values()].flat();
}

function placeOf({ class: layer, geometry, properties, cell }: ChartedFeature): ChartedPlace {
  const bbox = boxOf(geometry);
  const [west, south, east, north] = bbox;
  const [plain, full] = [filledOrNull(properties.OBJNAM), filledOrNull(properties.NOBJNM)];
  // Charts write "?" in a plain name for each letter that ASCII lacks.
  const name = plain?.includes('?') ? (full ?? plain) : plain;
  const aliases = [full === name ? null : full, spokenName(layer, name, properties.COLOUR)];
  return {
    layer,
    name,
    aliases: aliases.filter((alias) => alias !== null),
    lon: (west + east) / 2,
    lat: (south + north) / 2,
    bbox,
    lnam: filledOrNull(properties.LNAM) ?? `${cell.cell_id}:${west},${south}`,
    scamin: finiteOrNull(properties.SCAMIN),
    cell,
    members: 1,
  };
}

/** S-57 lists are one text that holds a list of texts. */
export const codesOf = (value: unknown): readonly string[] =>
  listOf(typeof value === 'string' ? parseJson(value) : value).map(String);

const COLOURS: Readonly<Record<string, string>> = {
  1: 'White',
  2: 'Black',
  3: 'Red',
  4: 'Green',
  6: 'Yellow',
  11: 'Orange',
};

/** What a crew calls a mark: "Red 2" for "Wexcombe Channel Lighted Buoy 2". */
function spokenName(layer: string, name: string | null, colours: unknown): string | null {
  const designation = /^(BOY|BCN)/.test(layer) && /\b(\d+[A-Z]?|[A-Z]{1,2})$/.exec(name ?? '')?.[0];
  const colour = COLOURS[codesOf(colours)[0] ?? ''];
  return designation && colour ? `${colour} ${designation}` : null;
}

const filledOrNull = (value: unknown): string | null => (isFilledText(value) ? value : null);
