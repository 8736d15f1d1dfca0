/*
 * Composes the glossary's pictures from named parts, each a shape in a box of 32 by 32 with y
 * growing downwards. Small helpers place what recurs, such as the foot, the mooring line and the
 * dashed circle, and the two exported tables combine them by symbol id. The order of parts is the
 * order of painting, so a later part covers an earlier one. Bridges are functions that take their
 * colours on each call, while the other pictures are built once on loading and share parts, so no
 * part should be changed in place.
 */
import {
  circle,
  coneDown,
  coneUp,
  drawn,
  ellipse,
  filled,
  type IconPart,
  INK,
  outlined,
  path,
  rect,
} from './icon-parts.ts';

/**
 * These values are also the keys by which `chartedInk` names a colour, so a paint from outside INK
 * would be listed there under its bare value. Black is spelled out below where a dash pattern has
 * to follow it or `outlined` requires a fill.
 */
const { red, green, yellow, blue, white, black, magenta } = INK;

/**
 * The dot reaches from y 27.5 to 30.5, which is why staffs, posts and mooring lines start at 27.5:
 * they touch its upper edge.
 */
const FOOT = filled('Position dot', circle(16, 29, 1.5));
/**
 * `y` is the upper end, so a smaller value gives a longer staff. It goes in before the hull or
 * pillar, which hides its lower part: a cardinal buoy's staff runs from 27.5 to 2, but only the
 * stretch above the pillar's top at 13.5 can show.
 */
const staffTo = (y: number) => drawn('Staff', path(`M16 27.5V${y}`), 0.8);
/**
 * `y` is where the post meets what it carries. A board from 4 with a height of 10 ends at 14,
 * hence `postTo(14)`; a ball centred on 8 with radius 4 ends at 12, hence `postTo(12)`. Move the
 * one and the other has to follow, or a gap opens.
 */
const postTo = (y: number) => drawn('Post', path(`M16 27.5V${y}`), 2);
/**
 * `y` is the lowest point of the hull: 20 for a can from 10 with a height of 10, 22 for a sphere
 * centred on 14 with radius 8. Two parts come back, to be spread at the start of a picture so that
 * the hull is painted after the line.
 */
const moored = (y: number, width = 1) => [
  FOOT,
  drawn('Mooring line', path(`M16 27.5V${y}`), width),
];

/**
 * `y` is the upper edge, and a band has to stay within the pillar, which spans 13.5 to 27.5. East
 * has bands at 13.5 to 16.5 and 24.5 to 27.5, and west fills exactly the 8 between them. The
 * outline follows the bands, which would otherwise cover its inner half. Cones are 5 high, so
 * those at 2 and 8 end at 7 and 13, clear of each other and of the pillar.
 */
type Band = readonly [y: number, height: number];

/** A pillar in black and yellow, with the two cones that say on which side to pass. */
const cardinal = (bands: readonly Band[], cones: readonly [string, string]): IconPart[] => [
  FOOT,
  staffTo(2),
  filled('Pillar', rect(12, 13.5, 8, 14), yellow),
  ...bands.map(([y, height]) => filled('Black band', rect(12, y, 8, height))),
  drawn('Pillar outline', rect(12, 13.5, 8, 14), 0.8),
  ...cones.map((cone) => filled('Topmark cone', cone)),
];

/**
 * The heights are centres. For `balls(2.2, 4, 9.5)` the upper ball spans 1.8 to 6.2 and the lower
 * 7.3 to 11.7, so they stay apart and above the pillar's top at 13.5.
 */
const balls = (r: number, ...heights: number[]) =>
  heights.map((y) => filled('Topmark ball', circle(16, y, r)));

/**
 * `y` is the centre. Sector and directional lights put it at 26, the point from which their rays
 * start. On the light vessel the mast ends at 10 and the dot reaches down to 10.5, so that no gap
 * shows.
 */
const light = (y: number, r = 2.5) => filled('Light dot', circle(16, y, r), magenta);
/**
 * Black shapes that share one name. In the pairs, cones are 12 high and start at 3 and 17, so the
 * upper ends at 15 and leaves a gap of 2; the way each cone points is all that tells the four
 * pairs apart.
 */
const topmark = (...shapes: string[]) => shapes.map((shape) => filled('Topmark', shape));

/**
 * Centred in the box and without a fill, so a figure beneath it stays visible. With radius 7 it
 * spans 9 to 23.
 */
