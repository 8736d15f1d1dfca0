import { spriteSvg, svgPixelSize } from '../../../portrayal/artwork/sprites.ts';

/** One symbol that the chart can draw. */
export interface LegendSymbol {
  /** In the official presentation library; "AP:" begins an area pattern, "LC:" a line. */
  name: string;
  svg: string;
  /** Width by height. */
  aspect: number;
  kind: 'point' | 'line';
  /** Whose features are drawn with it. */
  classes: readonly string[];
  label?: string;
}

export interface LegendGroup {
  id: string;
  label: string;
  blurb: string;
  symbols: readonly LegendSymbol[];
}

const LABELS: Readonly<Record<string, string>> = {
  BOYCAR01: 'North cardinal mark',
  BOYCAR02: 'East cardinal mark',
  BOYCAR03: 'South cardinal mark',
  BOYCAR04: 'West cardinal mark',
  BOYDEF03: 'Mark with unknown purpose',
  BCNCAR01: 'North cardinal mark',
  BCNCAR02: 'East cardinal mark',
  BCNCAR03: 'South cardinal mark',
  BCNCAR04: 'West cardinal mark',
  BCNDEF13: 'Mark with unknown purpose',
  NOTBRD11: 'Notice mark',
  TOPMAR02: 'Topmark, Cone Up',
  TOPMAR04: 'Topmark, Cone Down',
  TOPMAR10: 'Topmark, Sphere',
  TOPMAR12: 'Topmark, 2 Cones Up (N)',
  TOPMAR14: 'Topmark, 2 Cones Down (S)',
  TOPMAR22: 'Topmark, Base-to-Base (E)',
  TOPMAR24: 'Topmark, Point-to-Point (W)',
  TOPMAR28: 'Topmark, Diamond',
  TOPMAR30: 'Topmark, 2 Spheres (ISD)',
  TOPMAR32: 'Topmark, X Shape',
  LIGHTS11: 'Light, Major',
  LIGHTS12: 'Light, Sector',
  LIGHTS82: 'Light, Aeronautical',
  OBSTRN01: 'Obstruction',
  UWTROC03: 'Rock Awash',
  'AP:OVERSC01': 'Chart enlarged far beyond its scale',
  WRECKS01: 'Wreck, Visible',
  WRECKS04: 'Wreck, Submerged',
  WRECKS05: 'Wreck, Dangerous',
};

/** Symbols whose names don't begin with the class that they stand for, or not with all. */
const CLASSES: Readonly<Record<string, readonly string[]>> = {
  BOYDEF03: ['BOYCAR', 'BOYLAT', 'BOYSPP'],
  BOYMOR11: ['BOYINB', 'MORFAC'],
  BOYSPP25: ['BOYLAT', 'BOYSPP'],
  BOYSUP02: ['BOYSPP'],
  BCNDEF13: ['BCNCAR', 'BCNLAT', 'BCNSPP'],
  NOTBRD11: ['BCNSPP'],
  BCNSPP21: ['BCNLAT', 'BCNSPP'],
  BCNSTK02: ['BCNLAT'],
  CAIRNS01: ['BCNLAT', 'BCNSPP'],
  CAIRNS11: ['BCNLAT', 'BCNSPP', 'LNDMRK'],
  DAYSQR01: ['DAYMAR'],
  DAYTRI01: ['DAYMAR'],
  DAYTRI05: ['DAYMAR'],
  TMARDEF1: ['TOPMAR'],
  TMARDEF2: ['TOPMAR'],
  LITDEF11: ['LIGHTS'],
  DNGCIR01: ['OBSTRN', 'UWTROC', 'WATTUR', 'WRECKS'],
  BCNTOW01: ['LNDMRK', 'CGUSTA'],
  LIGHTHOUSE01: ['LNDMRK'],
  SILBUI01: ['SILTNK'],
  SILBUI11: ['SILTNK'],
  TNKCON02: ['SILTNK'],
  TNKCON12: ['SILTNK'],
  TOWERS01: ['SILTNK'],
  TOWERS02: ['SILTNK'],
  TOWERS03: ['SILTNK'],
  TOWERS12: ['SILTNK'],
  'AP:MARSHES1': ['VEGATN'],
  'AP:OVERSC01': ['OVERSCALE'],
  RTPBCN02: ['RTPBCN', 'RDOSTA'],
  ACHARE02: ['ACHARE', 'ACHBRT'],
};

const boards = (shape: string, colours: string): string =>
  colours.replaceAll(/\w+/g, (colour) => `DAYMAR-${shape}-${colour}`);

