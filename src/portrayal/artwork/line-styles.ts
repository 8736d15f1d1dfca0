/*
 * Builds the SVG strips that draw complex lines on a chart, one period of pattern for each style
 * name. Small builders turn positions along the line into shapes, light and heavy give them a pen,
 * and the table lists the strokes of each style. strip then takes period, height and raster size
 * from the catalogue, repeats the strokes and has written turn each into an SVG element. The table
 * is filled when the module loads, so the constants it uses must stand above it, and a name that
 * LINE_STYLES lacks stops the import.
 */
import { LINE_STYLES, type LineStyleEntry } from '../catalogue/line-styles.ts';
import { circle, path, type Shape } from './drawing.ts';

// Lengths are units of 0.01 mm; x runs along the chart line, which lies at y 0; y points down.

/** Pens of 0.32 mm and 0.64 mm. */
const LIGHT = 32;
const HEAVY = 64;

/**
 * An outline with the width of its pen. The colour comes later from the style, which lets several
 * styles share one drawing, as FERYRT01 and FERYRT02 do.
 */
interface Stroke {
  shape: Shape;
  pen: number;
}

const light = (...shapes: Shape[]): Stroke[] => shapes.map((shape) => ({ shape, pen: LIGHT }));
const heavy = (...shapes: Shape[]): Stroke[] => shapes.map((shape) => ({ shape, pen: HEAVY }));

const dash = (from: number, to: number) => path(`M${from} 0H${to}`);

// The marks of area boundaries point into the area.

/** A dash with a small triangle under it, as on the boundaries of most areas. */
const notch = (x: number) =>
  light(dash(x - 225, x + 225), path(`M${x - 145} 0L${x} 160L${x + 145} 0`));

/**
 * Places are the middles of the notches, each 450 wide: at 1140, 1895 and 2650 a gap of 305 stays
 * between them.
 */
const notches = (...places: number[]) => places.flatMap(notch);

/** A T, as on the boundaries of areas where something is forbidden. */
const tee = (x: number) => light(dash(x - 140, x + 140), path(`M${x} 0V150`));

/**
 * A tee is 280 wide, so places 490 apart, such as 900 and 1390, leave gaps of 210.
 */
const tees = (...places: number[]) => places.flatMap(tee);

/**
 * Shank, stock and arms, reaching 250 to both sides of the line. Half a light pen makes that 266
 * at the foot of the arms, just inside the 268 that ACHARE51 has with its height of 536.
 */
const anchor = (x: number) =>
  light(
    path(`M${x} -250V250`),
    path(`M${x - 120} -150H${x + 120}`),
    path(`M${x - 210} 60Q${x - 170} 250 ${x} 250Q${x + 170} 250 ${x + 210} 60`),
  );

/**
 * A zigzag whose arrowhead has its tip at x - 50, 270, with two barbs running back from there. It
 * is a bare shape, so callers must give it a pen.
 */
const flash = (x: number) =>
  path(
    `M${x + 70} -270L${x - 110} -20L${x + 110} 30L${x - 50} 270L${x - 60} 170M${x - 50} 270L${x + 40} 230`,
  );

/** An exclamation mark; the least and greatest y. */
const warning = (x: number, top: number, bottom: number) =>
  light(path(`M${x} ${top}V${bottom - 90}`), path(`M${x} ${bottom - 32}V${bottom}`));

/**
 * The height runs from top to the foot of the stem, without the dot. In DWLDEF01 the hook goes
 * from -220 to 100, and the heavy dot at 190 begins at 158.
 */
const questionHook = (x: number, top: number, height = 320) =>
  path(
    `M${x - 110} ${top + 110}C${x - 110} ${top + 40} ${x - 60} ${top} ${x} ${top}C${x + 65} ${top} ${x + 110} ${top + 45} ${x + 110} ${top + 110}C${x + 110} ${top + 190} ${x} ${top + 200} ${x} ${top + height}`,
  );

/**
 * A dash 64 long, which the heavy pen of 64 makes a square.
 */
const questionDot = (x: number, y: number) => path(`M${x - 32} ${y}H${x + 32}`);

const letterD = (x: number, top: number, height: number) =>
  path(
    `M${x} ${top}V${top + height}H${x + 90}Q${x + 230} ${top + height} ${x + 230} ${top + height / 2}Q${x + 230} ${top} ${x + 90} ${top}Z`,
  );

/**
 * The D is 230 wide and this letter 360; deepWater starts it 310 after the D's left side, which
 * leaves 80 between the two.
 */
