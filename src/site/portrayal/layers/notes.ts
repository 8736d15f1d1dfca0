/*
 * Builds the symbol layers for place names, for the notes along dredged channels and for the notes
 * under bridges. Little is decided here: the builders assemble style expressions, and the renderer
 * works these out for each feature from the fields of the tiles. Units and colour table are fixed
 * when a layer is built, so a change of either needs new layers. The small helpers at the end
 * guard against absent fields, and the longer texts are put together from them.
 */
import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { FEET_PER_METRE, type HeightUnits } from '../expressions/light-notation.ts';
import { type FeatureLayer, featureLayer } from '../style/chart-style.ts';
import { zoomRamp } from '../style/zoom-ramp.ts';
import {
  haloRoleColours,
  inkColours,
  type LabelColourRole,
  type LabelColours,
} from './label-colours.ts';
import { AREA_NAME_HALO_WIDTH, AREA_NAME_LABEL_PRIORITY } from './labels.ts';
import { type RankedSizes, rankedSizeRamp } from './name-ranks.ts';

/**
 * Both numbers go only into the metadata of the layers; they do not change the order in which the
 * renderer places the labels of one layer.
 */
export const DREDGE_NOTE_PRIORITY = 300;
export const BRIDGE_NOTE_PRIORITY = 320;

interface PlaceNames {
  id: string;
  classes: readonly string[];
  font: string;
  role: LabelColourRole;
  letterSpacing: number;
  /** By tier. */
  sizes: readonly RankedSizes[];
}

/**
 * Each row of sizes pairs a zoom with ten sizes, one for each tier. At zoom 3 the waters have
 * sizes for the first two tiers alone and the lands for the third alone; more tiers get a size
 * further in.
 */
const PLACE_NAMES: readonly PlaceNames[] = [
  {
    id: 'zavo-placename-water',
    classes: ['SEAARE', 'LAKARE', 'RIVERS', 'CANALS', 'PRDARE'],
    font: 'Open Sans Italic',
    role: 'WATER_DEEP',
    letterSpacing: 0.05,
    sizes: [
      [3, [14, 9, 0, 0, 0, 0, 0, 0, 0, 0]],
      [5, [16, 13, 9, 0, 0, 0, 0, 0, 0, 0]],
      [7, [14, 14, 12, 9, 0, 0, 0, 0, 0, 0]],
      [9, [12, 13, 14, 11, 10, 9, 0, 9, 9, 9]],
      [11, [10, 12, 13, 12, 10, 9, 9, 11, 11, 9]],
      [13, [9, 11, 12, 11, 10, 10, 10, 11, 11, 10]],
      [16, [9, 10, 11, 10, 9, 9, 9, 10, 10, 9]],
    ],
  },
  {
    id: 'zavo-placename-land',
    classes: ['LNDRGN', 'LNDARE', 'BUAARE', 'AIRARE'],
    font: 'Open Sans Regular',
    role: 'LAND_REGION',
    letterSpacing: 0.02,
    sizes: [
      [3, [0, 0, 11, 0, 0, 0, 0, 0, 0, 0]],
      [5, [0, 0, 13, 0, 0, 0, 0, 0, 0, 0]],
      [7, [0, 0, 13, 9, 9, 0, 0, 0, 0, 0]],
      [9, [0, 0, 12, 12, 11, 0, 0, 0, 0, 0]],
      [11, [0, 0, 11, 12, 11, 9, 9, 0, 0, 9]],
      [13, [0, 0, 10, 11, 10, 11, 10, 10, 10, 10]],
      [16, [0, 0, 10, 10, 9, 10, 9, 9, 9, 9]],
    ],
  },
];