const positionCircle = (r = 7) => drawn('Position circle', circle(16, 16, r), 0.6, black, '2,2');
/**
 * The circle comes last and is drawn over the figure. Several figures, the flagstaff among them,
 * stand on y 23, its lowest point.
 */
const landmark = (...figure: IconPart[]) => [...figure, positionCircle()];
/**
 * Radius 9 spans 7 to 25, for figures that reach further: the spire runs from 3 to 27 and crosses
 * the circle at both ends.
 */
const tallLandmark = (...figure: IconPart[]) => [...figure, positionCircle(9)];
/**
 * Ends at 11, where a head centred on 10 with radius 1.5 or 1.8 covers the tip. Figures with a
 * foot at 23 draw their own mast.
 */
const mast = (width = 1.2) => drawn('Mast', path('M16 22V11'), width);

/**
 * `deck` is the y of the roadway, and the piers run from there to 26 whatever its height. The
 * bascule lowers the deck to 16 for a leaf that rises from 15 to 4, and the lifting bridge to 18
 * for arrows between 6 and 16. Only the fixed structure is made here; callers add the moving parts
 * after it, in the second colour.
 */
const bridge = (colour: string, deck = 12): IconPart[] => [
  drawn('Deck', path(`M2 ${deck}H30`), 2, colour),
  drawn('Piers', path(`M7 ${deck}V26M25 ${deck}V26`), 1.5, colour),
];

/** Bridges take the colours of whoever shows them. */
export const BRIDGE_ICONS = {
  'bridge-fixed': (structure: string) => [
    ...bridge(structure),
    drawn('Arch', path('M7 24Q16 11 25 24'), 1.2, structure),
  ],
  'bridge-opening': (structure: string, moving: string) => [
    ...bridge(structure),
    drawn('Opening span', path('M7 24Q16 11 25 24'), 1.2, moving, '3,2'),
  ],
  'bridge-bascule': (structure: string, moving: string) => [
    ...bridge(structure, 16),
    drawn('Leaf', path('M9 15L23 4'), 2, moving),
    filled('Pivot', circle(9, 15, 1.8), moving),
  ],
  'bridge-swing': (structure: string, moving: string) => [
    ...bridge(structure),
    drawn('Pivot ring', circle(16, 12, 3), 1.2, moving),
    filled('Pivot', circle(16, 12, 1.2), moving),
  ],
  'bridge-lifting': (structure: string, moving: string) => [
    ...bridge(structure, 18),
    drawn(
      'Lift arrows',
      path('M12 16V6M9.5 9L12 6L14.5 9M20 16V6M17.5 9L20 6L22.5 9'),
      1.2,
      moving,
    ),
  ],
} satisfies Record<string, (structure: string, moving: string) => IconPart[]>;