const letterW = (x: number, top: number, height: number) =>
  path(
    `M${x} ${top}L${x + 90} ${top + height}L${x + 180} ${top + 60}L${x + 270} ${top + height}L${x + 360} ${top}`,
  );

/** "DW" for deep-water routes. */
const deepWater = (x: number, top: number, height: number) =>
  light(letterD(x, top, height), letterW(x + 310, top, height));

/**
 * The letters end at x + 670, so the rule under them stands out by 20 at both ends. Half its pen
 * brings it to 296, within the 319 that a height of 638 allows on each side.
 */
const underlinedDeepWater = (x: number) => [
  ...deepWater(x, -250, 420),
  ...light(path(`M${x - 20} 280H${x + 690}`)),
];

/** Arrowheads; the point stands at x. */
const headLeft = (x: number, half = 150) => path(`M${x + 180} ${-half}L${x} 0L${x + 180} ${half}`);
const headRight = (x: number, half = 150) => path(`M${x - 180} ${-half}L${x} 0L${x - 180} ${half}`);

const ferry = [
  ...light(path('M80 -75H480L640 0L480 75H80Z')),
  ...light(dash(860, 1220), dash(1440, 1800)),
];

/** Traffic one way, under the line, drawn in dashes. */
const alongRight = (x: number) =>
  light(
    path(`M${x} 170H${x + 200}M${x + 290} 170H${x + 490}M${x + 580} 170H${x + 860}`),
    path(`M${x + 740} 95L${x + 860} 170L${x + 740} 245`),
  );

/**
 * The counterpart of alongRight, above the line and with its point at x. Both are 860 long, and
 * their barbs reach 245 from the line.
 */
const alongLeft = (x: number) =>
  light(
    path(`M${x} -170H${x + 280}M${x + 370} -170H${x + 570}M${x + 660} -170H${x + 860}`),
    path(`M${x + 120} -245L${x} -170L${x + 120} -95`),
  );

const dashedAxis = light(dash(60, 520), dash(635, 1095), dash(1210, 1670), dash(1785, 2245));
/**
 * The axis stays unbroken only while the period is not longer than 2305, for the next copy begins
 * one period on.
 */
const solidAxis = light(dash(0, 2305));

/**
 * The arrows go from 300 to 1160 and from 1145 to 2005: they overlap by 15 along the line but lie
 * on opposite sides of it. Together they are centred on 1152.5, the middle of the axis.
 */
const routeBothWays = (axis: Stroke[]) => [...axis, ...alongLeft(300), ...alongRight(1145)];
const routeOneWay = (axis: Stroke[]) => [...axis, ...alongRight(720)];

const doubtful = light(path('M25 -43H95V43H25Z'), dash(95, 155));

/**
 * The circle's left edge, 540 - 120, meets the end of the dash at 420; if one moves, the other
 * must follow.
 */
const pipeArea = [...light(dash(70, 420), circle(540, 0, 120)), ...notches(1140, 1895, 2650)];

const unitChange = light(dash(0, 1109));

