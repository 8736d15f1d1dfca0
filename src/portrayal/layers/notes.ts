import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { HeightUnits } from '../aids/light-notation.ts';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { type FeatureLayer, featureLayer } from '../language/feature-layer.ts';
import { inkColours, type LabelColours, roleColours } from './label-colours.ts';
import {
  BRIDGE_NOTE_PRIORITY,
  DREDGE_NOTE_PRIORITY,
  FAR_BRIDGE_NOTE_PRIORITY,
} from './label-priorities.ts';
import { numberOf, textOf, textWhen, wholeFeet } from './text-pieces.ts';

/** The lettering of notes; a note is broken where the tiles say, not by its width. */
const NOTE_LAYOUT = {
  'text-font': ['Open Sans Regular'],
  'text-transform': 'uppercase',
  'text-letter-spacing': 0.08,
  'text-line-height': 1.2,
  'text-max-width': 512,
  'text-padding': 3,
  'text-allow-overlap': false,
  'text-ignore-placement': false,
  'text-optional': true,
} as const;

function notePaint({ text, halo }: LabelColours) {
  return { 'text-color': text, 'text-halo-color': halo, 'text-halo-width': 1 };
}

/** Which side of a note touches the bridge, and how far off it stands in ems: nearer places first. */
const besideBridge = (distances: readonly number[]) =>
  distances.flatMap((away): (string | number[])[] => [
    ...['top', [0, away], 'bottom', [0, -away], 'left', [away, 0], 'right', [-away, 0]],
    ...['top-left', [away, away], 'top-right', [-away, away]],
    ...['bottom-left', [away, -away], 'bottom-right', [-away, -away]],
  ]);
/** Farther off it would seem to belong to open water, or to the bridge of another channel. */
const BESIDE_BRIDGE = besideBridge([0.6, 1.2, 2, 3, 4, 5, 6, 7]);
const CLOSE_TO_BRIDGE = besideBridge([0.6, 1.2, 2]);

const NOTE_MIN_ZOOM = 13;
/** Before there is room for its whole note, a bridge says how high a mast may be. */
const BRIDGE_HEIGHTS_FROM = 11;
const BRIDGE_NOTE_FROM = 14;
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
        'text-rotate': numberOf('rotate', 0),
        'text-rotation-alignment': 'map',
        'symbol-sort-key': [
          'case',
          ['>=', rank, 0],
          rank,
          ['*', 1000, ['to-number', ['get', 'depth_m'], 99]],
        ],
      },
      // Dredged water is light at dusk.
      paint: notePaint(
        table === 'DUSK' ? roleColours('NAV_BLUE', table) : inkColours('DEPMD', table),
      ),
      metadata: {
        'zavo:part': 'label',
        'zavo:dredgeNote': true,
        'zavo:labelPriority': DREDGE_NOTE_PRIORITY,
      },
    }),
  ];
}

/** A depth of the tiles in capitals, such as "4.5 M". */
export function noteDepthText(field: string, units: HeightUnits): ExpressionSpecification {
  return units === 'feet'
    ? ['concat', wholeFeet(['to-number', ['get', field], 0]), ' FT']
    : ['concat', textOf(field), ' M'];
}

function dredgeNoteText(units: HeightUnits): ExpressionSpecification {
  const [width, unit] = units === 'feet' ? ['width_ft', ' FT'] : ['width_m', ' M'];
  const depth: ExpressionSpecification = [
    'concat',
    noteDepthText('depth_m', units),
    textWhen(isAboveZero('qual_m'), '  ', noteDepthText('qual_m', units), ' ', textOf('qual_part')),
    textWhen(isAboveZero(width), '  FOR A WIDTH OF ', textOf(width), unit),
    textWhen(['!=', textOf('date'), ''], '  ', textOf('date')),
    textWhen(['==', ['get', 'unmaintained'], true], '  NOT MAINTAINED'),
  ];
  const designation: ExpressionSpecification = [
    'to-string',
    ['coalesce', ['get', 'designation'], ['get', 'name'], ''],
  ];
  const separator = (field: string): ExpressionSpecification => [
    'to-string',
    ['coalesce', ['get', field], '\n'],
  ];
  const designated = (separatorField: string): ExpressionSpecification => [
    'concat',
    textWhen(['!=', designation, ''], designation, separator(separatorField)),
    depth,
  ];
  const full: ExpressionSpecification = [
    'concat',
    textWhen(['!=', textOf('place'), ''], textOf('place'), separator('sep_fp')),
    designated('sep_ft'),
  ];
  return ['step', ['zoom'], designated('sep_s'), DREDGE_NOTE_FULL_ZOOM, full];
}

