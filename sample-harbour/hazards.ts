/*
 * Builds chart features for rocks, wrecks, obstructions, kelp, tide rips and seabed samples, and
 * hands them to draw() in batches marked 5, 4 and 3. Positions come from fixed lists or from
 * chance() with fixed arguments, and depths are read from depthAt() at the final position.
 * showing() turns a depth into attributes, so rocks, sunken wrecks and obstructions describe
 * themselves alike. Depths count downward from the datum, so a negative one stands above it.
 */
import { type Atlas, along, at, codes, type Properties, within } from './atlas.ts';
import { type Drawing, draw } from './draw.ts';
import { ahead, type Point } from './frame.ts';
import { chance } from './noise.ts';
import { ISLANDS, LEDGES } from './plan.ts';
import { blob, box } from './shapes.ts';
import { afloat, depthAt } from './siting.ts';

/** Rocks, wrecks, obstructions and the seabed. */
export function chartHazards(atlas: Atlas): void {
  // The three seabed grids use salts far apart, because each call consumes salt, salt + 1 and salt
  // + 2. Spacing grows from 640 to 2,900 to 11,000 metres as the batch number falls.
  draw(atlas, 5, [...rocks(), ...wrecks(), ...obstructions(), ...growthAndTides()]);
  draw(atlas, 5, seabed(4_000, 1, [-4_000, -3_800], [12_300, 3_800], 640));
  draw(atlas, 4, seabed(9_000, 2, [4_000, -17_000], [28_000, 17_000], 2_900));
  draw(atlas, 3, seabed(20_000, 3, [30_000, -60_000], [95_000, 80_000], 11_000));
}

/** How a danger of this depth shows at low water, in the words of WATLEV. */
function showing(depth: number): Properties {
  // Exactly -0.3 falls through to the awash case and exactly 0.3 counts as submerged. So -1.2
  // gives WATLEV 4 with VALSOU -1.2, 0.1 gives WATLEV 5 with VALSOU 0, and 2.2 gives WATLEV 3 with
  // VALSOU 2.2.
  if (depth < -0.3) return { WATLEV: 4, VALSOU: depth };
  if (depth < 0.3) return { WATLEV: 5, VALSOU: 0 };
  return { WATLEV: 3, VALSOU: depth };
}

/**
 * Goes beside the result of showing(), with which it shares no key, so the order of the spreads
 * does not matter.
 */
const MEASURED = { QUASOU: codes(6), TECSOU: codes(3) };

function rocks(): Drawing[] {
  // The island's place in ISLANDS feeds chance(), so reordering that object moves the rocks. Each
  // island gets seven candidates, from 0.9 times its length outward.
  const aroundIslands = Object.values(ISLANDS).flatMap(({ at: middle, long }, island) =>
    Array.from({ length: 7 }, (_, i) =>
      ahead(middle, chance(island, i, 1) * 360, long * (0.9 + chance(island, i, 2) * 0.8)),
    ),
  );
  const onLedges = Object.values(LEDGES).flatMap((ledge, n) => [
    ledge.at,
    ...[0, 1, 2].map((i) =>
      ahead(ledge.at, chance(n, i, 3) * 360, ledge.radius * (0.5 + chance(n, i, 4))),
    ),
  ]);
  const offHeadlands: Point[] = [
    [4_050, 1_050],
    [4_250, -1_400],
    [4_900, -2_350],
    [7_350, 5_050],
    [8_500, 5_800],
    [9_050, -5_050],
    [9_700, 6_600],
    [11_800, -8_200],
    [6_150, 3_150],
    [2_780, -620],
  ];
  // Filtering comes before the last map, so i counts the rocks that remain. Adding or dropping one
  // candidate therefore shifts the height and the unsounded turn of those after it.
  return [...aroundIslands, ...onLedges, ...offHeadlands]
    .map((place) => ({ place, depth: depthAt(place) }))
    .filter(({ depth }) => depth > -2.2 && depth < 7)
    .map(({ place, depth }, i) => {
      /** A rock stands a little above the ground around it. */
      const top = Math.round((depth - 0.4 - chance(i, 9)) * 10) / 10;
      // Indexes 5, 11, 17 and so on carry no VALSOU and no MEASURED; spreading false below adds
      // nothing.
      const isUnsounded = i % 6 === 5;
      // Tops are held at -2.2 or deeper. A ground depth of -2 with a chance of 0.5 gives -2.9,
      // which is charted as -2.2.
      const shown = isUnsounded ? { WATLEV: 3, QUASOU: codes(2) } : showing(Math.max(top, -2.2));
      return ['UWTROC', at(place), { ...shown, ...(!isUnsounded && MEASURED) }];
    });
}