/** One period of every complex line style, by the style's name; colours are tokens. */
export const LINE_STYLE_SVGS: Readonly<Record<string, string>> = {
  ACHARE51: strip('ACHARE51', [...anchor(380), ...notches(1140, 1895, 2650)], 306, 552),
  ACHRES51: strip(
    'ACHRES51',
    [...anchor(340), ...light(path('M110 190L570 -190')), ...tees(900, 1390, 1880, 2370)],
    446,
    549,
  ),
  ADMARE01: strip('ADMARE01', heavy(dash(42, 262), path('M152 0V150')), 2105, 1284),
  CBLARE51: strip('CBLARE51', [...light(flash(240)), ...notches(850, 1605, 2360)], 295, 515),
  CBLSUB06: strip(
    'CBLSUB06',
    light(
      path('M70 60L270 -70L520 70L720 -60'),
      flash(910),
      path('M1100 60L1300 -70L1550 70L1750 -60'),
      dash(1900, 2220),
    ),
    692,
    982,
  ),
  CHCRDEL1: strip('CHCRDEL1', light(path('M0 0H799M130 400L669 -400')), 5179, 2229),
  CHCRID01: strip('CHCRID01', light(circle(150, 0, 115)), 5424, 2482),
  CTNARE51: strip(
    'CTNARE51',
    [...light(circle(380, 0, 320)), ...warning(380, -190, 190), ...notches(1140, 1895, 2650)],
    298,
    486,
  ),
  CTYARE51: strip('CTYARE51', notch(300), 1507, 632),
  DWLDEF01: strip(
    'DWLDEF01',
    [
      ...light(dash(60, 340), headLeft(450), questionHook(810, -220), headRight(1170)),
      ...heavy(questionDot(810, 190)),
      ...light(dash(1280, 1560)),
      ...underlinedDeepWater(1720),
    ],
    1596,
    1096,
  ),
  DWRTCL05: strip(
    'DWRTCL05',
    [
      ...light(dash(60, 340), headLeft(450), dash(630, 990), headRight(1170), dash(1280, 1560)),
      ...underlinedDeepWater(1720),
    ],
    1596,
    1096,
  ),
  DWRTCL06: strip('DWRTCL06', [
    ...light(dash(60, 1560), headLeft(450), headRight(1170)),
    ...underlinedDeepWater(1720),
  ]),
  DWRTCL07: strip('DWRTCL07', [
    ...light(dash(60, 340), headRight(630), dash(720, 940)),
    ...underlinedDeepWater(1070),
  ]),
  DWRTCL08: strip('DWRTCL08', [
    ...light(dash(60, 940), headRight(600)),
    ...underlinedDeepWater(1070),
  ]),
  DWRUTE51: strip('DWRUTE51', [...deepWater(50, -205, 410), ...notches(1140, 1895, 2650)]),
  ENTRES51: strip('ENTRES51', [
    ...light(circle(340, 0, 285), dash(180, 500)),
    ...tees(900, 1390, 1880, 2370),
  ]),
  ERBLNA01: strip('ERBLNA01', heavy(dash(90, 640), dash(825, 1375), dash(1560, 2110))),
  ERBLNB01: strip('ERBLNB01', heavy(dash(100, 950), dash(1145, 1210))),
  ESSARE01: strip('ESSARE01', light(dash(42, 262), path('M152 0V160'))),
  FERYRT01: strip('FERYRT01', ferry),
  FERYRT02: strip('FERYRT02', ferry),
  FSHFAC02: strip('FSHFAC02', light(dash(0, 202), path('M101 -150V60'))),
  FSHRES51: strip('FSHRES51', [
    ...light(
      path(
        'M70 -110C200 -60 260 130 450 130Q590 120 660 0Q590 -120 450 -130C260 -130 200 60 70 110Q110 0 70 -110Z',
      ),
      path('M130 230L550 -230'),
    ),
    ...tees(870, 1355, 1840, 2325),
  ]),
  HODATA01: strip('HODATA01', light(dash(0, 601), path('M150 300L450 0'))),
  LOWACC01: strip('LOWACC01', doubtful),
  LOWACC11: strip('LOWACC11', doubtful),
  LOWACC21: strip('LOWACC21', doubtful),
  LOWACC31: strip('LOWACC31', doubtful),
  LOWACC41: strip('LOWACC41', doubtful),
  MARSYS51: strip(
    'MARSYS51',
    light(
      dash(80, 560),
      path('M840 160L960 -160L1080 160M885 50H1035'),
      dash(1359, 1839),
      path(
        'M2138 -160V160H2248Q2358 160 2358 70Q2358 -10 2248 -10H2138M2248 -10Q2328 -10 2328 -85Q2328 -160 2248 -160H2138',
      ),
    ),
  ),
  NAVARE51: strip('NAVARE51', notch(300)),
  PIPARE51: strip('PIPARE51', pipeArea),
  PIPARE61: strip('PIPARE61', pipeArea),
  PIPSOL05: strip('PIPSOL05', light(dash(40, 350), circle(445, 0, 95))),
  PIPSOL06: strip('PIPSOL06', light(dash(35, 345), circle(402, 0, 57))),
  PRCARE51: strip('PRCARE51', [
    ...light(path('M60 250L320 -250L580 250Z')),
    ...warning(320, -80, 180),
    ...notches(1010, 1745, 2480),
  ]),
  QUESMRK1: strip('QUESMRK1', [
    ...heavy(dash(70, 420), dash(610, 960)),
    ...light(questionHook(1210, -270, 360)),
    ...heavy(questionDot(1210, 230)),
  ]),
  RCRDEF01: strip('RCRDEF01', [
    ...light(dash(60, 400), dash(520, 860), questionHook(1160, -260, 360)),
    ...heavy(questionDot(1160, 230)),
    ...light(dash(1460, 1800), dash(1920, 2260)),
  ]),
  RCRTCL01: strip('RCRTCL01', routeBothWays(dashedAxis)),
  RCRTCL02: strip('RCRTCL02', routeOneWay(dashedAxis)),
  RCRTCL03: strip('RCRTCL03', routeBothWays(solidAxis)),
  RCRTCL04: strip('RCRTCL04', routeOneWay(solidAxis)),
  RCRTCL11: strip('RCRTCL11', routeBothWays(dashedAxis)),
  RCRTCL12: strip('RCRTCL12', routeOneWay(dashedAxis)),
  RCRTCL13: strip('RCRTCL13', routeBothWays(solidAxis)),
  RCRTCL14: strip('RCRTCL14', routeOneWay(solidAxis)),
  RECDEF02: strip('RECDEF02', [
    ...light(dash(70, 470), headLeft(600, 160), questionHook(1000, -230, 330)),
    ...heavy(questionDot(1000, 190)),
    ...light(headRight(1400, 160), dash(1530, 2150)),
  ]),
  RECTRC09: strip(
    'RECTRC09',
    light(dash(60, 480), headLeft(600), dash(790, 1190), headRight(1380), dash(1500, 2160)),
  ),
  RECTRC10: strip('RECTRC10', light(dash(0, 2013), headLeft(560), headRight(1453))),
  RECTRC11: strip('RECTRC11', light(dash(60, 400), dash(520, 860), headRight(1240))),
  RECTRC12: strip('RECTRC12', light(dash(0, 1526), headRight(950))),
  RESARE51: strip('RESARE51', heavy(dash(40, 260), path('M150 0V135'))),
  SCLBDY51: strip('SCLBDY51', [...heavy(dash(0, 610)), ...light(path('M0 110H610'))]),
  TIDINF51: strip('TIDINF51', [
    ...light(path('M90 0H210C210 -220 540 -220 540 0C540 220 870 220 870 0H990')),
    ...notches(1386, 2141, 2896),
  ]),
  UNITFTH1: strip('UNITFTH1', [
    ...unitChange,
    ...light(
      path('M480 140Q390 110 390 200V420M330 240H460'),
      path(
        'M540 420V230M540 280Q580 225 640 230Q690 235 690 290V420M690 290Q730 225 790 230Q840 235 840 290V420',
      ),
    ),
  ]),
  UNITMTR1: strip('UNITMTR1', [
    ...unitChange,
    ...light(
      path(
        'M404 420V230M404 280Q444 225 504 230Q554 235 554 290V420M554 290Q594 225 654 230Q704 235 704 290V420',
      ),
    ),
  ]),
};

