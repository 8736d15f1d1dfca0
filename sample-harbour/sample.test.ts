/*
 * Writes the sample charts to a temporary folder and checks them as a reader of the files would
 * meet them. The setup runs the writer twice, here and in a child process, then unpacks the first
 * run into one shared list of features that the tests only read. Some tests look at the features
 * alone, for shape, codes and references; others hold them against the cells, the height model or
 * the chart style. The list is empty until the setup is done, so anything that depends on it has
 * to be worked out inside a test and not while the tests are being declared.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { gunzipSync } from 'node:zlib';
import { type FilterSpecification, featureFilter } from '@maplibre/maplibre-gl-style-spec';
import type { Polygon, Position } from 'geojson';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { buildChartStyle } from '../src/portrayal/style/build-chart-style.ts';
import type { SampleFeature } from './atlas.ts';
import { CELLS } from './cells.ts';
import { ahead, toLat, toLon, toX, toY } from './frame.ts';
import { sampleHeight, writeSampleCharts } from './index.ts';
import { crossingLines, ringArea, ringHolds } from './lines.ts';

/**
 * A fresh folder for each run of the tests, so that runs side by side do not write over each
 * other.
 */
const folder = mkdtempSync(join(tmpdir(), 'sample-charts-'));
const features: SampleFeature[] = [];

// The second run needs a process of its own: anything kept in memory, such as a cache or a
// counter, would otherwise carry over from the first. If the child fails, execFile rejects and the
// whole setup fails with it.
beforeAll(async () => {
  // JSON.stringify turns the address and the path into quoted literals for the program text, so
  // backslashes or quotes in a path do no harm.
  const module = JSON.stringify(new URL('./index.ts', import.meta.url).href);
  const again = JSON.stringify(join(folder, 'again'));
  const program = `import(${module}).then((m) => m.writeSampleCharts(${again}))`;
  const [paths] = await Promise.all([
    writeSampleCharts(join(folder, 'once')),
    promisify(execFile)(process.execPath, ['--import', 'tsx', '-e', program]),
  ]);
  for (const path of paths) {
    // A file holds one feature a line. Without trimEnd the last line break would leave an empty
    // string, which JSON.parse refuses.
    const lines = gunzipSync(readFileSync(path)).toString().trimEnd().split('\n');
    for (const line of lines) features.push(JSON.parse(line));
  }
});

afterAll(() => rmSync(folder, { recursive: true }));

const of = (...classes: string[]) => features.filter((feature) => classes.includes(feature.class));
/**
 * Takes a single code or a list written as JSON text and gives back a list: 4 becomes [4] and
 * "[1,13]" becomes [1, 13]. A missing value throws, so callers check for the attribute first.
 */
const codesOf = (value: unknown): number[] => [JSON.parse(String(value))].flat().map(Number);
const placeOf = ({ geometry }: SampleFeature) =>
  geometry.type === 'Point' ? (geometry.coordinates as [number, number]) : null;

/**
 * A place is inside when exactly one ring holds it, the outer one. In a hole both the outer ring
 * and the hole hold it, which makes two, and outside there are none.
 */
function holds({ coordinates }: Polygon, [x, y]: Position): boolean {
  return coordinates.filter((ring) => ringHolds(ring as [number, number][], x!, y!)).length === 1;
}

/** The land, depth or dredged area of a cell under a place. */
function groundUnder(place: Position, cell: string): SampleFeature[] {
  // Cells of different scales cover the same water, so the search stays within one cell. It
  // returns all matches, which lets a caller notice two areas over one place or none at all.
  return of('LNDARE', 'DEPARE', 'DRGARE', 'UNSARE').filter(
    ({ geometry, properties }) =>
      properties._cell_id === cell && geometry.type === 'Polygon' && holds(geometry, place),
  );
}

it('writes the same bytes in another process', () => {
  const names = readdirSync(join(folder, 'once'));
  // The names are compared first, so a file written by one run only fails here with a readable
  // list.
  expect(readdirSync(join(folder, 'again'))).toEqual(names);
  for (const name of names) {
    const [once, again] = ['once', 'again'].map((run) => readFileSync(join(folder, run, name)));
    expect(once!.equals(again!), name).toBe(true);
  }
});