/** The pictures of all other symbols, by the ids of the glossary. */
export const GLOSSARY_ICONS = {
  'buoy-can': [...moored(20, 1.2), outlined('Cylindrical hull', rect(9, 10, 14, 10), green, 1.2)],
  'buoy-nun': [...moored(20, 1.2), outlined('Conical hull', coneUp(9, 14, 11), red, 1.2)],
  'buoy-spar': [
    FOOT,
    drawn('Spar', path('M16 27.5V5'), 2.5),
    filled('Ball', circle(16, 4, 2), red),
  ],
  'buoy-pillar': [...moored(22), outlined('Pillar', rect(13, 9, 6, 13, 1), yellow)],
  'buoy-spherical': [
    ...moored(22),
    outlined('Spherical hull', circle(16, 14, 8), red),
    drawn('White band', path('M8 14H24'), 1.5, white),
  ],
  'buoy-barrel': [
    ...moored(21),
    outlined('Barrel hull', ellipse(16, 14, 9, 7), yellow),
    drawn('Centre line', path('M7 14H25'), 0.6),
  ],
  'buoy-super': [
    ...moored(23, 1.5),
    outlined('Wide hull', rect(6, 13, 20, 10, 2), red, 1),
    drawn('Mast', path('M16 13V7'), 1.2),
    outlined('Light', circle(16, 5, 2), yellow, 0.8),
  ],
  'buoy-cardinal-north': cardinal([[13.5, 5]], [coneUp(2), coneUp(8)]),
  'buoy-cardinal-south': cardinal([[22.5, 5]], [coneDown(2), coneDown(8)]),
  'buoy-cardinal-east': cardinal(
    [
      [13.5, 3],
      [24.5, 3],
    ],
    [coneUp(2), coneDown(8)],
  ),
  'buoy-cardinal-west': cardinal([[16.5, 8]], [coneDown(2), coneUp(8)]),
  'buoy-isolated-danger': [
    FOOT,
    staffTo(3),
    outlined('Pillar', rect(12, 13.5, 8, 14), black),
    filled('Red band', rect(12, 18.5, 8, 4), red),
    ...balls(2.2, 4, 9.5),
  ],
  'buoy-safe-water': [
    ...moored(24),
    drawn('Staff', path('M16 10V5'), 0.8),
    outlined('Spherical hull', circle(16, 17, 7), white),
    drawn('Red stripes', path('M13.5 10.6V23.4M18.5 10.6V23.4'), 2, red),
    filled('Topmark ball', circle(16, 4, 2.2), red),
  ],
  'buoy-special': [
    FOOT,
    staffTo(8),
    outlined('Hull', rect(10, 11.5, 12, 16, 2), yellow),
    drawn('Topmark cross', path('M12.5 2.5L19.5 9.5M19.5 2.5L12.5 9.5'), 1.5),
  ],
  'buoy-emergency-wreck': [
    FOOT,
    staffTo(8),
    outlined('Hull', rect(10, 11.5, 12, 16), blue),
    drawn('Yellow stripes', path('M14 12V27M18 12V27'), 2, yellow),
    drawn('Topmark cross', path('M16 1.5V10M12 5.5H20'), 2, yellow),
    drawn('Cross lines', path('M16 1.5V10M12 5.5H20'), 0.6),
  ],
  'mooring-buoy': [
    ...moored(21),
    outlined('Ring', circle(16, 14, 7), white, 1.5),
    filled('Eye', circle(16, 14, 3)),
  ],
  spm: [
    ...moored(22),
    drawn('Turntable', circle(16, 14, 8), 1.5),
    drawn('Arms', path('M8 14H24M16 6V22'), 1),
    filled('Hub', circle(16, 14, 2.5), yellow),
  ],
  'beacon-lateral-port': [FOOT, postTo(14), outlined('Board', rect(9, 4, 14, 10), green)],
  'beacon-lateral-stbd': [FOOT, postTo(14), outlined('Board', coneUp(3, 14, 11), red)],
  'beacon-cardinal': [FOOT, postTo(14), ...topmark(coneUp(3), coneUp(9))],
  'beacon-isolated-danger': [FOOT, postTo(13), ...balls(2.5, 5, 11)],
  'beacon-safe-water': [FOOT, postTo(12), filled('Topmark ball', circle(16, 8, 4), red)],
  'beacon-special': [
    FOOT,
    postTo(14),
    drawn('Topmark cross', path('M11 4L21 14M21 4L11 14'), 3, yellow),
    drawn('Cross lines', path('M11 4L21 14M21 4L11 14'), 1.2),
  ],
  'pile-post': [FOOT, drawn('Pile', path('M16 27.5V8'), 2.5), filled('Head', circle(16, 6, 2.5))],
  'daymark-triangle': [outlined('Board', coneUp(6, 20, 20), red, 1.5)],
  'daymark-square': [outlined('Board', rect(6, 6, 20, 20), green, 1.5)],
  'topmark-cone-up': topmark(coneUp(6, 16, 20)),
  'topmark-cone-down': topmark(coneDown(6, 16, 20)),
  'topmark-sphere': topmark(circle(16, 16, 9)),
  'topmark-2-cones-up': topmark(coneUp(3, 14, 12), coneUp(17, 14, 12)),
  'topmark-2-cones-down': topmark(coneDown(3, 14, 12), coneDown(17, 14, 12)),
  'topmark-2-cones-base': topmark(coneUp(3, 14, 12), coneDown(17, 14, 12)),
  'topmark-2-cones-point': topmark(coneDown(3, 14, 12), coneUp(17, 14, 12)),
  'topmark-2-spheres': topmark(circle(16, 9, 6), circle(16, 23, 6)),
  'topmark-diamond': topmark(path('M16 3L26 16L16 29L6 16Z')),
  'topmark-x-shape': [drawn('Topmark', path('M6 6L26 26M26 6L6 26'), 3)],
  'light-major': [
    light(16),
    filled('Flare', path('M17.5 17.5L21 28A4.5 4.5 0 0 0 28 21Z'), magenta),
  ],
  'light-minor': [
    light(16, 2),
    filled('Flare', path('M17 17L19.5 24.5A3 3 0 0 0 24.5 19.5Z'), magenta),
  ],
  'light-sector': [
    light(26),
    drawn('Sector boundary rays', path('M16 26L5 6M16 26L27 6'), 0.8, magenta),
    drawn('Sector arc', path('M5 6A22.8 22.8 0 0 1 27 6'), 1.2, magenta),
  ],
  'light-directional': [
    light(26),
    drawn('Beam', path('M16 26L13.5 3M16 26L18.5 3'), 0.8, magenta),
    drawn('Beam arc', path('M13.5 3A23 23 0 0 1 18.5 3'), 1.2, magenta),
  ],
  'light-aero': [
    light(16),
    filled('Flare', path('M14.2 14L12.8 4A3.2 3.2 0 0 1 19.2 4L17.8 14Z'), magenta),
    drawn('Range ring', circle(16, 16, 9), 0.7, magenta, '4,2,1.5,2'),
  ],
  'light-vessel': [
    FOOT,
    outlined('Hull', path('M4 18H28L24 25H8Z'), red, 1),
    drawn('Waterline', path('M3 26.5Q8 24.5 13 26.5T29 26.5'), 0.8),
    drawn('Mast', path('M16 18V10'), 1.2),
    light(8),
    { ...filled('Flare', path('M14.5 6L16 1L17.5 6Z'), magenta), opacity: 0.7 },
  ],
  'light-float': [
    ...moored(24),
    outlined('Float', ellipse(16, 20, 10, 4), yellow, 1),
    drawn('Mast', path('M16 16V9'), 1.2),
    light(7),
  ],
  'fog-signal': [
    filled('Horn', path('M1 14H4L9 10V22L4 18H1Z'), magenta),
    drawn(
      'Sound arcs',
      path(
        'M13.2 11.8A6 6 0 0 1 13.2 20.2M16.1 8.9A10 10 0 0 1 16.1 23.1M18.9 6.1A14 14 0 0 1 18.9 34',
      ),
      1.2,
      magenta,
    ),
  ],
  'radar-transponder': [
    light(24),
    drawn(
      'Signal rings',
      path('M10 24A6 6 0 0 1 22 24M6 24A10 10 0 0 1 26 24M2 24A14 14 0 0 1 30 24'),
      1,
      magenta,
      '3,2',
    ),
  ],
  'wreck-visible': [
    FOOT,
    drawn('Hull', path('M4 18H28Q25 26 16 26T4 18Z'), 1.2),
    drawn('Masts', path('M11 18V7M21 18V7M11 10H21'), 1),
  ],
  'wreck-submerged': [
    drawn('Danger perimeter', circle(16, 16, 11), 0.8, black, '1.5,2'),
    drawn('Hull waterline', path('M8.5 17H23.5Q21.5 22 16 22T8.5 17Z'), 1.2),
    drawn('Mast lines', path('M13 17V11M19 17V11'), 1),
  ],
  'wreck-dangerous': [
    drawn('Danger circle', circle(16, 16, 10), 1.5),
    drawn('Cross', path('M16 10V22M10 16H22'), 1.5),
  ],
  'rock-awash': [drawn('Cross', path('M16 7V25M7 16H25'), 2)],
  'rock-underwater': [
    drawn('Cross', path('M16 6V26M6 16H26'), 1.5),
    drawn('Diagonal cross', path('M10 10L22 22M22 10L10 22'), 1.2),
  ],
  'rock-covers-uncovers': [
    drawn('Cross', path('M16 7V25M7 16H25'), 1.8),
    drawn('Danger circle', circle(16, 16, 10), 0.8, black, '2,2'),
  ],
  obstruction: [
    drawn('Cross', path('M16 8V24M8 16H24'), 1.8),
    drawn('Danger circle', circle(16, 16, 10), 0.8, black, '2,2'),
  ],
  'landmark-spire': tallLandmark(
    filled('Spire', path('M16 3L19 11H13Z')),
    filled('Nave', rect(12, 11, 8, 16)),
  ),
  'landmark-tower': tallLandmark(
    filled('Tower', path('M13 8H19L21 26H11Z')),
    drawn('Cap', path('M11 7H21'), 1.5),
  ),
  'landmark-chimney': tallLandmark(
    filled('Chimney', rect(14, 7, 4, 20)),
    drawn('Smoke', path('M16 6Q18 3 21 4T25 2'), 1),
  ),
  'landmark-flagstaff': landmark(
    drawn('Pole', path('M14 23V8'), 1.2),
    filled('Flag', path('M14 8L22 11L14 14Z'), red),
  ),
  'landmark-monument': landmark(
    filled('Obelisk', path('M16 7L18.5 21H13.5Z')),
    filled('Base', rect(11, 21, 10, 2)),
  ),
  'landmark-windmill': landmark(
    filled('Tower', path('M14.5 14H17.5L19 23H13Z')),
    drawn('Vanes', path('M11 8L21 18M21 8L11 18'), 1.2),
    filled('Hub', circle(16, 13, 1.5)),
  ),
  'landmark-wind-turbine': landmark(
    drawn('Tower', path('M16 23V13'), 1.2),
    drawn('Blades', path('M16 13V6M16 13L22 17M16 13L10 17'), 1.2),
    filled('Hub', circle(16, 13, 1.2)),
  ),
  'landmark-dome': landmark(
    filled('Block', rect(11, 16, 10, 6)),
    filled('Dome', path('M11.5 16A4.5 4.5 0 0 1 20.5 16Z')),
  ),
  'landmark-radar-scanner': landmark(mast(), drawn('Scanner', path('M10 13L16 9L22 13'), 1.5)),
  'landmark-dish-aerial': landmark(
    drawn('Mast', path('M16 23V15'), 1.2),
    filled('Dish', path('M10 9A6 6 0 0 0 22 9Z')),
  ),
  'landmark-water-tower': landmark(
    filled('Tank', rect(11, 9, 10, 6, 1)),
    drawn('Frame', path('M12 15L11 23M20 15L21 23M11.5 19H20.5'), 1),
  ),
  'landmark-radio-tv-mast': landmark(
    mast(),
    drawn('Cross-arms', path('M11 19H21M12.5 16H19.5M14 13H18'), 1),
    filled('Head', circle(16, 10, 1.5)),
  ),
  'landmark-cross': landmark(drawn('Cross', path('M16 23V9M12 12.5H20'), 2)),
  'landmark-mast': landmark(mast(2), filled('Head', circle(16, 10, 1.8))),
  'landmark-silo': landmark(filled('Silo', path('M10 25V12A6 5 0 0 1 22 12V25Z'))),
  'offshore-platform': [
    FOOT,
    drawn('Deck', rect(8, 8, 16, 16), 1.2),
    drawn('Braces', path('M8 8L24 24M24 8L8 24'), 1),
    filled('Centre', circle(16, 16, 3)),
  ],
  crane: [
    FOOT,
    filled('Foundation', rect(9, 24, 8, 3)),
    drawn('Tower', path('M13 24V7'), 2),
    drawn('Jib', path('M13 7L27 4'), 1.5),
    drawn('Stay', path('M13 14L27 4'), 0.8, black, '2,1'),
  ],
  anchor: [
    drawn('Ring', circle(16, 6, 2.5), 1.5, magenta),
    drawn('Shank', path('M16 8.5V26'), 1.5, magenta),
    drawn('Stock', path('M11 12H21'), 1.5, magenta),
    drawn('Arms', path('M6 18Q7 26 16 26T26 18'), 1.5, magenta),
  ],
  'pilot-station': [
    drawn('Circle', circle(16, 16, 10), 1.5, magenta),
    drawn('Letter P', path('M13 22V10H17A3.5 3.5 0 0 1 17 17H13'), 1.5, magenta),
  ],
  'signal-station': [
    drawn('Mast', path('M10 27V5'), 1.5),
    outlined('Upper flag', rect(10.8, 5, 12, 7), magenta),
    outlined('Lower flag', rect(10.8, 14, 12, 7), yellow),
  ],
  'coastguard-station': [
    drawn('Circle', circle(16, 16, 10), 1.5, magenta),
    drawn(
      'Letters CG',
      path('M15 13.5A3.2 3.8 0 1 0 15 18.5M23 13.5A3.2 3.8 0 1 0 23 18.5V16.3H20.8'),
      1.2,
      magenta,
    ),
  ],
  'recommended-track': [
    drawn('Track', path('M2 16H28'), 1.5, magenta),
    drawn('Arrowhead', path('M23 11L29 16L23 21'), 1.5, magenta),
  ],
  'ferry-route': [
    drawn('Route', path('M2 16H28'), 1.5, magenta, '4,3'),
    drawn('Arrowhead', path('M23 11L29 16L23 21'), 1.5, magenta),
  ],
} satisfies Record<string, readonly IconPart[]>;