export const LEGEND_GROUPS: readonly LegendGroup[] = [
  {
    id: 'buoys',
    label: 'Buoys',
    blurb:
      "Floating marks. Which symbol is drawn is decided by the buoy's own shape and colour attributes, read from the chart cell — not by its name.",
    symbols: named(`
      BOYCAR01 BOYCAR02 BOYCAR03 BOYCAR04 BOYDEF03 BOYISD12 BOYLAT13 BOYLAT14 BOYLAT23 BOYLAT24
      BOYMOR11 BOYSAW12 BOYSPP11 BOYSPP15 BOYSPP25 BOYSUP02`),
  },
  {
    id: 'beacons',
    label: 'Beacons and daymarks',
    blurb: 'Fixed marks standing on the seabed or the shore.',
    symbols: named(`
      BCNCAR01 BCNCAR02 BCNCAR03 BCNCAR04 BCNDEF13 NOTBRD11 BCNISD21 BCNLAT15 BCNLAT16 BCNLAT21
      BCNLAT22 BCNSAW13 BCNSAW21 BCNSPP13 BCNSPP21 BCNSTK02 CAIRNS01 CAIRNS11
      ${boards('RHOMBUS', 'BLACK BLUE GREEN ORANGE RED WHITE YELLOW')}
      ${boards('SQUARE', 'BLACK BLUE ORANGE RED WHITE YELLOW')}
      ${boards('TRIANGLE-DOWN', 'BLACK BLUE GREEN ORANGE WHITE YELLOW')}
      ${boards('TRIANGLE-UP', 'BLACK BLUE GREEN ORANGE WHITE YELLOW')}
      DAYSQR01 DAYTRI01 DAYTRI05 PILPNT02`),
  },
  {
    id: 'topmarks',
    label: 'Topmarks',
    blurb:
      'The shape on top of a mark, drawn as its own symbol above the buoy or beacon it belongs to. Cones, spheres and crosses are how a cardinal mark tells you which side to pass.',
    symbols: named(`
      TOPMAR02 TOPMAR04 TOPMAR10 TOPMAR12 TOPMAR14 TOPMAR22 TOPMAR24 TOPMAR28 TOPMAR30 TOPMAR32
      TMARDEF1 TMARDEF2 TOPMAR05 TOPMAR06 TOPMAR07 TOPMAR08 TOPMAR13 TOPMAR16 TOPMAR17 TOPMAR18
      TOPMAR25 TOPMAR26 TOPMAR27 TOPMAR33 TOPMAR34 TOPMAR36 TOPMAR65 TOPMAR85 TOPMAR86 TOPMAR87
      TOPMAR88 TOPMAR89`),
  },
  {
    id: 'lights',
    label: 'Lights',
    blurb:
      "Lit marks and the vessels that stand in for them. The flare's colour comes from the light's own colour attribute.",
    symbols: named('LIGHTS11 LIGHTS12 LIGHTS82 LIGHTS13 LIGHTS81 LITDEF11 LITFLT02 LITVES02'),
  },
  {
    id: 'dangers',
    label: 'Wrecks, rocks and obstructions',
    blurb:
      'The features a chart exists to show. Whether a wreck or rock draws as visible, awash or submerged is decided by its water-level attribute.',
    symbols: named(`
      OBSTRN01 UWTROC03 WRECKS01 WRECKS04 WRECKS05 DNGCIR01 OBSTRN03 UWTROC01 UWTROC04
      WATTUR01 AP:OVERSC01`),
  },
  {
    id: 'landmarks',
    label: 'Landmarks',
    blurb: 'What stands out ashore and serves for a bearing, and what grows there.',
    symbols: named(`
      BCNTOW01 LIGHTHOUSE01 LNDMRK18 LNDMRK19 SILBUI01 SILBUI11 TNKCON02 TNKCON12 TOWERS01 TOWERS02
      TOWERS03 TOWERS12 AP:MARSHES1 AP:VEGATN03 AP:VEGATN04`),
  },
  {
    id: 'signals',
    label: 'Signals and services',
    blurb: 'What can be heard, seen on a radar or called on the radio.',
    symbols: named('FOGSIG01 PILBOP02 RADRFL03 RETRFL02 RTPBCN02 SISTAT02'),
  },
  {
    id: 'harbours',
    label: 'Anchorages and harbour works',
    blurb: 'Where vessels lie, load and make fast.',
    symbols: named('ACHARE02 CRANES01 MORFAC03 MORFAC04 OFSPLF01'),
  },
  {
    id: 'lines',
    label: 'Cables and pipelines',
    blurb: 'Drawn along a line on the seabed, or around and within the area that holds them.',
    symbols: named('AP:CBLARE01 AP:PIPARE01 LC:CBLARE51 LC:CBLSUB06 LC:PIPSOL05 LC:PIPSOL06'),
  },
];

function named(names: string): LegendSymbol[] {
  return names
    .trim()
    .split(/\s+/)
    .map((name) => {
      const art = spriteSvg(name);
      if (art === null) throw new Error(`The chart has no symbol "${name}"`);
      const size = svgPixelSize(art);
      const plain = name.replace(/^\w\w:/, '');
      const label = LABELS[name];
      return {
        name,
        svg: art.replace(/^(<svg[^>]*?) width="[^"]*" height="[^"]*"/, '$1'),
        aspect: size ? size.w / size.h : 1,
        kind: name.startsWith('LC:') ? 'line' : 'point',
        classes: CLASSES[name] ?? [plain.slice(0, 6)],
        ...(label && { label }),
      };
    });
}