describe('every feature', () => {
  it('has a sound shape', () => {
    // Collects the offenders and compares them with an empty list, so a failure names their
    // classes. A geometry other than a point, a line or a polygon counts as wrong.
    const wrong = features.filter(({ geometry }) => {
      if (geometry.type === 'Point') return !geometry.coordinates.every(Number.isFinite);
      if (geometry.type === 'LineString') return geometry.coordinates.length < 2;
      if (geometry.type !== 'Polygon') return true;
      // The sign of ringArea tells which way a ring runs: the outer ring must come out positive
      // and holes negative, and zero is wrong for either. A ring also repeats its first position
      // at the end, so even a triangle has four.
      const areas = geometry.coordinates.map((ring) => ringArea(ring as [number, number][]));
      return (
        areas.some((area, i) => (i === 0 ? area <= 0 : area >= 0)) ||
        geometry.coordinates.some(
          (ring) => ring.length < 4 || ring[0]!.join() !== ring.at(-1)!.join(),
        )
      );
    });
    expect(wrong.map((feature) => feature.class)).toEqual([]);
  });

  it('crosses itself nowhere', () => {
    const rings = features.flatMap(({ class: name, geometry }) =>
      geometry.type === 'Polygon'
        ? geometry.coordinates.map((ring) => ({ name, ring: ring as [number, number][] }))
        : [],
    );
    // Each ring goes in alone, so this finds a ring that crosses itself but not two rings that
    // cross each other.
    const crossed = rings.filter(({ ring }) => crossingLines([ring], 0.004).size > 0);
    expect(crossed.map(({ name }) => name)).toEqual([]);
  });

  it('speaks in the keys and codes of charts', () => {
    // The highest code accepted for each attribute; the lowest is 1 throughout. Attributes that
    // are not listed are skipped below, so a new coded one is checked only once it is added.
    const greatest: Record<string, number> = {
      BCNSHP: 7,
      BOYSHP: 8,
      CATACH: 9,
      CATCAM: 4,
      CATLAM: 4,
      CATLIT: 20,
      CATLMK: 20,
      CATOBS: 11,
      CATSPM: 56,
      CATWRK: 5,
      COLOUR: 13,
      COLPAT: 6,
      CONVIS: 2,
      LITCHR: 29,
      NATQUA: 10,
      NATSUR: 18,
      QUASOU: 11,
      RESTRN: 25,
      STATUS: 18,
      TOPSHP: 33,
      TRAFIC: 4,
      WATLEV: 7,
    };
    for (const { class: name, properties } of features) {
      const isCharted = properties._cell_id !== undefined;
      for (const [key, value] of Object.entries(properties)) {
        // Only features that belong to a cell must use chart keys: four to nine capitals, digits
        // or underscores, the word depth, or a name that starts with an underscore.
        if (isCharted) expect(key, name).toMatch(/^([A-Z0-9_]{4,9}|depth|_[a-z_A-Z]+)$/);
        const most = greatest[key];
        if (!most) continue;
        const codes = codesOf(value);
        // The length is checked as well because every is true for an empty list.
        expect(codes.length > 0 && codes.every((c) => c >= 1 && c <= most), `${key} ${value}`).toBe(
          true,
        );
      }
    }
  });

  it('refers only to parts that stand at the same place', () => {
    const byName = new Map(features.map((feature) => [feature.properties.LNAM, feature]));
    const carriers = features.filter(({ properties }) => properties.LNAM_REFS);
    // Without a least number the loop below would pass even if no feature referred to another.
    expect(carriers.length).toBeGreaterThan(40);
    for (const carrier of carriers) {
      for (const name of JSON.parse(String(carrier.properties.LNAM_REFS))) {
        // A reference to a name that no feature has gives undefined, and placeOf then throws, so a
        // dangling reference fails the test too.
        expect(placeOf(byName.get(name)!)).toEqual(placeOf(carrier));
      }
    }
  });
});

