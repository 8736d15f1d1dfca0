import type { ColourToken } from '../catalogue/colour-tables.ts';
import {
  circle,
  drawSymbol,
  edged,
  fill,
  line,
  type Mark,
  path,
  polygon,
  rect,
  type Shape,
  stroke,
  strokes,
} from './drawing.ts';
import {
  BARREL,
  CAN,
  CONE,
  MAST,
  PAPER_AIDS,
  PILLAR,
  SPHERE,
  SUPER_BUOY,
  TOWER,
} from './paper-aids.ts';
import type { Point } from './path-geometry.ts';
import { waterline } from './position-marks.ts';
import { atMapSize } from './symbol-theming.ts';

/** The letters in which a mark's colours are written below. */
const COLOURS: Readonly<Record<string, ColourToken>> = {
  W: 'LITWT',
  // Stays dark at night, where chart black is light.
  K: 'BKAJ2',
  R: 'CHRED',
  G: 'CHGRN',
  B: 'UINFB',
  Y: 'CHYLW',
  N: 'CHBRN',
  O: 'CHCOR',
};

/** The outline of a paper-chart mark that stands on the water at y 0. */
interface Body {
  /** The first is painted; the others are lines on it or over it. */
  shapes: readonly Shape[];
  /** What it stands on, with its position circle. */
  base: readonly Mark[];
  /** How far it leans to the right with each millimetre of height. */
  lean: number;
}

const floating = (shapes: readonly Shape[], halfWidth: number, lean = 0): Body => ({
  shapes,
  base: waterline(halfWidth),
  lean,
});

const can = floating(CAN, 3.1, 0.25);
const cone = floating(CONE, 2.9, 0.2);
const sphere = floating(SPHERE, 2.9, 0.2);
const pillar = floating(PILLAR, 3, 0.25);
const barrel = floating(BARREL, 3.1);
const superBuoy = floating([...SUPER_BUOY, MAST], 4.2);
const spar = floating([path('M-0.8 0L0.2 -4.8H1.9L0.9 0')], 1.7, 0.2);
const mooringCan = floating([...CAN, circle(0.9, -4.25, 0.55)], 3.1, 0.25);

const post = floating([path('M-0.9 0V-4.8H0.9V0')], 1.8);
const tower = floating([TOWER], 2.5);
const pointedTower = floating([path('M-2 0L0 -4.8L2 0')], 2.6);
const stake: Body = {
  shapes: [path('M-0.7 0V-4.8H0.7V0')],
  base: stroke(line(-1.6, 0, 1.6, 0)),
  lean: 0,
};

const HULL = path('M-3 0L-4 -2.4Q0 -1.3 4 -2.4L3 0');
const lightFloat = floating([HULL, path('M-1.3 -1.9L-1 -3.1H1L1.3 -1.9')], 4.5);
const lightVessel = floating(
  [
    HULL,
    line(0, -1.8, 0, -4.8),
    line(-0.9, -4.4, 0.9, -3.4),
    line(-0.9, -3.4, 0.9, -4.4),
    line(-2, -2, -2, -3.3),
    line(2, -2, 2, -3.3),
  ],
  4.5,
);

/**
 * A mark in its colours, from the top down: "R/G/R" are bands, "RW" stripes side by side, and
 * "B/RW/B" both.
 */
function painted({ shapes, base, lean }: Body, colours: string): string {
  const outline = shapes[0]!.points;
  const rows = colours.split('/');
  const top = Math.min(...outline.map(([, y]) => y));
  // A place by its distance from the leaning middle line.
  const across = ([x, y]: Point) => x + lean * y;
  const left = Math.min(...outline.map(across));
  const width = Math.max(...outline.map(across)) - left;
  // Each part reaches to the lower right corner, and the next covers it: so no gap can show.
  const areas = rows.flatMap((row, down) => {
    const band = cut(outline, ([, y]) => y - top * (1 - down / rows.length));
    return [...row].flatMap((letter, right) => {
      const from = left + (width * right) / row.length;
      const part = right ? cut(band, (point) => across(point) - from) : band;
      return fill(polygon(...part.flat()), COLOURS[letter]);
    });
  });
  return onPosition([...areas, ...edged([...strokes(shapes), ...base])]);
}

/** With the position circle on the charted position. */
function onPosition(marks: readonly Mark[]): string {
  return atMapSize(drawSymbol(marks, { pivot: 'origin' }));
}