/** The names of waters and lands that the tiles have chosen for each zoom. */
export function buildPlaceNameLayers(
  sourceId: string,
  table: ColourTableName = 'DAY',
): FeatureLayer[] {
  // A name passes the filter from its min_z to its max_z, both included. Without max_z it passes
  // up to zoom 14 and is gone from 15 on. Lower sort keys are placed first, so a name without a
  // rank comes after the ranked ones and is the first to lose its room.
  return PLACE_NAMES.map(({ id, classes, font, role, letterSpacing, sizes }) => {
    const { text, halo } = haloRoleColours(role, table);
    return featureLayer({
      id,
      type: 'symbol',
      source: sourceId,
      'source-layer': 'PLACENAME',
      minzoom: 3,
      filter: [
        'all',
        ['in', ['get', 'cls'], ['literal', [...classes]]],
        ['<=', number('min_z', 0), ['zoom']],
        ['>=', number('max_z', 14), ['zoom']],
      ],
      layout: {
        'text-field': textOf('name'),
        'text-font': [font],
        'text-size': rankedSizeRamp(number('tier', 9), sizes),
        'text-letter-spacing': letterSpacing,
        'text-max-width': 9,
        'text-padding': 4,
        ...IF_THERE_IS_ROOM,
        'text-variable-anchor': ['center', 'top', 'bottom', 'left', 'right'],
        'text-radial-offset': 0.3,
        'text-justify': 'auto',
        'symbol-sort-key': number('rank', 9_999_999),
      },
      paint: {
        'text-color': text,
        'text-halo-color': halo,
        'text-halo-width': AREA_NAME_HALO_WIDTH,
        'text-opacity': zoomRamp([3, 0.55], [9, 0.5], [12, 0.4], [16, 0.3]),
      },
      metadata: { 'zavo:placename': true, 'zavo:labelPriority': AREA_NAME_LABEL_PRIORITY },
    });
  });
}

/**
 * NOTE_LAYOUT spreads this while the module loads, so it has to stand above it. The place names
 * use it only when their builder is called.
 */
const IF_THERE_IS_ROOM = {
  'text-allow-overlap': false,
  'text-ignore-placement': false,
  'text-optional': true,
} as const;

/** The lettering of notes; a note is broken where the tiles say, not by its width. */
const NOTE_LAYOUT = {
  'text-font': ['Open Sans Regular'],
  'text-transform': 'uppercase',
  'text-letter-spacing': 0.08,
  'text-line-height': 1.2,
  'text-max-width': 512,
  'text-padding': 3,
  ...IF_THERE_IS_ROOM,
} as const;

function notePaint({ text, halo }: LabelColours) {
  return { 'text-color': text, 'text-halo-color': halo, 'text-halo-width': 1 };
}

const NOTE_MIN_ZOOM = 13;
/** From this zoom on, a note also says which place its channel serves. */
const DREDGE_NOTE_FULL_ZOOM = 16;
/** The tiles give the sizes of notes at this zoom; from there they keep their size on the ground. */
const NOTE_SIZE_REFERENCE_ZOOM = 15;

/** What depth a dredged channel is kept at, written along it. */
export function buildDredgeNoteLayers(
  sourceId: string,
  table: ColourTableName = 'DAY',
  units: HeightUnits = 'meters',
): FeatureLayer[] {
  const rank = ['to-number', ['get', 'rank'], -1] satisfies ExpressionSpecification;
  return [
    featureLayer({
      id: 'zavo-dredge-note-label',
      type: 'symbol',
      source: sourceId,
      'source-layer': 'DRGNOTE',
      minzoom: NOTE_MIN_ZOOM,
      layout: {
        ...NOTE_LAYOUT,
        'text-field': dredgeNoteText(units),
        'text-size': dredgeNoteTextSize(),
        'text-rotate': number('rotate', 0),
        'text-rotation-alignment': 'map',
        'symbol-sort-key': [
          'case',
          ['>=', rank, 0],
          rank,
          ['*', 1000, ['to-number', ['get', 'depth_m'], 99]],
        ],
      },
      paint: notePaint(inkColours('DEPMD', table)),
      metadata: { 'zavo:dredgeNote': true, 'zavo:labelPriority': DREDGE_NOTE_PRIORITY },
    }),
  ];
}

/** A depth of the tiles in capitals, such as "4.5 M". */
export function noteDepthText(field: string, units: HeightUnits): ExpressionSpecification {
  // Feet are converted and rounded to whole numbers, so 4.5 m becomes "15 FT", while metres are
  // written just as the tiles give them.
  return units === 'feet'
    ? ['concat', feet(['to-number', ['get', field], 0]), ' FT']
    : ['concat', textOf(field), ' M'];
}