function wrecks(): Drawing[] {
  const sunk = (near: Point, least: number, CATWRK: number, clearance: number): Drawing => {
    // The depth below is read at this place and not at near, so that it belongs to the charted
    // position. With 12.3 metres there and a clearance of 4.1, the top is at 8.2.
    const place = afloat(near, least, 30);
    const top = Math.round((depthAt(place) - clearance) * 10) / 10;
    return ['WRECKS', at(place), { CATWRK, ...showing(top), ...MEASURED }];
  };
  const stranded = afloat([8_050, -1_180], 0.3, 10);
  const lost = afloat([15_700, 6_100], 18, 60);
  return [
    sunk([9_350, 1_350], 8, 2, 4.1),
    sunk([8_200, -3_300], 5, 2, 3.2),
    sunk([12_800, 2_700], 12, 2, 7.5),
    sunk([6_050, 2_450], 7, 2, 3.6),
    sunk([2_050, -1_450], 2, 2, 1.9),
    sunk([18_400, -1_700], 20, 1, 3),
    sunk([21_300, 5_200], 24, 1, 2.6),
    sunk([13_600, -6_300], 15, 3, 1.2),
    sunk([24_800, -7_900], 20, 2, 9),
    sunk([38_000, 21_000], 25, 1, 4),
    sunk([52_000, -26_000], 20, 2, 12),
    ['WRECKS', at(stranded), { CATWRK: 5, WATLEV: 2, OBJNAM: 'Wreck of the Clementine' }],
    ['WRECKS', at(afloat([1_050, -2_420], 0.2, 6)), { CATWRK: 4, WATLEV: 4 }],
    ['WRECKS', at(lost), { CATWRK: 2, WATLEV: 3, QUASOU: codes(7), VALSOU: 14, EXPSOU: 2 }],
    [
      'WRECKS',
      within(blob(afloat([10_900, -2_700], 10), 130, 5)),
      { CATWRK: 3, WATLEV: 3, VALSOU: 9.4, OBJNAM: 'Wreckage of three barges' },
    ],
  ];
}

function obstructions(): Drawing[] {
  const under = (near: Point, least: number, CATOBS: number, rises: number): Drawing => {
    const place = afloat(near, least, 20);
    const top = Math.round((depthAt(place) - rises) * 10) / 10;
    return ['OBSTRN', at(place), { CATOBS, ...showing(top), ...MEASURED }];
  };
  return [
    under([-2_050, 250], 2, 1, 1.3),
    under([-3_300, 290], 2, 1, 0.9),
    under([1_250, 1_900], 1, 1, 0.6),
    under([5_700, -450], 6, 7, 1.1),
    under([7_100, 900], 5, 9, 0.7),
    under([16_900, 3_700], 20, 2, 2.4),
    under([10_700, 5_100], 12, 7, 1),
    under([12_100, -5_000], 10, 3, 0.8),
    ['OBSTRN', at(afloat([-850, -40], 5)), { CATOBS: 7, WATLEV: 3, QUASOU: codes(2) }],
    [
      'OBSTRN',
      within(blob([14_300, -5_600], 420, 11)),
      { CATOBS: 5, WATLEV: 3, VALSOU: 12.5, OBJNAM: 'Middle Ground Fish Haven' },
    ],
    [
      'OBSTRN',
      within(blob([6_200, -900], 170, 12)),
      { CATOBS: 6, WATLEV: 3, QUASOU: codes(2), INFORM: 'Foul with old moorings' },
    ],
    [
      'OBSTRN',
      along([
        [1_330, 1_870],
        [1_520, 1_700],
        [1_720, 1_640],
      ]),
      { CATOBS: 10, WATLEV: 7, INFORM: 'Floating debris boom' },
    ],
  ];
}