describe('land and water', () => {
  it.each(CELLS)('cover $name without a gap or an overlap', (cell) => {
    // Holes have negative area, so adding up all rings gives the net area. The sum must match the
    // cell's rectangle to within five millionths, and the cell's sides have to be in the same unit
    // as the coordinates for that ratio to mean anything.
    const covered = of('LNDARE', 'DEPARE', 'DRGARE', 'UNSARE')
      .filter(({ properties }) => properties._cell_id === cell.name)
      .flatMap(({ geometry }) => (geometry.type === 'Polygon' ? geometry.coordinates : []))
      .reduce((sum, ring) => sum + ringArea(ring as [number, number][]), 0);
    const whole = (cell.east - cell.west) * (cell.north - cell.south);
    expect(covered / whole).toBeCloseTo(1, 5);
  });

  it('agree with the soundings', () => {
    const soundings = of('SOUNDG');
    expect(soundings.length).toBeGreaterThan(3_000);
    const wrong = soundings.filter((sounding) => {
      const { depth, _cell_id } = sounding.properties;
      const under = groundUnder(placeOf(sounding)!, String(_cell_id));
      const { DRVAL1, DRVAL2 } = under[0]?.properties ?? {};
      // The comparisons are negated on purpose. Land has no DRVAL1, and any comparison with
      // undefined is false, so a sounding on land counts as wrong; written as DRVAL1 > depth it
      // would slip through.
      return under.length !== 1 || !(DRVAL1! <= depth!) || !(depth! <= DRVAL2!);
    });
    expect(wrong.map(({ properties }) => properties)).toEqual([]);
  });

  it('agree with the height that relief is drawn from', () => {
    const soundings = of('SOUNDG').filter(({ properties }) =>
      /^ZV5/.test(`${properties._cell_id}`),
    );
    for (const sounding of soundings) {
      const [lon, lat] = placeOf(sounding)!;
      expect(sampleHeight(lon, lat)).toBeLessThan(0);
    }
    // Heights count upwards from zero, so a place on land must come out positive where the
    // soundings above come out negative.
    expect(sampleHeight(toLon(-1_000), toLat(1_800))).toBeGreaterThan(2);
  });
});

describe('aids to navigation', () => {
  // A function and not a constant, because the features are not loaded yet when this block is
  // declared. A name without a final number gives Number(null), which is 0, and the numbering
  // check then fails.
  const channel = () =>
    of('BOYLAT', 'BCNLAT')
      .filter(({ properties }) => /^Wexcombe Channel/.test(String(properties.OBJNAM)))
      .map((buoy) => ({
        number: Number(/\d+$/.exec(String(buoy.properties.OBJNAM))),
        colours: codesOf(buoy.properties.COLOUR),
        place: placeOf(buoy)!,
      }))
      .sort((a, b) => a.number - b.number);

  it('float in water', () => {
    for (const buoy of features.filter(({ class: name }) => /^(BOY|LIT[FV])/.test(name))) {
      const [under] = groundUnder(placeOf(buoy)!, String(buoy.properties._cell_id));
      // Ground that dries has a negative DRVAL1 and land has none; both fail here.
      expect(under?.properties.DRVAL1, String(buoy.properties.OBJNAM)).toBeGreaterThanOrEqual(0);
    }
  });

  it('lead in from sea with red and even numbers to starboard', () => {
    const marks = channel();
    expect(marks.map(({ number }) => number)).toEqual(marks.map((_, i) => i + 1));
    // Marks go in pairs, odd to port and even to starboard, and the next pair gives the direction
    // inward. The last pair has none after it, so with eight marks the gates at 0, 2 and 4 are
    // checked.
    for (let gate = 0; gate + 3 < marks.length; gate += 2) {
      const [port, starboard, next] = marks.slice(gate) as [
        (typeof marks)[0],
        (typeof marks)[0],
        (typeof marks)[0],
      ];
      expect([port.colours, starboard.colours]).toEqual([[4], [3]]);
      const [x, y] = [toX(port.place[0]), toY(port.place[1])];
      const inward = [toX(next.place[0]) - x, toY(next.place[1]) - y] as const;
      const across = [toX(starboard.place[0]) - x, toY(starboard.place[1]) - y] as const;
      // The sign of the cross product tells the side: negative means that the starboard mark lies
      // to the right of the way in. Heading north (0, 1) with the mark to the east (1, 0) gives 0
      // * 0 - 1 * 1 = -1.
      expect(inward[0] * across[1] - inward[1] * across[0]).toBeLessThan(0);
    }
  });

  it('show white only over water deep enough for the ships they lead', () => {
    const white = of('LIGHTS').find(
      ({ properties: p }) => p.LITCHR === 8 && p.SECTR1 !== undefined && codesOf(p.COLOUR)[0] === 1,
    )!;
    const [lon, lat] = placeOf(white)!;
    const { SECTR1, SECTR2 } = white.properties as Record<string, number>;
    for (let metres = 300; metres < 9_500; metres += 100) {
      for (const share of [0, 0.25, 0.5, 0.75, 1]) {
        // Sector limits are bearings as seen from the ship, so the walk out from the light adds
        // 180°: a limit of 230° is followed along 50°. Five rays from edge to edge are tried every
        // 100 m. The mix of the two limits assumes that the sector does not pass through north.
        const fromSeaward = SECTR1! + (SECTR2! - SECTR1!) * share;
        const [x, y] = ahead([toX(lon), toY(lat)], fromSeaward + 180, metres);
        expect(sampleHeight(toLon(x), toLat(y)), `${metres} m out`).toBeLessThan(-6);
      }
    }
  });
});