/** The part of an outline where the measure is not negative. */
function cut(outline: readonly Point[], measure: (point: Point) => number): Point[] {
  return outline.flatMap((point, n) => {
    const next = outline[(n + 1) % outline.length]!;
    const [here, there] = [measure(point), measure(next)];
    const kept = here >= 0 ? [point] : [];
    if (here >= 0 === there >= 0) return kept;
    const share = here / (here - there);
    const [x, y] = [0, 1].map((axis) => point[axis]! + (next[axis]! - point[axis]!) * share);
    return [...kept, [x!, y!] as const];
  });
}

type Drawings = Readonly<Record<string, () => string>>;

const paintAll = (body: Body, marks: Readonly<Record<string, string>>): Drawings =>
  Object.fromEntries(
    Object.entries(marks).map(([name, colours]) => [name, () => painted(body, colours)]),
  );

/** Most charts show other symbols, so each of these is drawn when it is first asked for. */
function drawnLate(drawings: Drawings): Readonly<Record<string, string>> {
  const svgs: Record<string, string> = {};
  for (const [name, draw] of Object.entries(drawings)) {
    const get = () => {
      const value = draw();
      Object.defineProperty(svgs, name, { value });
      return value;
    };
    Object.defineProperty(svgs, name, { get, configurable: true, enumerable: true });
  }
  return svgs;
}

/** A branch stuck in the mud, its twigs pointing up or down. */
const withy = (twigs: 'up' | 'down') => {
  const [inner, outer] = twigs === 'up' ? [0.9, 0] : [0, 0.9];
  return onPosition(
    edged([
      ...stroke(line(0, -4.8, 0, 0)),
      ...[-4.7, -3.5, -2.3].flatMap((y) =>
        stroke(path(`M-1.1 ${y + outer}L0 ${y + inner}L1.1 ${y + outer}`)),
      ),
      ...stroke(line(-1.5, 0, 1.5, 0)),
    ]),
  );
};