function growthAndTides(): Drawing[] {
  // Kept in a variable because the position and its VALSOU must come from the same place.
  const breakers = afloat([11_300, 650], 4);
  const kelp = [LEDGES.harrows, LEDGES.sawtooth, LEDGES.hen, LEDGES.anvil, ISLANDS.sisterSouth];
  return [
    ...kelp.map(({ at: middle }, i): Drawing => {
      // The order of the kelp list sets the bearing: 40, 110, 180, 250 and 320 degrees, each 190
      // metres from the middle.
      const place = afloat(ahead(middle, 40 + i * 70, 190), 0.5, 5);
      return ['WEDKLP', at(place), { CATWED: 1 }];
    }),
    ['WEDKLP', within(blob([9_880, 2_330], 210, 21)), { CATWED: 1 }],
    ['WEDKLP', at(afloat([1_250, -2_700], 0.2, 5)), { CATWED: 3 }],
    ['WATTUR', at(afloat([3_780, -120], 6)), { CATWAT: 3, INFORM: 'Tide rips on the ebb' }],
    ['WATTUR', at(breakers), { CATWAT: 1, WATLEV: 3, VALSOU: depthAt(breakers) }],
    ['WATTUR', within(box([3_900, 260], 95, 520, 190)), { CATWAT: 2 }],
    ['SNDWAV', within(blob([17_800, -9_400], 1_100, 31)), { VERLEN: 2.5 }],
    [
      'SBDARE',
      within(blob([10_100, 2_560], 520, 32)),
      { NATSUR: codes(9), INFORM: 'Rocky ground' },
    ],
  ];
}

/** Natures of the seabed by depth: mud in quiet water, sand further out, stones where it is steep. */
const SEABED: readonly { upTo: number; kinds: readonly [number[], number[]?][] }[] = [
  { upTo: 4, kinds: [[[1]], [[1], [6]], [[4, 17]], [[1, 17]]] },
  { upTo: 10, kinds: [[[1], [6]], [[4], [1]], [[1, 4]], [[4, 17]], [[9]], [[2], [5]]] },
  { upTo: 25, kinds: [[[4], [1]], [[4], [2]], [[4, 6]], [[6], [3]], [[9]], [[7]]] },
  { upTo: 9_999, kinds: [[[4], [1]], [[1, 4]], [[3]], [[6], [2]], [[1], [6]], [[4, 17], [4]]] },
];

function seabed(
  salt: number,
  clear: number,
  [west, south]: Point,
  [east, north]: Point,
  spacing: number,
): Drawing[] {
  const found: Drawing[] = [];
  for (let x = west, i = 0; x < east; x += spacing, i++) {
    for (let y = south, j = 0; y < north; y += spacing, j++) {
      // The shift stays under 0.8 of the spacing, so samples in neighbouring squares keep at least
      // a fifth of it between them: 128 metres on the 640 grid.
      const place: Point = [
        x + chance(i, j, salt) * spacing * 0.8,
        y + chance(i, j, salt + 1) * spacing * 0.8,
      ];
      const depth = depthAt(place);
      // Looks 30 metres per unit of clear to the north, east, south and west, so a sample close to
      // drying ground is dropped even when its own depth would do.
      const isClear = [0, 90, 180, 270].every((way) => depthAt(ahead(place, way, clear * 30)) > 0);
      if (depth < 0.5 || !isClear) continue;
      // Tests the grid column and not the shifted place. On the first grid this holds for the
      // twelve columns from -4,000 to 3,040; the other two grids start further east.
      const isSheltered = x < 3_400;
      // A sheltered sample takes the first band whatever its depth. Elsewhere the bands must stay
      // in rising order, and a depth of exactly 10 belongs to the band up to 25.
      const { kinds } = SEABED.find(({ upTo }) => isSheltered || depth < upTo)!;
      const [natures, qualities] = kinds[Math.floor(chance(i, j, salt + 2) * kinds.length)]!;
      const quality = qualities && { NATQUA: codes(...qualities) };
      found.push(['SBDARE', at(place), { NATSUR: codes(...natures), ...quality }]);
    }
  }
  return found;
}