it('holds every kind of thing that a chart can show', () => {
  const drawn = `
    SEAARE DEPARE UNSARE DRGARE SWPARE SBDARE WEDKLP LNDARE SLOGRD BUAARE LAKARE RIVERS VEGATN AIRARE
    RUNWAY MARCUL FSHFAC FAIRWY TSSLPT TSSRON ISTZNE PRCARE DMPGRD ACHARE OSPARE LOGPON CBLARE PIPARE
    PONTON HULKES DRYDOC FLODOC PYLONS FORSTC SLOTOP SNDWAV achare hrbare termnl lokbsn m_nsys TESARE
    MIPARE RESARE CTNARE PRDARE ADMARE COSARE CONZNE EXEZNE TSEZNE DWRTPT TWRTPT TUNNEL CANALS BRIDGE
    COALNE SLCONS DYKCON CAUSWY FNCLNE DEPCNT LNDELV NAVLNE TSSBND DWRTCL ROADWY RAILWY FERYRT RECTRC
    RAPIDS OILBAR PIPSOL PIPOHD CBLSUB CBLOHD GATCON DAMCON BERTHS cblohd berths bridge resare OBSTRN
    UWTROC WRECKS WATTUR RADRFL RETRFL SOUNDG MORFAC PILPNT BUISGL SILTNK LNDMRK LNDRGN HRBFAC OFSPLF
    SMCFAC CRANES DISMAR ACHBRT CGUSTA NEWOBJ FOGSIG RTPBCN RDOSTA SISTAT PILBOP DAYMAR TOPMAR LIGHTS
    LITVES LITFLT BOYLAT BOYCAR BOYISD BOYSAW BOYSPP BOYINB BCNLAT BCNCAR BCNISD BCNSAW BCNSPP hrbfac
    dismar sistat sistaw notmrk M_COVR land_base land_cover land_contour
    land_water land_edge land_road land_town land_summit land_poi`;
  const present = new Set(features.map((feature) => feature.class));
  expect(
    drawn
      .trim()
      .split(/\s+/)
      .filter((name) => !present.has(name)),
  ).toEqual([]);
});

/** What the chart leaves out on purpose: facts about the survey, and marks that would clutter it. */
const UNDRAWN = new Set([
  'CTNARE Polygon',
  'LNDELV Point',
  'MAGVAR Point',
  'MAGVAR Polygon',
  'M_NPUB Polygon',
  'M_NSYS Polygon',
  'M_QUAL Polygon',
  'm_nsys Polygon',
  'SLOTOP LineString',
  'SNDWAV Polygon',
]);

it('holds nothing that a chart would not draw, close in', () => {
  const zoom = 16;
  const geometryTypes: Record<string, 1 | 2 | 3> = { Point: 1, LineString: 2, Polygon: 3 };
  const layers = buildChartStyle('DAY', { land: true, base: true }).layers.flatMap((layer) => {
    // A layer shows from its minzoom up to but not including its maxzoom, the same rule that the
    // map library follows.
    const isAlive = (layer.minzoom ?? 0) <= zoom && (layer.maxzoom ?? 24) > zoom;
    if (layer.type === 'background' || !isAlive || isInvisible(layer.paint ?? {})) return [];
    const filter = featureFilter(layer.filter as FilterSpecification, 'layers[0].filter');
    return [{ objectClass: layer['source-layer'], filter }];
  });
  const missing = new Set<string>();
  const drawn = new Set<string>();
  for (const { class: objectClass, geometry, properties } of features) {
    const kind = `${objectClass} ${geometry.type.replace('Multi', '')}`;
    // One drawn example is enough for a kind, that is a class together with a geometry type, so
    // later features of it are skipped.
    if (drawn.has(kind) || UNDRAWN.has(kind)) continue;
    const feature = { type: geometryTypes[kind.split(' ')[1] ?? ''] ?? 1, properties };
    const isDrawn = layers.some(
      (layer) => layer.objectClass === objectClass && layer.filter.filter({ zoom }, feature),
    );
    if (isDrawn) drawn.add(kind);
    else missing.add(kind);
  }
  expect(drawn.size).toBeGreaterThan(100);
  // A kind can enter missing through an early feature and be drawn through a later one, so those
  // are taken out before the comparison.
  expect([...missing].filter((kind) => !drawn.has(kind))).toEqual([]);
});

/**
 * Only a plain zero counts. An opacity given as an expression is not equal to 0, so its layer is
 * treated as visible.
 */
function isInvisible(paint: object): boolean {
  const properties = Object.entries(paint);
  return properties.some(([name, value]) => /^(fill|line)-opacity$/.test(name) && value === 0);
}