/**
 * Three periods side by side in a view box of one: what reaches over an end comes in at the other.
 * The view box begins where the official definition of the style has its corner.
 */
function strip(name: string, strokes: readonly Stroke[], cornerX = 0, cornerY = 0): string {
  const style = LINE_STYLES.get(name);
  if (!style) throw new Error(`There is no line style "${name}"`);
  const { periodUnits: period, heightUnits: height, rasterW, rasterH } = style;
  // The chart line runs through the middle of the box, which leaves half the height on either
  // side: for ACHARE51, 552 + 536 / 2 = 820.
  const axis = cornerY + height / 2;
  // One copy on each side is enough as long as no stroke reaches further than a period beyond the
  // box. The tests count on the copies standing in this order.
  const periods = [-period, 0, period].flatMap((shift) =>
    strokes.map((stroke) => written(stroke, style, cornerX + shift, axis)),
  );
  // The box is stretched to fill the raster. If its proportions were kept, a raster of slightly
  // different ratio would no longer hold exactly one period, and the pattern could jump at the
  // seam.
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${rasterW}" height="${rasterH}"`,
    ` viewBox="${cornerX} ${cornerY} ${period} ${height}" preserveAspectRatio="none">`,
    ...periods,
    '</svg>',
  ].join('');
}

function written({ shape, pen }: Stroke, style: LineStyleEntry, right: number, down: number) {
  // For ADMARE01 the corner 2105, 1284 and the height 368 give right 2105 and down 1468 in the
  // middle copy, so the stem M152 0V150 runs from 2257, 1468 up to 2257, 1318. The renderer's
  // mirroring brings it back below the line.
  const placing = {
    x: (units: number) => String(units + right),
    // The map renderer mirrors its line patterns across the line.
    y: (units: number) => String(down - units),
    length: String,
  };
  const ends = shape.element === 'path' ? ' stroke-linecap="butt" stroke-linejoin="round"' : '';
  // Without fill none, closed outlines such as the circles and the D would be filled black, the
  // default of SVG.
  return `<${shape.element} ${shape.write(placing)} fill="none" stroke="${style.colorToken}" stroke-width="${pen}"${ends}/>`;
}