/** The symbols of paper charts in their colours, by the names of the paper look-up tables. */
export const RASTER_SYMBOLS = drawnLate({
  // Symbols that have no colour to fill in.
  ...Object.fromEntries(
    Object.entries(PAPER_AIDS).map(([name, marks]) => [name, () => onPosition(marks)]),
  ),
  ...paintAll(barrel, { BOYBAR60: 'R', BOYBAR61: 'G', BOYBAR62: 'Y' }),
  ...paintAll(can, {
    BOYCAN60: 'R',
    BOYCAN61: 'G',
    BOYCAN63: 'Y',
    BOYCAN64: 'K',
    BOYCAN65: 'W',
    BOYCAN68: 'K/Y',
    BOYCAN69: 'Y/K',
    BOYCAN70: 'K/Y/K',
    BOYCAN71: 'Y/K/Y',
    BOYCAN72: 'R/G/R',
    BOYCAN73: 'G/R/G',
    BOYCAN74: 'R/W/R/W',
    BOYCAN75: 'R/G',
    BOYCAN76: 'K/R/K',
    BOYCAN77: 'W/O',
    BOYCAN78: 'W/O/W',
    BOYCAN79: 'O',
    BOYCAN80: 'R/W',
    BOYCAN81: 'O/W',
    BOYCAN82: 'R/W/R/W/R',
    BOYCAN83: 'R/W/R/W',
  }),
  ...paintAll(cone, {
    BOYCON60: 'R',
    BOYCON61: 'G',
    BOYCON62: 'Y',
    BOYCON63: 'K/R/K',
    BOYCON64: 'K',
    BOYCON65: 'G/W/G/W/G',
    BOYCON66: 'R/G/R',
    BOYCON67: 'G/R/G',
    BOYCON68: 'G/R',
    BOYCON69: 'K/Y',
    BOYCON70: 'Y/K',
    BOYCON71: 'K/Y/K',
    BOYCON72: 'Y/K/Y',
    BOYCON73: 'G/W',
    BOYCON74: 'G/W/G/W/G',
    BOYCON77: 'W/O',
    BOYCON78: 'RW',
    BOYCON79: 'R/G',
    BOYCON80: 'W/O/W',
    BOYCON81: 'B/RW/B',
    // Conical buoys ask for it, whatever its name says.
    BOYSPH79: 'R/G',
  }),
  ...paintAll(pillar, {
    BOYPIL59: 'O',
    BOYPIL60: 'R',
    BOYPIL61: 'G',
    BOYPIL62: 'Y',
    BOYPIL66: 'R/G/R',
    BOYPIL67: 'G/R/G',
    BOYPIL68: 'K/Y',
    BOYPIL69: 'Y/K',
    BOYPIL70: 'K/Y/K',
    BOYPIL71: 'Y/K/Y',
    BOYPIL72: 'K/R/K',
    BOYPIL73: 'RW',
    BOYPIL74: 'G/R',
    BOYPIL78: 'RW/WR/RW',
    BOYPIL81: 'W/O',
  }),
  ...paintAll(sphere, {
    BOYSPH05: 'W',
    BOYSPH60: 'R',
    BOYSPH62: 'Y',
    BOYSPH65: 'RW',
    BOYSPH66: 'R/G/R',
    BOYSPH68: 'K/Y',
    BOYSPH69: 'Y/K',
    BOYSPH70: 'K/Y/K',
    BOYSPH71: 'Y/K/Y',
    BOYSPH74: 'R/G',
    BOYSPH75: 'G/R',
    BOYSPH77: 'W/O',
  }),
  ...paintAll(spar, {
    BOYSPR05: 'W',
    BOYSPR60: 'R',
    BOYSPR61: 'G',
    BOYSPR62: 'Y',
    BOYSPR65: 'RW',
    BOYSPR68: 'K/Y',
    BOYSPR69: 'Y/K',
    BOYSPR70: 'K/Y/K',
    BOYSPR71: 'Y/K/Y',
    BOYSPR72: 'K/R/K',
  }),
  ...paintAll(superBuoy, { BOYSUP62: 'Y', BOYSUP65: 'RW', BOYSUP66: 'R/W' }),
  ...paintAll(mooringCan, { BOYMOR31: 'W' }),
  ...paintAll(post, {
    BCNGEN05: 'W',
    BCNGEN60: 'R',
    BCNGEN61: 'G',
    BCNGEN64: 'R/W/R/W',
    BCNGEN65: 'G/W/G/W',
    BCNGEN68: 'K/Y',
    BCNGEN69: 'Y/K',
    BCNGEN70: 'K/Y/K',
    BCNGEN71: 'Y/K/Y',
    BCNGEN76: 'K/R/K',
    BCNGEN79: 'O',
    BCNGEN80: 'K',
    BCNSPR62: 'Y',
  }),
  ...paintAll(stake, {
    BCNSTK05: 'W',
    BCNSTK08: 'Y',
    BCNSTK60: 'R',
    BCNSTK61: 'G',
    BCNSTK62: 'Y',
    BCNSTK77: 'G/W',
    BCNSTK78: 'R/W',
    BCNSTK79: 'R/G/R',
    BCNSTK80: 'G/R/G',
    BCNSTK81: 'G/W',
    BCNSTK82: 'R/G',
    BCNSTK83: 'G/R',
  }),
  ...paintAll(tower, {
    BCNTOW05: 'W',
    BCNTOW60: 'R',
    BCNTOW61: 'G',
    BCNTOW62: 'Y',
    BCNTOW63: 'W/R',
    BCNTOW64: 'R/W',
    BCNTOW65: 'G/W',
    BCNTOW66: 'W/G',
    BCNTOW68: 'K/Y',
    BCNTOW69: 'Y/K',
    BCNTOW70: 'K/Y/K',
    BCNTOW71: 'Y/K/Y',
    BCNTOW74: 'R/G/R',
    BCNTOW76: 'K/R/K',
    BCNTOW85: 'GW',
    BCNTOW86: 'W/K',
    BCNTOW87: 'K/W/K',
    BCNTOW88: 'K/W',
    BCNTOW89: 'K',
    BCNTOW90: 'N',
    BCNTOW91: 'W',
  }),
  ...paintAll(pointedTower, { BCNCON81: 'B/RW/B' }),
  ...paintAll(lightFloat, { LITFLT01: 'W', LITFLT10: 'RW', LITFLT61: 'G' }),
  ...paintAll(lightVessel, { LITVES01: 'W', LITVES60: 'R', LITVES61: 'G' }),
  NOTBRD12: () =>
    onPosition([
      ...fill(rect(-1.6, -4.2, 3.2, 1.9), 'CHYLW'),
      ...edged([
        ...stroke(rect(-1.6, -4.2, 3.2, 1.9)),
        ...stroke(line(0, -2.2, 0, 0)),
        ...stroke(line(-1.2, 0, 1.2, 0)),
      ]),
    ]),
  PRICKE03: () => withy('up'),
  PRICKE04: () => withy('down'),
});