function dredgeNoteText(units: HeightUnits): ExpressionSpecification {
  // Widths come from the tiles in both units and are not converted, unlike the depths.
  const [width, unit] = units === 'feet' ? ['width_ft', ' FT'] : ['width_m', ' M'];
  // Each optional part brings its own leading blanks, so an absent part leaves no gap. With a
  // depth_m of 4.5 and a width_m of 60 alone, the text is "4.5 M  FOR A WIDTH OF 60 M".
  const depth: ExpressionSpecification = [
    'concat',
    noteDepthText('depth_m', units),
    when(isAboveZero('qual_m'), '  ', noteDepthText('qual_m', units), ' ', textOf('qual_part')),
    when(isAboveZero(width), '  FOR A WIDTH OF ', textOf(width), unit),
    when(['!=', textOf('date'), ''], '  ', textOf('date')),
    when(['==', ['get', 'unmaintained'], true], '  NOT MAINTAINED'),
  ];
  // Coalesce passes over null alone: the name steps in for an absent designation, not for an empty
  // one.
  const designation: ExpressionSpecification = [
    'to-string',
    ['coalesce', ['get', 'designation'], ['get', 'name'], ''],
  ];
  // The tiles choose what stands between two parts, so that they decide on the line breaks;
  // without a choice the next part starts a new line.
  const separator = (field: string): ExpressionSpecification => [
    'to-string',
    ['coalesce', ['get', field], '\n'],
  ];
  const designated = (separatorField: string): ExpressionSpecification => [
    'concat',
    when(['!=', designation, ''], designation, separator(separatorField)),
    depth,
  ];
  const full: ExpressionSpecification = [
    'concat',
    when(['!=', textOf('place'), ''], textOf('place'), separator('sep_fp')),
    designated('sep_ft'),
  ];
  // The renderer takes the zoom only as the input of an outermost step or interpolate. That is why
  // both texts are built whole and chosen between here, and not by a condition on the zoom inside
  // one text.
  return ['step', ['zoom'], designated('sep_s'), DREDGE_NOTE_FULL_ZOOM, full];
}

const NOTE_SIZE_ZOOMS = [12, 13, 14, 15, 16, 17, 18, 19, 20];
const SMALLEST_NOTE = 1;
const LARGEST_NOTE = 64;

function dredgeNoteTextSize(): ExpressionSpecification {
  // A size doubles with each zoom level, as the ground does on the screen. A size of 8 gives 2 at
  // zoom 13, 8 at zoom 15 and 64 at zoom 18; at 19 it would be 128 and is held at 64. The field
  // changes at the zoom where the longer text takes over, since that text has a size of its own.
  // An absent size counts as 0 and takes the fallback.
  const stops = NOTE_SIZE_ZOOMS.flatMap((zoom) => {
    const size = ['to-number', ['get', zoom < DREDGE_NOTE_FULL_ZOOM ? 'size_s' : 'size_f'], 0];
    const onGround = ['*', size, 2 ** (zoom - NOTE_SIZE_REFERENCE_ZOOM)];
    const bounded = ['max', SMALLEST_NOTE, ['min', LARGEST_NOTE, onGround]];
    return [zoom, ['case', ['>', size, 0], bounded, noteFallbackSize(zoom)]];
  });
  // Base 2 makes the curve between two stops follow the same doubling; a linear one would let the
  // text drift against the ground between whole zooms.
  return ['interpolate', ['exponential', 2], ['zoom'], ...stops] as ExpressionSpecification;
}

/** For a note whose tiles give no size. */
function noteFallbackSize(zoom: number): number {
  // Rises evenly from 10.5 at zoom 13 to 13 at zoom 16, with about 11.3 at zoom 14, and stays
  // level outside that range.
  return 10.5 + (2.5 * (Math.min(Math.max(zoom, 13), 16) - 13)) / 3;
}

/**
 * The keys are strings, and a match compares without converting, so the category has to go through
 * textOf first. An unlisted category reads "BRIDGE".
 */
const BRIDGE_NOTE_CATEGORY_WORDS: Readonly<Record<string, string>> = {
  1: 'FIXED BRIDGE',
  2: 'OPENING BRIDGE',
  3: 'SWING BRIDGE',
  4: 'VERT LIFT BRIDGE',
  5: 'BASCULE BRIDGE',
  6: 'PONTOON BRIDGE',
  7: 'DRAW BRIDGE',
  8: 'TRANSPORTER BRIDGE',
  9: 'FOOTBRIDGE',
  10: 'VIADUCT',
  11: 'AQUEDUCT',
  12: 'SUSPENSION BRIDGE',
};

/** What fits under a bridge. */
export function buildBridgeNoteLayers(
  sourceId: string,
  table: ColourTableName = 'DAY',
  units: HeightUnits = 'meters',
): FeatureLayer[] {
  // The ramp below has two stops and stays level beyond them: a size of 10 is 10 up to zoom 15,
  // about 14.1 at 15.5, and 20 from zoom 16 on.
  const size = number(units === 'feet' ? 'size_ft' : 'size_m', 4);
  return [
    featureLayer({
      id: 'zavo-bridge-note-label',
      type: 'symbol',
      source: sourceId,
      'source-layer': 'BRGNOTE',
      minzoom: NOTE_MIN_ZOOM,
      layout: {
        ...NOTE_LAYOUT,
        'text-field': bridgeNoteText(units),
        'text-size': [
          'interpolate',
          ['exponential', 2],
          ['zoom'],
          NOTE_SIZE_REFERENCE_ZOOM,
          size,
          NOTE_SIZE_REFERENCE_ZOOM + 1,
          ['*', 2, size],
        ],
        'text-anchor': 'center',
      },
      paint: notePaint(inkColours('LANDA', table)),
      metadata: { 'zavo:bridgeNote': true, 'zavo:labelPriority': BRIDGE_NOTE_PRIORITY },
    }),
  ];
}