const NOTE_SIZE_ZOOMS = [12, 13, 14, 15, 16, 17, 18, 19, 20];
const SMALLEST_NOTE = 1;
const LARGEST_NOTE = 64;

function dredgeNoteTextSize(): ExpressionSpecification {
  const stops = NOTE_SIZE_ZOOMS.flatMap((zoom) => {
    const size = ['to-number', ['get', zoom < DREDGE_NOTE_FULL_ZOOM ? 'size_s' : 'size_f'], 0];
    const onGround = ['*', size, 2 ** (zoom - NOTE_SIZE_REFERENCE_ZOOM)];
    const bounded = ['max', SMALLEST_NOTE, ['min', LARGEST_NOTE, onGround]];
    return [zoom, ['case', ['>', size, 0], bounded, noteFallbackSize(zoom)]];
  });
  return ['interpolate', ['exponential', 2], ['zoom'], ...stops] as ExpressionSpecification;
}

/** For a note whose tiles give no size. */
function noteFallbackSize(zoom: number): number {
  return 10.5 + (2.5 * (Math.min(Math.max(zoom, 13), 16) - 13)) / 3;
}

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

/** The notes on what fits under a bridge. */
export function buildBridgeNoteLayers(
  sourceId: string,
  table: ColourTableName = 'DAY',
  units: HeightUnits = 'meters',
): FeatureLayer[] {
  const size = numberOf(units === 'feet' ? 'size_ft' : 'size_m', 4);
  const layer = (
    id: string,
    priority: number,
    zooms: { minzoom: number; maxzoom?: number },
    layout = {},
  ) =>
    featureLayer({
      id,
      type: 'symbol',
      source: sourceId,
      'source-layer': 'BRGNOTE',
      ...zooms,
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
        'text-variable-anchor-offset': BESIDE_BRIDGE,
        // Without a free place the note takes the first: its figure decides whether a mast passes.
        'text-allow-overlap': true,
        'text-justify': 'auto',
        'text-font': ['Open Sans Semibold'],
        // The lowest bridge first, also where several charts meet.
        'symbol-sort-key': ['min', numberOf('verclr_m', 999), numberOf('verccl_m', 999)],
        ...layout,
      },
      paint: { ...notePaint(inkColours('CHWHT', table)), 'text-halo-width': 1.6 },
      metadata: {
        'zavo:part': 'label',
        'zavo:bridgeNote': true,
        'zavo:labelPriority': priority,
      },
    });
  return [
    layer('zavo-bridge-note-label', BRIDGE_NOTE_PRIORITY, { minzoom: NOTE_MIN_ZOOM }),
    layer(
      'zavo-bridge-note-label-afar',
      FAR_BRIDGE_NOTE_PRIORITY,
      { minzoom: BRIDGE_HEIGHTS_FROM, maxzoom: NOTE_MIN_ZOOM },
      // Of bridges that lie close together, one is told of.
      { 'text-variable-anchor-offset': CLOSE_TO_BRIDGE, 'text-allow-overlap': false },
    ),
  ];
}

/** The tiles ask for less of the note (a higher rung) where there is less room. */
function bridgeNoteText(units: HeightUnits): ExpressionSpecification {
  const clearance = (field: string, lead: string, trail = '') => {
    const metres: ExpressionSpecification = ['to-number', ['get', field], 0];
    return textWhen(
      ['all', ['==', ['get', 'conflict'], false], ['!=', textOf(field), '']],
      `\n${lead} `,
      units === 'feet' ? wholeFeet(metres) : ['/', ['round', ['*', metres, 10]], 10],
      units === 'feet' ? ' FT' : ' M',
      trail,
    );
  };
  const name: ExpressionSpecification = ['upcase', textOf('name')];
  const firstBlank: ExpressionSpecification = ['index-of', ' ', name];
  const firstWord: ExpressionSpecification = [
    'case',
    ['>', firstBlank, 0],
    ['slice', name, 0, firstBlank],
    name,
  ];
  const [vertical, all, kind] = ['vertical', 'all', 'kind'].map(
    (variable): ExpressionSpecification => ['var', variable],
  ) as [ExpressionSpecification, ExpressionSpecification, ExpressionSpecification];
  const named = (words: ExpressionSpecification): ExpressionSpecification => [
    'concat',
    textWhen(['!=', name, ''], words, '\n'),
    kind,
    all,
  ];
  const [first, ...others] = Object.entries(BRIDGE_NOTE_CATEGORY_WORDS);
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
        ['zoom'],
        ['slice', vertical, 1],
        BRIDGE_NOTE_FROM,
        [
          'step',
          numberOf('rung', 0),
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
    ],
  ];
}

function isAboveZero(field: string): ExpressionSpecification {
  return ['>', ['to-number', ['get', field], -1], 0];
}