/** The tiles ask for less of the note (a higher rung) where there is less room. */
function bridgeNoteText(units: HeightUnits): ExpressionSpecification {
  // Yields one line with a line break in front, or nothing. The line appears only where the tiles
  // say outright that there is no conflict; an absent flag hides it too. Metres keep one decimal:
  // 12.34 is multiplied to 123.4, rounded to 123 and shown as "12.3 M".
  const clearance = (field: string, lead: string, trail = '') => {
    const metres: ExpressionSpecification = ['to-number', ['get', field], 0];
    return when(
      ['all', ['==', ['get', 'conflict'], false], ['!=', textOf(field), '']],
      `\n${lead} `,
      units === 'feet' ? feet(metres) : ['/', ['round', ['*', metres, 10]], 10],
      units === 'feet' ? ' FT' : ' M',
      trail,
    );
  };
  const name: ExpressionSpecification = ['upcase', textOf('name')];
  const firstBlank: ExpressionSpecification = ['index-of', ' ', name];
  // "OLD MILL BRIDGE" has its first blank at 3 and gives "OLD". A name without a blank yields -1
  // and stays whole.
  const firstWord: ExpressionSpecification = [
    'case',
    ['>', firstBlank, 0],
    ['slice', name, 0, firstBlank],
    name,
  ];
  const [vertical, all, kind] = ['vertical', 'all', 'kind'].map(
    (variable): ExpressionSpecification => ['var', variable],
  ) as [ExpressionSpecification, ExpressionSpecification, ExpressionSpecification];
  // No break is written between the kind and the clearances, because each clearance starts with
  // its own.
  const named = (words: ExpressionSpecification): ExpressionSpecification => [
    'concat',
    when(['!=', name, ''], words, '\n'),
    kind,
    all,
  ];
  const [first, ...others] = Object.entries(BRIDGE_NOTE_CATEGORY_WORDS);
  // The bindings of one let cannot see each other, so "all", which uses "vertical", needs a second
  // let inside the first. Rung 0 shows everything, 1 shortens the name to its first word, 2 drops
  // it, 3 leaves the clearances and 4 the vertical ones. The last two begin with a clearance, and
  // the slice takes off its leading line break.
  return [
    'let',
    'vertical',
    [
      'concat',
      clearance('verclr_m', 'VERT CL'),
      clearance('verccl_m', 'VERT CL', ' DOWN'),
      clearance('vercop_m', 'VERT CL', ' UP'),
    ],
    'kind',
    ['match', textOf('cat'), ...first!, ...others.flat(), 'BRIDGE'],
    [
      'let',
      'all',
      [
        'concat',
        clearance('horclr_m', 'HOR CL'),
        vertical,
        clearance('cable_m', 'OVHD PWR CAB AUTH CL'),
      ],
      [
        'step',
        number('rung', 0),
        named(name),
        1,
        named(firstWord),
        2,
        ['concat', kind, all],
        3,
        ['slice', all, 1],
        4,
        ['slice', vertical, 1],
      ],
    ],
  ];
}

/**
 * The inner coalesce is needed: to-number turns null into 0 and would not reach its fallback for
 * an absent field. The outer fallback serves text that is no number.
 */
function number(field: string, missing: number): ExpressionSpecification {
  return ['to-number', ['coalesce', ['get', field], missing], missing];
}

/**
 * An absent field becomes an empty string, which is what the comparisons with '' rely on.
 */
function textOf(field: string): ExpressionSpecification {
  return ['to-string', ['get', field]];
}

function isAboveZero(field: string): ExpressionSpecification {
  return ['>', ['to-number', ['get', field], -1], 0];
}

function feet(metres: ExpressionSpecification): ExpressionSpecification {
  return ['round', ['*', metres, FEET_PER_METRE]];
}

/**
 * Gives the joined parts or an empty string, so it can stand inside any concat, and separators
 * passed as parts vanish together with the text they belong to.
 */
function when(
  condition: ExpressionSpecification,
  ...parts: readonly (string | ExpressionSpecification)[]
): ExpressionSpecification {
  return ['case', condition, ['concat', ...parts], ''];
}
